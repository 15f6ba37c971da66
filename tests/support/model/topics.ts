/*
 * Holds the canned conversations for questions that have no scripted reply. The words of a
 * question pick a topic; its steps then ask for tools, one round at a time, before the final
 * answer is given. The caller takes the step at the position given by the number of tool results
 * since the question, and the answer once the steps run out. No state is kept between requests, as
 * the history in each request tells how far the conversation has come.
 */
import type { Script } from './answer';

/**
 * `toolCalls` is required in a step because the caller checks the names in it against the tools on
 * offer and leaves out steps that cannot be called.
 */
interface Topic {
  /**
   * Tested anywhere in the question, also inside longer words. The garden is tried first, so a
   * question about a trip to a garden gets the garden answer.
   */
  words: RegExp;
  /** One step for each round of tools; each of them calls one tool. */
  steps: (Script & Required<Pick<Script, 'toolCalls'>>)[];
  answer: Script;
}

/** The topics of the sample vault. */
export const chooseTopic = (question: string): Topic =>
  [GARDEN, TRAVEL].find(({ words }) => words.test(question)) ?? ANYTHING;

const look = (say: string, path: string) => ({
  text: say,
  toolCalls: [{ name: 'list_files', args: { path } }],
});
/**
 * With an empty `say`, no text is streamed and the message consists of the tool call alone.
 */
const read = (say: string, path: string) => ({
  text: say,
  toolCalls: [{ name: 'read_note_content', args: { path } }],
});

/**
 * With both tools on offer, no results lead to the listing, one to the reading of the calendar,
 * and two to the answer. If only `read_note_content` is offered, the reading comes first and the
 * answer after one result. What a tool returned is not looked at, so the answer stays the same
 * even when a call has failed.
 */
const GARDEN: Topic = {
  words: /garden|balcony|tomato|sow|plant|water|阳台|番茄/i,
  steps: [
    look('Let me see what your garden notes say.', '1. Project/Balcony garden'),
    read('', '1. Project/Balcony garden/Sowing calendar.md'),
  ],
  answer: {
    reasoning:
      'The calendar names the outdoor dates. The south-west side is warm but windy, so hardening off matters more than the date itself. I should offer a short plan and the amount of water.',
    text: `## Your balcony, week by week

The tomatoes can go out **after 16 May**, once they have spent seven days outside by day. Until then there is enough to do:

| Week | Sow | Move outside | Harvest |
|---|---|---|---|
| 20 March | Radishes | – | – |
| 1 April | Basil, inside | Lettuce | – |
| 15 April | Coriander 香菜 | – | Radishes |
| 16 May | Lettuce again | **Tomatoes** | First salad |

> [!tip] Against the wind
> Tie the tomatoes at two heights. Eight storeys up, it is the wind that breaks them, not the rain.

### How much water?

\`\`\`echarts
{
  "tooltip": {},
  "xAxis": { "type": "category", "data": ["May", "June", "July", "August"] },
  "yAxis": { "type": "value", "name": "litres a week" },
  "series": [{ "name": "Water", "type": "bar", "data": [30, 50, 82, 76] }]
}
\`\`\`

Three small steps for this week:

1. Fix the drip hose to the rail
2. Weigh one full box, to be sure about the 300 kg
3. Ask Mrs Okafor about the borage

I took the dates from Sowing calendar. Shall I write the plan into a note?`,
  },
};

const TRAVEL: Topic = {
  words: /京都|旅行|行程|妈妈|kyoto|trip|travel/i,
  steps: [look('我先看看你的旅行笔记。', '1. Project/京都旅行'), read('', '1. Project/京都旅行/行程.md')],
  answer: {
    reasoning: '妈妈走得慢，每天只安排一个地方。四月五日左右樱花满开，哲学之道要早去。',
    text: `## 京都九日，慢慢走

行程已经很好了，我只建议**换两天的顺序**：樱花满开的早上去哲学之道，人最少。

| 日期 | 去哪里 | 走多少路 |
|---|---|---|
| 4 月 5 日 | 哲学之道、银阁寺 | 3 公里 |
| 4 月 6 日 | 岚山竹林 | 2 公里 |
| 4 月 8 日 | 奈良 | 4 公里 |

> [!info] 给妈妈
> 银阁寺门口有长椅，旁边的店卖热的甘酒。

### 还没做的事

- [ ] 换大约十万日元现金
- [ ] 买一双好走的鞋
- [ ] 学十句日语，先学这三句：

\`\`\`text
すみません      不好意思
これをください  请给我这个
ありがとう      谢谢
\`\`\`

预算还剩 **5,000** 元，见 预算。要我把新的顺序写进 行程 吗？`,
  },
};

/**
 * The fallback when neither of the other topics fits. It is not in the list that `chooseTopic`
 * searches, so `words` is there only because the type requires it. Without steps, the answer comes
 * at once, whichever tools are offered.
 */
const ANYTHING: Topic = {
  words: /./,
  steps: [],
  answer: {
    reasoning: 'A broad question. A short overview with one suggestion helps more than a long list.',
    text: `## A short look at your week

You have **three projects** under way, and each of them needs only one small thing from you:

| Project | Next step | Time |
|---|---|---|
| Balcony garden | Fix the drip hose | 20 min |
| 京都旅行 | 换日元 | 30 min |
| Piano evening | Ask the tuner for a date | 5 min |

> [!note] One thing at a time
> 先做最小的一件：打电话给调音师。五分钟就好。

### Where your notes grow

\`\`\`echarts
{
  "tooltip": { "trigger": "item" },
  "series": [{
    "type": "pie", "radius": ["40%", "70%"],
    "data": [
      { "name": "Projects", "value": 11 }, { "name": "Areas", "value": 7 },
      { "name": "Resources", "value": 9 }, { "name": "Archive", "value": 2 }
    ]
  }]
}
\`\`\`

If you like such overviews, this finds all open tasks of the vault:

\`\`\`bash
grep -rn --include='*.md' -- '- \\[ \\]' .
\`\`\`

- Ask me about the **garden** or about **京都**, and I will look into your notes
- Drop a file here to talk about it`,
  },
};
