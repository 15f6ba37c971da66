/*
 * Looks for text of the interface that stays in the wrong language. The content of the vault, the
 * names and the model's answers consist of made-up words that a pattern can remove, so that what
 * is left over comes from the app itself. One app serves the whole run: the tests bring it into a
 * state, judge switches it to Chinese and to English, readPage collects the texts, and note keeps
 * the foreign ones. Each test ends with expectNone, which reports them together. Steps name the
 * buttons in English, so the app has to be back in English before each of them.
 */
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';

import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../src/shared/default-settings';
import type { ScheduleJob } from '../src/shared/types/schedule';
import type { Language } from '../src/shared/types/settings';
import { type App, startApp } from './support/app';
import { dropFile } from './support/drop-file';
import { makeVault } from './support/make-vault';
import { type ModelEndpoint, startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';
import type { Answer } from './support/model/answer';
import { writeConversations } from './support/sample-conversations';
import { walkScreens } from './support/walk-screens';

let model: ModelEndpoint;
let app: App;
let picture: string;
let walk: ReturnType<typeof walkScreens>;

/** Words of no language, of which all notes, names and answers here consist, and what a vault needs besides. */
const CONTENT = /\bzorb[\w-]*|\[!note\]|1\. Project|🧠 Memory|\bMOC\b/gi;

/** Names, which stand in both languages as they are: one line for each kind, and the longer ones first. */
const NAMES = new RegExp(
  `\\b(${[
    'Marigrove AI|Marigrove|Obsidian|Inbox|Vault|PARA|AI|YOLO|Agent|Agents|Embedding|Dream|Markdown|English',
    'API|Key|URL|ID|App|Secret|Token|Bot|Corp|EncodingAESKey|xoxb|xapp|Base|KEY|VALUE|Value|token|tokens|Cron|cron',
    'MCP Server|MCP|Model Context Protocol|SSE|HTTP|stdio|http|https|npx|github',
    'Played \\w+|DeepSeek|OpenAI Image|OpenAI|Google|Gemini|Claude Code|Claude|Cursor|Antigravity|SiliconFlow|OpenRouter|MiniMax|Fish Audio',
    'Anthropic|POST|Brave Search|Jina Reader|(bocha|metaso|exa|brave|jina)(-\\w+)?|Auto-Dream|Nano Banana Pro',
    'Exa|Brave|Jina|Bocha|Metaso|Seedream|Flux|Nano Banana|Langfuse|Linear|Cupertino|Gruvbox',
    'Telegram|Feishu|Discord|Slack|WeCom|DingTalk|brainstorming|pptx|png',
    'MD|ls|rm|SQL|SELECT|JSON|HTML|ECharts|Mermaid|Enter|Shift|Ctrl|Control|Esc|ESC|ms|KB|MB|GB|px',
  ].join('|')})\\b`,
  'g',
);

/**
 * A job that runs every 90 minutes (5,400,000 ms). The given fields come last and override these.
 */
const job = (id: string, fields: Partial<ScheduleJob>): ScheduleJob => ({
  id,
  name: `Zorbjob ${id}`,
  schedule: { kind: 'every', everyMs: 5_400_000 },
  status: 'active',
  prompt: 'Zorb',
  runCount: 1,
  createdAt: 0,
  updatedAt: 0,
  ...fields,
});

beforeAll(async () => {
  model = await startModelEndpoint();
  // The answer to whatever begins so. Patterns added later for a single question have to win over
  // it, as say relies on that.
  model.replyTo(/^Zorb/, 'Zorb.');
  const now = Date.now();
  // A run of eight seconds. The three jobs below cover the three kinds of schedule, a success, a
  // failure, a paused job and one that was due 25 hours ago and is done.
  const ran = { startedAt: now - 9000, finishedAt: now - 1000 };
  const jobs = [
    job('a', { lastRunAt: now - 9000, lastResult: { jobId: 'a', ...ran, success: true, output: 'Zorb' } }),
    job('b', {
      schedule: { kind: 'cron', expr: '30 7 * * *' },
      status: 'paused',
      lastRunAt: now - 9000,
      lastResult: { jobId: 'b', ...ran, success: false, error: 'fetch failed' },
    }),
    job('c', { schedule: { kind: 'at', atMs: now - 90_000_000 }, status: 'done' }),
  ];
  const memorySystem = { ...DEFAULT_MEMORY_SYSTEM_CONFIG, enabled: true, embeddingModelId: 'embedding' };
  // One server that works, one whose command does not exist and one that is switched off, so that
  // the screen shows each of these states.
  const mcp = {
    servers: [
      {
        name: 'zorb',
        enabled: true,
        transport: 'stdio',
        command: process.execPath,
        args: [SAMPLE_SERVER, 'stdio'],
      },
      { name: 'zorbgone', enabled: true, transport: 'stdio', command: '/nowhere/zorb' },
      { name: 'zorboff', enabled: false, transport: 'http', url: 'http://127.0.0.1:1/mcp' },
    ],
    disabledTools: [],
  };
  // The notes hold what the app has to put into words itself: links with and without a target, a
  // callout, a task, a footnote, and charts both valid and broken.
  const vault = makeVault({
    'Zorba.md':
      '---\nzorbs: [zorbtag]\n---\n# Zorb\n\n[[Zorbs]] [[Zorbgone]] ![[zorb.png]]\n\n> [!zorb]- Zorb\n> Zorb\n\n- [ ] zorb\n',
    'Zorbcharts.md': [
      '```mermaid\ngraph TD\nzorb --> zorba\n```',
      '```mermaid\nzorb\n```',
      '```mermaid\ngraph TD\nzorb -->\n```',
      '```echarts\n{"xAxis":{"type":"category"},"yAxis":{},"series":[{"type":"bar","data":[1]}]}\n```',
      '```echarts\n{"series":[{}]}\n```',
      'Zorb[^1]\n\n[^1]: Zorb',
    ].join('\n\n'),
    'Zorbfolder/Zorbs.md': 'Zorb zorb #zorbtag\n\n```js\nlet a = 1\n```\n',
    'Inbox/Zorbi.md': 'Zorb',
    '.marigrove/skills/zorbskill/SKILL.md': '---\nname: zorbskill\ndescription: Zorb\n---\n\nZorb\n',
    '1. Project/Zorbproject/MOC.md': '# Zorb',
  });
  // One pinned conversation, one in a project and one archived.
  writeConversations(vault, [
    {
      title: 'Zorbtalk',
      hoursAgo: 1,
      question: 'Zorb?',
      answer: 'Zorb.',
      meta: { pinned: true, tags: ['zorbtag'] },
    },
    {
      title: 'Zorbplan',
      hoursAgo: 2,
      question: 'Zorb?',
      answer: 'Zorb.',
      meta: { projectId: 'Zorbproject' },
    },
    { title: 'Zorbold', hoursAgo: 900, question: 'Zorb?', answer: 'Zorb.', meta: { archived: true } },
  ]);
  // Kept outside the hook because a later test drops this file into the chat.
  picture = join(vault, 'Zorbfolder/zorbpicture.png');
  copyFileSync(join(import.meta.dirname, 'support/sample-vault/Attachments/balcony.png'), picture);
  // The search uses the address of the played model, so it needs no service on the web.
  const provider = {
    id: 'zorb',
    name: 'Zorbsearch',
    providerType: 'exa',
    baseURL: model.url,
    apiKey: 'zorb',
  };
  const search = { providers: [{ ...provider, enabled: true, isDefault: true }], defaultProviderId: 'zorb' };
  app = await startApp({
    vault,
    settings: {
      ...modelSettings(model),
      search: search as never,
      memorySystem,
      mcp: mcp as never,
      schedule: { enabled: true, jobs },
      subagentEnabled: true,
      language: 'en',
    },
  });
  const [talk] = await app.api('conversationList');
  // MEMORIES stands further down as a constant. That works because this hook runs only after the
  // whole module has been evaluated; the same goes for SAMPLE_SERVER.
  for (const [source, category] of Object.entries(MEMORIES)) {
    const times = { createdAt: now, updatedAt: now };
    // The memories name the first listed conversation as their origin.
    const provenance = `${talk?.id}:1`;
    const memory = { id: `zorb-${source}`, content: 'Zorb', category, source, provenance, enabled: true };
    await app.api('memoryCreate', { ...memory, ...times });
  }
  walk = walkScreens(app);
  // With 3000 pixels of height, much less of a long screen depends on scrolling.
  await app.page.setViewport({ width: 1280, height: 3000 });
});
afterAll(async () => {
  await app.close(); // before its vault is deleted
  await model.close();
});

/** A category for each source. */
const MEMORIES = { user: 'todo', import: 'books', agent: 'project', 'dream-light': 'news' };

const SAMPLE_SERVER = join(import.meta.dirname, 'support/mcp-server.mjs');

/**
 * What nobody reads, and what somebody has typed: code, texts in large fields, and the names of files. The buttons that
 * choose a language speak that one, folded content (a hidden Activity) learns of a change when it is opened, and notices
 * keep their words.
 */
const SKIPPED = [
  'script, style, textarea, pre, code, button[lang], [role=treeitem], [translate=no]',
  '[style*="display: none !important"], [data-sonner-toast]',
].join();

/** All that a person can read or hear. */
const readPage = (page: Page): Promise<string[]> =>
  page.evaluate(`(() => {
    const texts = new Set([document.title]);
    const attributes = ['title', 'placeholder', 'aria-label', 'aria-description', 'aria-roledescription', 'alt', 'data-tip'];
    for (const element of document.querySelectorAll('body *')) {
      if (element.closest('${SKIPPED}')) continue;
      for (const name of attributes) texts.add(element.getAttribute(name) ?? '');
      for (const node of element.childNodes) if (node.nodeType === Node.TEXT_NODE) texts.add(node.data);
    }
    return [...texts].map((text) => text.trim()).filter(Boolean);
  })()`) as Promise<string[]>;

/**
 * For English a single Chinese character or full-width sign is enough. The exception is the
 * Chinese name of the Chinese language, which a choice of languages shows as it is.
 */
const isForeign = {
  en: (text: string) => text !== '中文' && /[\p{Script=Han}，。：；！？、「」（）]/u.test(text),
  /** A Chinese sentence may hold a foreign word, such as "Token". */
  zh: (text: string) => {
    // Takes away what may stand in both languages. Of "zorb.png" the first step removes "zorb",
    // the second "png", and the third the dot that is left. The third also drops paths, addresses
    // and hyphenated identifiers in small letters.
    const words = text
      .replace(CONTENT, '')
      .replace(NAMES, '')
      .replace(/\S*[/._@…:]\S*|\b[a-z\d]+(-[a-z\d]+)+\b/g, '');
    // The first test looks at the whole text, the second at what is left of it. Without Chinese
    // characters two Latin letters in a row are foreign, as in "Save". Beside Chinese it takes
    // three words in a row, each with a blank after it, as in "the old file ".
    return (/\p{Script=Han}/u.test(text) ? /([a-z]+ ){3}/i : /[a-z]{2,}/i).test(words);
  },
};

/** The foreign texts of the current test, each with the place where it was seen first. */
let found: string[] = [];
/**
 * Is not emptied between tests, unlike found. A text is therefore reported once, by the test that
 * meets it first, and a later test that shows it again passes.
 */
const seen = new Set<string>();
beforeEach(async () => {
  found = [];
  await speak('en');
});
/**
 * Compares the joined list with nothing, so that a failure prints all the texts with their places
 * at once.
 */
const expectNone = () => expect(found.join('\n')).toBe('');

async function speak(language: Language, page = app.page): Promise<void> {
  await app.api('setConfig', 'language', language);
  // The attribute may carry a region after the language, hence the comparison of its beginning
  // only. Waiting here keeps the page from being read in the old language.
  await page.waitForSelector(`html[lang^=${language}]`);
}

function note(language: Language, place: string, texts: string[]): void {
  const foreign = texts.filter((text) => isForeign[language](text) && !seen.has(text));
  // Marked only after the filter has run over the whole list.
  for (const text of foreign) seen.add(text);
  found.push(...foreign.map((text) => `${language}, ${place}: ${text}`));
}

/** Looks at the page in Chinese, then in English: the language changes under whatever is open. */
async function judge(place: string, page = app.page): Promise<void> {
  // English comes last on purpose: the next step looks for its button by the English name.
  for (const language of ['zh', 'en'] as const) {
    await speak(language, page);
    // Texts that are still being drawn would otherwise be missed, or be read in the previous
    // language.
    await walk.settle();
    note(language, place, await readPage(page));
  }
}

/**
 * The first entry is the view, the others are steps in it. Steps of one row build on each other,
 * while each row opens its view anew, so an order may only be changed within what the screen
 * allows.
 */
const WALKS: [view: string, ...steps: string[]][] = [
  ['chat', 'Add context', 'Escape', 'New Folder', 'Escape', 'Skills', 'Escape', 'Tools', 'Escape'],
  ['chat', 'Played Large', 'Escape', 'Control+k', 'Escape', 'Zorbtalk', 'Zorbtalk:2', 'Delete'],
  ['chat', 'Zorbproject', 'Project settings', 'Socket zorbskill', 'What is Self-Evolve Incubation?'],
  ['schedules', 'Zorbjob a', 'Zorbjob c', 'New Task'],
  ['inbox', 'Select folder...'],
  ['notes', 'Zorba', 'Zorbcharts', 'Maximize'],
  ['agent'],
  ['mcp', 'Add MCP Server', 'Cancel', 'zorbgone', 'Edit'],
  ['tools'],
  ['skills', 'Source: All', 'Escape', 'New', 'Escape', 'List view', 'zorbskill', 'Versions', 'Delete'],
  ['dashboard', 'Vault Health', 'Writing'],
  ['memory', 'Add Memory', 'Cancel', 'Conversation Worklog'],
  ['channels', 'More platforms'],
  ['showcase'],
  ['settings', 'Run Setup Wizard', 'English', 'Bring Your Own Key', 'DeepSeek', 'Skip for now'],
  ['settings', 'Appearance', 'Providers', 'Add Provider', 'Cancel', 'Models', 'Edit', 'Cancel', 'Add Models'],
  ['settings', 'Database', 'Skills', 'Voice', 'Images', 'Add Custom Image Provider', 'Search'],
  ['settings', 'Schedule', 'Add Task', 'Companion', 'Goal'],
  ['settings', 'Providers', 'Edit', 'Test Connection', 'Cancel'],
  ['settings', 'Database', 'Run', 'Memory', 'Test Connection', 'Migrate from JSON', 'Rebuild Index'],
  ['settings', 'Voice', 'Test', 'Search', 'Reset Skills', 'OK'],
];

// The title names only the view, which several rows share; the place in the report also tells the
// step.
test.each(WALKS)('the screen "%s" speaks one language', async (view, ...steps) => {
  const place = (step: string) => `${view}: ${step}`;
  await walk.open(view);
  await judge(view);
  for (const step of steps) {
    await walk.take(step);
    // These two only close something, and what lies beneath has been judged already.
    if (step !== 'Escape' && step !== 'Cancel') await judge(place(step));
  }
  expectNone();
});

test('the proposals of the inbox speak one language', async () => {
  const folderSuggestions = [{ folder: 'Zorbnew', isNew: true, reason: 'Zorb' }];
  const tags = ['#zorbnew'];
  const proposal = JSON.stringify({ folderSuggestions, tags, newTags: tags, reason: 'Zorb' });
  await walk.open('inbox');
  // A refused request, an answer that is not JSON, and a proper proposal: three different texts
  // for the same cell.
  for (const answer of [{ status: 401, body: { error: { message: 'zorb' } } }, 'Zorb.', proposal]) {
    model.replyTo(/^# PARA/, answer);
    await walk.take('AI scan');
    await app.page.waitForSelector('.inbox-row td:nth-child(5) p');
    await judge('inbox: proposal');
    // Clears the proposal before the next round, whose wait could otherwise be met by the old one.
    await walk.take('Ignore');
  }
  expectNone();
});

/** Each tool, once with a success and once with a failure, as far as it can succeed without the web. */
const CALLS: [name: string, args: object][] = [
  ['list_files', { path: '.' }],
  ['list_files', { path: 'zorbgone' }],
  ['read_note_content', { path: 'Zorba.md' }],
  ['read_note_content', { path: 'zorbgone.md' }],
  ['glob', { pattern: '*.md' }],
  ['grep', { pattern: 'zorb' }],
  ['grep', { pattern: '(' }],
  ['write_file', { path: 'zorbnew.md', content: 'Zorb' }],
  ['write_file', { path: '../zorb.md', content: 'Zorb' }],
  ['edit_file', { path: 'zorbnew.md', edits: [{ old_string: 'Zorb', new_string: 'Zorbs' }] }],
  ['edit_file', { path: 'zorbnew.md', edits: [{ old_string: 'zorbgone', new_string: 'Zorbs' }] }],
  ['query_vault_db', { sql: 'SELECT path AS zorb FROM notes' }],
  ['query_vault_db', { sql: 'SELECT path FROM notes WHERE 1 = 2' }],
  ['query_vault_db', { sql: 'DELETE FROM notes' }],
  ['render_chart', { option: '{"xAxis":{"data":["Zorb"]},"yAxis":{},"series":[{"type":"bar","data":[1]}]}' }],
  ['render_chart', { option: '{"series":[{}]}' }],
  ['text_to_speech', { text: 'Zorb' }],
  ['fetch_url', { url: 'http://127.0.0.1/zorb' }],
  ['web_search', { query: 'Zorb' }],
  ['generate_image', { prompt: 'Zorb' }],
  ['bash', { command: 'ls Zorba.md' }],
  ['bash', { command: 'ls zorbgone' }],
  ['check_task', { task_id: 'zorb' }],
  ['create_canvas', { title: 'Zorbcanvas', content: 'Zorb' }],
  ['create_deliverable', { type: 'document', title: 'Zorbout', source: 'inline', content: 'Zorb' }],
  ['list_skills', {}],
  ['load_skill', { skillId: 'zorbskill' }],
  ['load_skill', { skillId: 'zorbgone' }],
  ['load_skill', {}],
  ['memory_drill', { entry_id: 'zorb' }],
  ['save_memory', { content: 'Zorb zorb zorb' }],
  ['spawn_subagent', { description: 'Zorbtask', prompt: 'Zorbwork' }],
  ['zorbtool', {}],
];

/** Begins a conversation in which the model gives this answer, and a short one after its tools. */
async function ask(question: string, answer: Answer = 'Zorb.'): Promise<void> {
  await walk.take('New conversation');
  await say(question, answer);
}

async function say(question: string, answer: Answer = 'Zorb.'): Promise<void> {
  // The question becomes a pattern as it stands, so signs with a meaning in patterns must not
  // occur in it unescaped. Once results of tools are there, the answer is a plain text; giving the
  // same calls again would keep the turn going without end.
  model.replyTo(new RegExp(`^${question}$`), ({ toolResults }) =>
    toolResults.length > 0 ? 'Zorb.' : answer,
  );
  await sees('[role=textbox]');
  await app.page.focus('[role=textbox]');
  await app.page.keyboard.type(question);
  await app.page.keyboard.press('Enter');
}

const sees = (selector: string) => app.page.waitForSelector(selector);
/**
 * An assistant message alone is not enough, as it may still be growing; the log must have stopped
 * being busy too.
 */
const isAnswered = () => sees('[role=log]:not([aria-busy=true]) [data-message-role=assistant]');

/** Opens whatever is folded in the conversation. */
async function openAll(): Promise<void> {
  // Opening one part can reveal further folded parts, so this goes down three levels.
  for (let round = 0; round < 3; round++) {
    await app.page.evaluate(
      `for (const head of document.querySelectorAll('[role=log] [aria-expanded=false]')) head.click()`,
    );
    await walk.settle();
  }
}

test('the cards of all tools and the outputs of a conversation speak one language', async () => {
  await walk.open('chat');
  const toolCalls = CALLS.map(([name, args]) => ({ name, args: args as never }));
  // All calls stand in a single answer, so one conversation shows the whole set of cards.
  await ask('Zorbcards', { reasoning: 'Zorb', toolCalls, text: 'Zorb' });
  await isAnswered();
  await judge('cards: beside a sub-agent');
  // Closes what the sub-agent has opened beside the conversation, so that the cards are judged
  // without it.
  await walk.take('Escape');
  await openAll();
  await judge('cards: open');
  // The name contains the number of outputs. Whoever adds a call to CALLS that produces one has to
  // raise it here.
  await walk.take('3 outputs');
  await judge('cards: outputs');
  expectNone();
});

const CHOICE = { title: 'Zorb?', options: [{ value: 'a', label: 'Zorba' }], allow_custom: true };

/** Questions and confirmations, and the button that answers them. */
const QUESTIONS: [tool: string, args: object, button: string][] = [
  ['ask_user', { type: 'confirm', title: 'Zorb?' }, 'OK'],
  ['ask_user', { type: 'single_choice', ...CHOICE }, 'Submit'],
  ['ask_user', { type: 'multi_choice', ...CHOICE }, 'Submit'],
  ['ask_user', { type: 'text_input', title: 'Zorb?' }, 'Stop generation'],
  ['bash', { command: 'rm zorbgone.md' }, 'Reject'],
  ['bash', { command: 'ls zorbgone; ls zorbgone' }, 'Reject'],
  ['bash', { command: 'ls zorbgone | zorb' }, 'Reject'],
  ['set_project', { project: 'Zorbproject', reason: 'Zorb' }, 'Cancel'],
];

test('questions and confirmations speak one language, while they wait and once they are answered', async () => {
  await walk.open('chat');
  for (const [index, [name, args, button]] of QUESTIONS.entries()) {
    // The index makes each question unique, so the exact pattern in say cannot pick up the answer
    // of an earlier round.
    await ask(`Zorbquestion${index}`, { toolCalls: [{ name, args: args as never }] });
    await sees('[data-awaits-answer], .open-requests section');
    await judge(`${name} ${index}: waiting`);
    // Picks the first option where there are options. A confirmation or a text field has no such
    // row, and then nothing happens.
    await app.page.evaluate(`document.querySelector('[data-awaits-answer] .choice-row')?.click()`);
    await walk.take(button);
    await isAnswered();
    // The answered request may be folded away, and folded text would not be judged.
    await openAll();
    await judge(`${name} ${index}: answered`);
  }
  expectNone();
});

/** One refusal of an endpoint for each category of errors. */
const REFUSALS: Record<string, Answer> = {
  auth: { status: 401, body: { error: { message: 'zorb' } } },
  limit: { status: 429, body: { error: { message: 'zorb' } }, headers: { 'retry-after': '9999' } },
  context: { status: 400, body: { error: { message: 'maximum context length is 5 tokens' } } },
  config: { status: 404, body: { error: { message: 'model_not_found' } } },
  network: { text: 'Zorb', ending: 'reset' },
  unknown: { status: 418, body: { error: { message: 'zorb' } } },
  empty: { text: '' },
};

test('errors of the model speak one language', async () => {
  await walk.open('chat');
  for (const [category, refusal] of Object.entries(REFUSALS)) {
    // A conversation of its own for each refusal, so that the wait below cannot be met by the
    // error of the round before.
    await ask(`Zorb${category}`, refusal);
    await sees('[role=log] [role=alert], .error-card');
    await judge(`error ${category}`);
  }
  expectNone();
});

test('goals, branches and compactions speak one language', async () => {
  // The prompt that asks whether the goal is reached contains these words. Each such question is
  // answered with yes.
  model.replyTo(/目标达成判断器/, '{"verdict":"done","reason":"Zorb","confidence":1}');
  let finish = () => {};
  const isFinished = new Promise<void>((resolve) => (finish = resolve));
  // The summary is held back until finish is called. Without that, the compaction could be over
  // before its running state has been judged. The promise sets finish at once, so the empty
  // function above is never the one called.
  model.replyTo(/^你是一个对话摘要专家/, () => isFinished.then(() => 'Zorb'));
  // 2000 times 11 characters make 22,000. Two such answers give the compaction enough to work on;
  // with a short conversation it is refused, as the test of the notices shows.
  const long = 'Zorb zorb. '.repeat(2000);

  await walk.open('chat');
  await ask('Zorbgoal', long);
  await isAnswered();
  await walk.take('Set a goal');
  await judge('goal: field');
  await app.page.keyboard.type('Zorb');
  await app.page.keyboard.press('Enter');
  await walk.settle();
  await judge('goal: in progress');
  await walk.take('Pause');
  await judge('goal: paused');
  // The goal has to be active again before the next answer, as that answer is to be checked
  // against it.
  await walk.take('Resume');
  await say('Zorbmore', long);
  await app.page.locator('::-p-text(Reached)').wait();
  await judge('goal: reached');

  await walk.open('chat'); // the messages have the ids of their entries once they have been read again
  await sees('[data-message-id]');
  const entry = await app.page.$eval('[data-message-id]', (message) => message.dataset.messageId);
  // Steers from the first message on the page, which has later ones after it, so the conversation
  // gets a branch.
  await app.api('sessionSteer', entry ?? '', 'Zorb');
  await judge('branch');

  await say('/compact');
  await sees('.compact-card');
  await judge('compaction: running');
  finish();
  // The card is a button only once the summary is there, which tells the finished state from the
  // running one.
  await sees('button.compact-card');
  await judge('compaction: done');
  expectNone();
});

test('queued messages, and a picture for a model that cannot see, speak one language', async () => {
  await walk.open('chat');
  // This answer never ends, so the next message has to wait in the queue.
  await ask('Zorbqueue', { text: 'Zorb', ending: 'silence' });
  await sees('[aria-label="Stop generation"]');
  await say('Zorbnext');
  await judge('queue');
  // The model is changed while the answer is still open; the new one is the model that cannot see
  // the picture.
  await walk.take('Played Large');
  await walk.take('Played Small');
  await dropFile(app.page, picture);
  await judge('picture');
  expectNone();
});

test('notices speak one language', async () => {
  await walk.open('chat');
  // A notice keeps the language in which it arose, so switching under an open one, as judge does,
  // would prove nothing. Here the language is set first and the notices are caused anew in each.
  for (const language of ['zh', 'en'] as const) {
    // Asked while the app is still in English, because the button for a new conversation is found
    // by its English name.
    await ask(`Zorbnotice${language}`);
    await isAnswered();
    await speak(language);
    await say('/compact'); // there is too little to be compacted
    await sees('[data-sonner-toast][data-type=error]');
    // Three words with half a second between the pieces leave time to send the next message during
    // the answer, which brings the notice about the queue.
    await say(`Zorbslow${language}`, { text: 'Zorb zorb zorb', delayMs: 500 });
    await say(`Zorbqueued${language}`);
    await sees('[data-sonner-toast][data-type=info]');
    const notices = await app.page.$$eval('[data-sonner-toast]', (all) => all.map((one) => one.innerText));
    note(language, 'notice', notices);
    // Opens the page afresh, so that the notices of this round are not read again in the next.
    await walk.open('chat');
    await speak('en');
  }
  expectNone();
});

test('the preview of a web page speaks one language', async () => {
  await walk.open('chat');
  await ask('Zorbweb', '[Zorblink](http://127.0.0.1:9/zorb)');
  await isAnswered();
  await walk.take('Zorblink');
  await sees('iframe ~ div button'); // it cannot be loaded
  await judge('web preview');
  expectNone();
});

test('the companion speaks one language', async () => {
  await app.api('petSetConfig', { enabled: true });
  // The companion has a window of its own, recognised by its address, and judge gets that page so
  // that it waits for and reads the right one.
  const target = await app.page.browser().waitForTarget((open) => open.url().includes('windowType=pet'));
  const pet = (await target.page())!;
  await pet.waitForSelector('.pet-film');
  await judge('companion', pet);
  for (const status of ['submitted', 'streaming', 'error', 'ready'] as const) {
    // The id is the same in each round, so these are four states of one conversation and not four
    // conversations.
    const item = {
      id: 'zorb',
      conversationId: 'zorb',
      text: `Zorb${status}`,
      status,
      updatedAt: Date.now(),
    };
    await app.api('petChatUpdate', item);
    await pet.waitForSelector('.pet-bubble');
    await judge(`companion: ${status}`, pet);
  }
  expectNone();
});
