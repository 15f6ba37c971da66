/*
 * Writes conversations as session files into a vault, one JSON object a line. Each conversation
 * gets a single moment, counted back from now, which goes into its id, file name, entries and
 * modification time. The entries form a chain in which each names the one before it as its parent,
 * so the order in which they are built is the order of the conversation.
 */
import { mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { newEntryId, newSessionId } from '../../src/platform/session-files/ids';
import type { SessionMeta } from '../../src/shared/types/conversations';
import { chooseTopic } from './model/topics';

interface SampleConversation {
  title: string;
  /**
   * Relative to the moment of writing, so 12 * 24 means twelve days ago whenever the tests run.
   */
  hoursAgo: number;
  meta?: SessionMeta;
  question: string;
  /** By default, the answer of the fake model. */
  answer?: string;
  /** Further questions and answers, in turn. */
  more?: string[];
}

/**
 * The first two have no answer of their own and get the fake model's, with its reasoning; the
 * others spell theirs out.
 */
const CONVERSATIONS: SampleConversation[] = [
  {
    title: 'A balcony, week by week',
    hoursAgo: 1,
    meta: { pinned: true, projectId: 'Balcony garden', tags: ['garden'] },
    question: 'When can the tomatoes go out on the balcony?',
  },
  {
    title: '京都慢慢走',
    hoursAgo: 5,
    meta: { projectId: '京都旅行' },
    question: '帮我看看京都的行程，妈妈走不快。',
  },
  {
    title: 'Bread for eight people',
    hoursAgo: 27,
    meta: { tags: ['cooking'] },
    question: 'How much flour do I need for two loaves?',
    answer:
      'For two loaves of about 900 g:\n\n| | Grams |\n|---|---|\n| Wheat flour | 800 |\n| Rye flour | 200 |\n| Water | 700 |\n| Starter | 200 |\n| Salt | 20 |\n\n> [!tip] One oven\n> Let the second loaf wait in the fridge, it gets better there.',
  },
  {
    title: 'Books that nobody borrows',
    hoursAgo: 74,
    question: 'Write me a query for books that nobody has borrowed this year.',
    answer:
      "```sql\nSELECT title FROM books\nWHERE id NOT IN (SELECT book_id FROM loans WHERE borrowed_at > date('now', '-1 year'))\nORDER BY title;\n```\n\nIt is also in [[Small SQL recipes]].",
  },
  {
    title: '给妈妈的生日诗',
    hoursAgo: 12 * 24,
    meta: { tags: ['家庭'] },
    question: '写一首短诗给妈妈，她喜欢养花。',
    answer:
      '> 窗台上的花换了四季，\n> 浇水的手还是那双手。\n> 你说它们不用人操心，\n> 我知道，你每天都在操心。',
  },
  {
    title: 'Letter to the landlord',
    hoursAgo: 150 * 24,
    meta: { archived: true },
    question: 'Draft a friendly letter about the deposit.',
    answer:
      'Dear Mr Brandt,\n\nthank you for four good years. Could you let us know when we may expect the deposit?',
  },
];

/** Adds sample conversations to a vault: from today, from this week and from long ago. */
export const writeSampleConversations = (vault: string): void => writeConversations(vault, CONVERSATIONS);

export function writeConversations(vault: string, conversations: SampleConversation[]): void {
  const folder = join(vault, '.marigrove', 'sessions');
  mkdirSync(folder, { recursive: true });
  for (const conversation of conversations) {
    // For example, 27 hours are 97,200,000 ms before now.
    const time = new Date(Date.now() - conversation.hoursAgo * 3_600_000);
    const timestamp = time.toISOString();
    const id = newSessionId(time);
    // Colons are not allowed in file names on Windows, so 10:20:30.400Z becomes 10-20-30-400Z. The
    // id is the same as in the header line.
    const path = join(folder, `${timestamp.replaceAll(/[:.]/g, '-')}_${id}.jsonl`);
    const header = { type: 'session', version: 3, id, timestamp, cwd: vault };
    writeFileSync(
      path,
      [header, ...entriesOf(conversation, time)].map((line) => `${JSON.stringify(line)}\n`).join(''),
    );
    // Has to follow the writing, which would set the modification time to now.
    utimesSync(path, time, time);
  }
}

function entriesOf({ title, meta, question, answer, more = [] }: SampleConversation, time: Date): object[] {
  const timestamp = time.toISOString();
  // Looked up in any case, but used only without an answer; an empty string counts as none.
  const played = chooseTopic(question).answer;
  const content = answer
    ? [{ type: 'text', text: answer }]
    : [
        { type: 'thinking', thinking: played.reasoning },
        { type: 'text', text: played.text },
      ];
  let parentId: string | null = null;
  // Links an entry to the one made just before and then becomes the parent of the next, so each
  // call moves the chain on. The first entry has the parent null. The callback receives the
  // envelope for entries that repeat it in their own data.
  const entry = (fields: (own: { id: string; parentId: string | null; timestamp: string }) => object) => {
    const envelope = { id: newEntryId(() => false), parentId, timestamp };
    parentId = envelope.id;
    return { ...envelope, ...fields(envelope) };
  };
  // The message carries its time in milliseconds, while the envelope around it has the same time
  // as an ISO string.
  const message = (fields: object) =>
    entry(() => ({ type: 'message', message: { ...fields, timestamp: time.getTime() } }));
  const say = (said: object[]) =>
    message({ role: 'assistant', content: said, api: 'played', provider: 'played', model: 'played-large' });
  // Array elements are evaluated from left to right, which gives the chain: name, metadata,
  // question, answer, then the further texts. Those alternate by index, starting with the user at
  // 0, so three of them are a question, an answer and an open question. In the metadata, type is
  // written after the spread envelope and meta, so neither can change it.
  return [
    entry(() => ({ type: 'session_info', name: title })),
    entry((own) => ({
      type: 'custom',
      customType: 'session_meta',
      data: { ...meta, ...own, type: 'session_meta', lastModelId: 'large' },
    })),
    message({ role: 'user', content: question }),
    say(content),
    ...more.map((text, index) =>
      index % 2 ? say([{ type: 'text', text }]) : message({ role: 'user', content: text }),
    ),
  ];
}
