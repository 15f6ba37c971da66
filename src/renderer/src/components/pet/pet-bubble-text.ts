import { endOf, shorten } from '../../../../shared/cut-text';
import type { PetChatItem, PetChatState } from '../../../../shared/types/pet';
import type { Language } from '../../../../shared/types/settings';
import { isRecord } from '../../../../shared/values';

const STATUS: Record<Language, Record<PetChatItem['status'], string>> = {
  en: {
    submitted: 'Bramble is on it',
    streaming: 'Bramble is writing',
    ready: 'Bramble whispers',
    error: 'A small hiccup',
  },
  zh: {
    submitted: '阿棘准备中',
    streaming: '阿棘执笔中',
    ready: '阿棘悄悄说',
    error: '遇到小状况',
  },
};

const PREVIEW_LENGTH = 36;
/** The chat sends this many of the last characters of an answer. */
const SENT_LENGTH = 220;

/** The items that the window shows: the newest that is well formed. */
export function normalizeState(state: PetChatState): PetChatItem[] {
  const items: unknown = state?.items;
  return Array.isArray(items) ? items.filter(isItem).slice(0, 1) : [];
}

const isItem = (value: unknown): value is PetChatItem =>
  isRecord(value) &&
  [value.id, value.conversationId, value.text].every((field) => typeof field === 'string') &&
  typeof value.updatedAt === 'number';

export const compactText = (text: string): string =>
  shorten(text.replace(/\s+/g, ' ').trim(), PREVIEW_LENGTH);

/**
 * The chat sends an answer on one line, where Markdown takes a block of code for code within the text: without this, the
 * name of its language would belong to it, and tables and headings would show their signs. A sign of code without its
 * counterpart is left out.
 */
export function writeInline(text: string): string {
  if (text.includes('\n')) return text;
  const isWhole = (text.match(/```/g) ?? []).length % 2 === 0;
  return text
    .replace(/```\w*/g, isWhole ? '``' : '')
    .replace(/(`+).*?\1|[^`]+/g, (part, code) =>
      code ? part : part.replace(/\|[\s|:-]*|(?<!\S)#+\s|^>\s/g, ' '),
    );
}

/** What a long answer says now, from the beginning of a sentence; a short one from its own beginning. */
export function latestPart(text: string): string {
  const end = endOf(text, SENT_LENGTH);
  if (end.length < SENT_LENGTH - 1) return text;
  const sentence = /[.!?]\s+|[。！？]\s*/.exec(end);
  return (sentence && end.slice(sentence.index + sentence[0].length)) || end;
}

/**
 * True while an item only repeats or continues a bubble that was closed: it stays closed until the next question or
 * another text. `closed` holds the last item of each closed bubble.
 */
export function staysClosed(closed: Map<string, PetChatItem>, item: PetChatItem): boolean {
  const last = closed.get(item?.id);
  if (!last) return false;
  const isSame = last.status === item.status && last.text.endsWith(item.text); // only the end is sent
  const isNextQuestion = item.status === 'submitted' && last.status !== 'submitted';
  const isSameAnswer = last.status !== 'ready' && last.status !== 'error' && !isNextQuestion;
  if (isSame || isSameAnswer) closed.set(item.id, item);
  else closed.delete(item.id);
  return isSame || isSameAnswer;
}

export const statusText = ({ status }: Pick<PetChatItem, 'status'>, language: Language): string =>
  STATUS[language][status] ?? STATUS[language].ready;

const OVERLAP = 40;
const LONGEST = 4000;

/**
 * While an answer grows, the chat sends only its last words. They are added to what the bubble shows already, so that
 * its text stays where it is; what does not continue it takes its place.
 */
export function continueText(shown: string, latest: string): string {
  const from = shown.lastIndexOf(latest.slice(0, OVERLAP));
  const continues = from >= 0 && latest.length >= OVERLAP && latest.startsWith(shown.slice(from));
  return continues && from + latest.length <= LONGEST ? shown.slice(0, from) + latest : latest;
}
