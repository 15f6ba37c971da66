/*
 * Recognises the program's background prompts by their wording and gives each a fixed or simply
 * derived answer. The table is searched in order and the first entry whose pattern fits the system
 * prompt or the question answers. With no match the result is undefined, and the caller treats the
 * request as a person's question, which uses up a scripted reply. A prompt that is reworded in the
 * program therefore needs its pattern changed here, too.
 */
import type { ModelRequest } from './request';

/** Answers background requests of the program, recognised by their prompts; undefined for a person's question. */
export function answerOnTheSide({ system, question }: ModelRequest): string | undefined {
  const isEnglish = /The user reads English/.test(system + question);
  // The answer function gets the question even when the system prompt was what matched, so details
  // such as headings or ids are read from the question alone.
  return SIDE_REQUESTS.find(({ asked }) => asked.test(system) || asked.test(question))?.answer(
    question,
    isEnglish,
  );
}

/**
 * Patterns with `^` fit only at the very start of a text. None has the `g` flag, which would make
 * `test` remember its position from one request to the next.
 */
const SIDE_REQUESTS: { asked: RegExp; answer: (prompt: string, isEnglish: boolean) => string }[] = [
  { asked: /^你是对话标题生成器/, answer: titleOf },
  {
    asked: /^你是一个对话摘要专家/,
    answer: (_, isEnglish) =>
      isEnglish
        ? '## Goal\nTidy the notes.\n\n## Progress\nThree projects have been looked at.\n\n## Next steps\nWrite the plan.'
        : '## 目标\n整理笔记。\n\n## 进展\n已经看过三个项目。\n\n## 下一步\n写下计划。',
  },
  {
    asked: /目标达成判断器/,
    answer: (_, isEnglish) => {
      const reason = isEnglish ? 'The plan is written.' : '计划已经写好。';
      // The verdict is 'done' at the first asking, whatever the conversation holds.
      return JSON.stringify({ verdict: 'done', reason, confidence: 0.9 });
    },
  },
  {
    asked: /^你是记忆抽取助手/,
    answer: (_, isEnglish) => {
      const content = isEnglish
        ? 'The user likes short plans, and one thing at a time.'
        : '用户喜欢简短的计划，一次只做一件事。';
      return JSON.stringify([{ category: 'preference', content }]);
    },
  },
  { asked: /^你是记忆整合助手/, answer: summariesOf },
  { asked: /^# PARA/, answer: classificationOf },
  {
    asked: /请用 JSON 格式回复：\{"title"/,
    answer: (_, isEnglish) =>
      JSON.stringify(
        isEnglish
          ? {
              title: 'A page worth keeping',
              summary: 'A page to come back to.',
              tags: ['reading', 'excerpts'],
            }
          : { title: '值得留下的一页', summary: '一页值得留下的笔记。', tags: ['阅读', '摘录'] },
      ),
  },
  { asked: /可选类别: automation, writing/, answer: skillCategoriesOf },
  {
    asked: /^你是一个图片描述助手/,
    answer: () => '阳台上的三个陶土花箱：番茄、生菜和琉璃苣，背后是城市和太阳。',
  },
  {
    asked: /伴侣精灵/,
    answer: (_, isEnglish) => (isEnglish ? 'Take your time. I am here.' : '慢慢来，我在这里陪你。'),
  },
];

function titleOf(prompt: string, isEnglish: boolean): string {
  // Without the marker, `split` returns the whole prompt as its single part, which then serves as
  // the message.
  const message = prompt.split('用户消息：').at(-1)?.trim() ?? '';
  if (/garden|balcony|tomato|阳台/i.test(message))
    return isEnglish ? 'Vegetables on the balcony' : '阳台种菜计划';
  if (/京都|旅行|kyoto/i.test(message)) return isEnglish ? 'Slow days in Kyoto' : '京都慢慢走';
  // Takes five words, then at most 24 characters: "Please compare these two reports today" becomes
  // "Please compare these two". An empty message leads to the small talk title.
  return message.split(/\s+/).slice(0, 5).join(' ').slice(0, 24) || (isEnglish ? 'Small talk' : '随便聊聊');
}

/** The prompt lists the entries of each category under a heading. */
function summariesOf(prompt: string, isEnglish: boolean): string {
  // One summary for each heading, in the order of the prompt; a prompt without headings gives an
  // empty list.
  const categories = [...prompt.matchAll(/^### (\S+)/gm)].map(([, category]) => category);
  return JSON.stringify(
    categories.map((category) => ({
      category,
      summary: isEnglish
        ? `What matters about ${category}, said once.`
        : `关于 ${category} 的要点，已合并重复。`,
    })),
  );
}

function classificationOf(prompt: string): string {
  // Looks only at the part after the last marker, so that words in the instructions before it
  // cannot decide the folder. The first matching subject wins: a note on both a garden and a piano
  // goes to the garden.
  const note = prompt.split('## 待分析文档内容').at(-1) ?? '';
  const [folder, tag] = /bee|garden|蜜蜂/i.test(note)
    ? ['1. Project/Balcony garden', 'garden']
    : /piano|tuner|钢琴/i.test(note)
      ? ['1. Project/Piano evening', 'music']
      : /会议|周二/.test(note)
        ? ['2. Area/工作', '工作']
        : ['3. Resource/Reading', 'reading'];
  return JSON.stringify({
    folderSuggestions: [
      { folder, isNew: false, reason: 'The other notes on this subject are here.' },
      { folder: '3. Resource', isNew: false, reason: 'It may be useful beyond one project.' },
      { folder: '3. Resource/Ideas', isNew: true, reason: 'A new home for short ideas.' },
    ],
    tags: [`#${tag}`, '#to-read'],
    newTags: ['#to-read'],
    reason: 'Chosen by subject, with your own folders first.',
  });
}

/** The prompt lists one skill a line: a dash, the id, a colon, the description. */
function skillCategoriesOf(prompt: string): string {
  const categories = ['writing', 'analysis', 'research', 'management'];
  const ids = [...prompt.matchAll(/^- ([^:\n]+): /gm)].map(([, id]) => id);
  // Categories are dealt out in turn by position, so the fifth skill gets 'writing' again. The
  // result depends on the order of the lines, not on the descriptions.
  return JSON.stringify(
    Object.fromEntries(ids.map((id, place) => [id, categories[place % categories.length]])),
  );
}
