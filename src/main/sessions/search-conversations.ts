import { readFileSync } from 'node:fs';
import { basename } from 'node:path';

import { lineRanges, parseLine, roleAtGlance } from '../../platform/session-files';
import { createPacer } from '../../platform/threads';
import { expressionFor, MARKUP, withoutAccents } from '../../shared/match-words';
import type { ConversationSearchResult } from '../../shared/types/conversations';
import { isRecord, textList, textOr, tryTo } from '../../shared/values';
import { log } from '../logging/logger';
import { type SummarizedSession, summarizeSessions } from './conversation-list';

const logger = log.scope('search-full');

const MAX_MATCHES = 3;
const UNTITLED = 'New Session';
const CONTEXT_BEFORE = 30;
const CONTEXT_AFTER = 50;

type Match = ConversationSearchResult['matches'][number];

let newestSearch = 0;

/**
 * Full-text search through the conversations: first those with a matching title, then the newest, until `limit` of them
 * match. Heeds neither case nor accents. Where the text stands nowhere, it finds the titles and messages that hold all its
 * words, and without any the conversations that do. A newer search cancels the older one, which then answers with what it
 * has found: somebody who types asks again at each pause.
 */
export async function searchConversations(query: string, limit = 20): Promise<ConversationSearchResult[]> {
  const words = query.split(/\s+/).filter(Boolean).map(toWanted);
  if (words.length === 0) return [];
  const search = ++newestSearch;
  const isOutdated = () => search !== newestSearch;
  const sessions = await summarizeSessions();
  const withWords: SummarizedSession[] = [];
  const found = await searchSessions(sessions, [toWanted(query)], { limit, isOutdated, words, withWords });
  if (found.length > 0 || query === words[0]?.text) return found;
  const inOneMessage = await searchSessions(withWords, words, { limit, isOutdated });
  return inOneMessage.length > 0
    ? inOneMessage
    : searchSessions(withWords, words, { limit, isOutdated, mayBeSpread: true });
}

interface Wanted {
  text: string;
  expression: RegExp;
  /** JSON escapes some of its marks. */
  isEscaped: boolean;
  /** Prefilter for whole files. */
  mayBeIn: (latin: string) => boolean;
}

const toWanted = (text: string): Wanted => ({
  text,
  expression: expressionFor(text),
  isEscaped: /["\\\p{Cc}]/u.test(withoutAccents(text)),
  mayBeIn: fileFilter(text),
});

interface SearchOptions {
  limit: number;
  isOutdated: () => boolean;
  /** The words of the texts. Conversations that may hold them all are added to `withWords`. */
  words?: Wanted[];
  withWords?: SummarizedSession[];
  /** The texts may stand in several messages, such as a question and its answer. */
  mayBeSpread?: boolean;
}

/** Finds the conversations in which a title or a message holds all of these texts. */
async function searchSessions(
  sessions: SummarizedSession[],
  texts: Wanted[],
  { limit, isOutdated, words = [], withWords = [], mayBeSpread = false }: SearchOptions,
): Promise<ConversationSearchResult[]> {
  const pause = createPacer();
  const found: ConversationSearchResult[] = [];
  const titled = new Set(sessions.filter(({ summary }) => holdsAll(summary.name || UNTITLED, texts)));
  const ordered = sessions.toSorted(
    (a, b) => Number(titled.has(b)) - Number(titled.has(a)) || b.modifiedAt - a.modifiedAt,
  );
  for (const session of ordered) {
    const { path, modifiedAt } = session;
    await pause();
    if (found.length >= limit || isOutdated()) break;
    try {
      const bytes = readFileSync(path); // takes a quarter of the time of the promise for a thousand small files
      const latin = bytes.toString('latin1'); // one letter for each byte takes half the time
      if (!words.every(({ mayBeIn }) => mayBeIn(latin))) continue;
      withWords.push(session);
      if (!texts.every(({ mayBeIn }) => mayBeIn(latin))) continue;
      const result = await searchConversation(bytes, texts, mayBeSpread, pause);
      if (result.matches.length > 0) found.push({ ...result, updatedAt: modifiedAt });
    } catch (error) {
      logger.debug('Skipping damaged session file', basename(path), error);
    }
  }
  const inTitle = (result: ConversationSearchResult) => Number(result.matches[0]?.role === 'title');
  return found.sort((a, b) => inTitle(b) - inTitle(a) || b.updatedAt - a.updatedAt);
}

/**
 * Prefilter that avoids cutting most files into lines: looks for the longest part of the query that stands in a file
 * without escapes. Any letter with an accent passes for any other.
 */
function fileFilter(query: string): (latin: string) => boolean {
  const parts = withoutAccents(query).match(/[a-z0-9 \p{Lo}]+/giu) ?? [];
  const longest = parts.reduce((best, part) => (part.length > best.length ? part : best), '');
  if (!longest || expressionFor(query).test(UNTITLED)) return () => true;
  const signs = longest.toLowerCase().matchAll(/((?<=s)s|(?<=[aou])e)|[^]/gu);
  const sources = Array.from(signs, ([sign, second]) => {
    if (sign === ' ') return BLANK;
    if (!/[a-z]/.test(sign)) return inEitherForm(sign);
    return `(?:[${sign}${sign.toUpperCase()}]|${ACCENTED})${second ? '?' : ''}`;
  });
  const pattern = new RegExp(sources.join(MARKUP));
  return (latin) =>
    pattern.test(latin) ||
    latin.includes(LONE_ACCENT) ||
    (latin.includes('\\u') && ESCAPED_LETTER.test(latin));
}

/** The bytes of a letter that macOS may write as several characters, as in Korean. */
const inEitherForm = (letter: string): string => {
  const forms = [letter.normalize('NFC'), letter.normalize('NFD')];
  return `(?:${[...new Set(forms)].map((form) => Buffer.from(form).toString('latin1')).join('|')})`;
};

/** The bytes of any blank. */
const BLANK = String.raw`(?: |\xc2\xa0|\xe2\x80.|\xe3\x80\x80)`;
/** The two or three bytes of a Latin letter with an accent. */
const ACCENTED = String.raw`[\xc3-\xc9\xe1]..?`;
/** The first byte of an accent that follows its letter, as in file names of macOS. */
const LONE_ACCENT = '\xcc';
/** Other programs may write letters beyond ASCII this way. */
const ESCAPED_LETTER = /\\u(?!00[01])/;

const holdsAll = (text: string, texts: Wanted[]): boolean =>
  texts.every(({ expression }) => expression.test(text));

async function searchConversation(
  bytes: Buffer,
  texts: Wanted[],
  mayBeSpread: boolean,
  pause: () => Promise<void> | undefined,
): Promise<Omit<ConversationSearchResult, 'updatedAt'>> {
  let id = '';
  let title = UNTITLED;
  const matches: Match[] = [];
  let missing = texts;
  let answer: [start: number, end: number] | undefined;
  for (const [start, end] of lineRanges(bytes)) {
    await pause();
    const role = roleAtGlance(bytes, start, end);
    const isMessage = role !== undefined;
    if (role === 'assistant') answer = [start, end];
    const isDone = mayBeSpread ? missing.length === 0 : matches.length === MAX_MATCHES;
    if (isMessage && isDone) continue;
    const text = bytes.toString('utf8', start, end);
    const mayHold = (one: Wanted) => mayContain(text, one);
    if (isMessage && !(mayBeSpread ? missing.some(mayHold) : texts.every(mayHold))) continue;
    const line = parseLine(text);
    if (line?.type === 'session') id = textOr(line.id, '');
    if (line?.type === 'session_info') title = textOr(line.name, '') || UNTITLED;
    if (line?.type !== 'message' || !isRecord(line.message) || isDone) continue;
    const said = textOf(line.message);
    const held = mayBeSpread ? missing.filter(({ expression }) => expression.test(said)) : texts;
    const excerpt = excerptAround(said, held);
    if (excerpt === undefined) continue;
    missing = missing.filter((one) => !held.includes(one));
    const shownIn = role === 'toolResult' && answer ? parseLine(bytes.toString('utf8', ...answer)) : line;
    matches.push({ role: textOr(line.message.role, ''), excerpt, messageId: textOr(shownIn?.id, '') });
  }
  if (holdsAll(title, texts)) matches.unshift({ role: 'title', excerpt: title });
  else if (!holdsAll(title, missing)) return { id, title, matches: [] };
  return { id, title, matches: matches.slice(0, MAX_MATCHES) };
}

/** Prefilter that avoids parsing most lines: text that JSON does not escape can be found in the raw line. */
function mayContain(line: string, { expression, isEscaped }: Wanted): boolean {
  return isEscaped || line.includes('\\u') || expression.test(line);
}

/** Around the first of these texts; undefined when one is missing, or there are none. */
function excerptAround(text: string, texts: Wanted[]): string | undefined {
  const places = texts.map(({ expression }) => expression.exec(text)).filter((place) => place !== null);
  const [first] = places.toSorted((a, b) => a.index - b.index);
  if (!first || places.length < texts.length) return undefined;
  const start = Math.max(0, first.index - CONTEXT_BEFORE);
  const end = Math.min(text.length, first.index + first[0].length + CONTEXT_AFTER);
  return `${start > 0 ? '...' : ''}${text.slice(start, end)}${end < text.length ? '...' : ''}`;
}

/** The text of a message, which is a string or a list of parts. */
function textOf({ role, content }: Record<string, unknown>): string {
  const parts = Array.isArray(content) ? content.filter(isRecord).map(({ text }) => text) : [content];
  const texts = textList(parts);
  return (role === 'toolResult' ? texts.flatMap(textsOfResult) : texts).join('\n');
}

/** Tools answer with JSON, of which a person should see the texts alone. */
function textsOfResult(result: string): string[] {
  const texts: string[] = [];
  const collect = (_key: string, value: unknown) => {
    if (typeof value === 'string') texts.push(value);
    return value;
  };
  return tryTo(() => [JSON.parse(result, collect)]) ? texts : [result];
}
