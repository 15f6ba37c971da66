import { readFileSync } from 'node:fs';
import { basename } from 'node:path';

import { lineRanges, parseLine, roleAtGlance } from '../../platform/session-files';
import { createPacer } from '../../platform/threads';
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
 * match. Case-insensitive. Where the text stands nowhere, it finds the titles and messages that hold all its words. A
 * newer search cancels the older one, which then answers with what it has found: somebody who types asks again at each
 * pause.
 */
export async function searchConversations(query: string, limit = 20): Promise<ConversationSearchResult[]> {
  const text = query.toLowerCase();
  const words = text.split(/\s+/).filter(Boolean);
  if (words.length === 0) return [];
  const search = ++newestSearch;
  const isOutdated = () => search !== newestSearch;
  const sessions = await summarizeSessions();
  const withWords: SummarizedSession[] = [];
  const found = await searchSessions(sessions, [text], { limit, isOutdated, words, withWords });
  return found.length > 0 || text === words[0]
    ? found
    : searchSessions(withWords, words, { limit, isOutdated });
}

interface SearchOptions {
  limit: number;
  isOutdated: () => boolean;
  /** The words of the texts. Conversations that may hold them all are added to `withWords`. */
  words?: string[];
  withWords?: SummarizedSession[];
}

/** Finds the conversations in which a title or a message holds all of these texts. */
async function searchSessions(
  sessions: SummarizedSession[],
  texts: string[],
  { limit, isOutdated, words = [], withWords = [] }: SearchOptions,
): Promise<ConversationSearchResult[]> {
  const pause = createPacer();
  const found: ConversationSearchResult[] = [];
  const titled = new Set(sessions.filter(({ summary }) => holdsAll(summary.name || UNTITLED, texts)));
  const ordered = sessions.toSorted(
    (a, b) => Number(titled.has(b)) - Number(titled.has(a)) || b.modifiedAt - a.modifiedAt,
  );
  const wordFilters = words.map(fileFilter);
  const filters = texts.map(fileFilter);
  for (const session of ordered) {
    const { path, modifiedAt } = session;
    await pause();
    if (found.length >= limit || isOutdated()) break;
    try {
      const bytes = readFileSync(path); // takes a quarter of the time of the promise for a thousand small files
      const latin = bytes.toString('latin1'); // one letter for each byte takes half the time
      if (!wordFilters.every((mayHold) => mayHold(latin))) continue;
      withWords.push(session);
      if (!filters.every((mayHold) => mayHold(latin))) continue;
      const result = await searchConversation(bytes, texts, pause);
      if (result.matches.length > 0) found.push({ ...result, updatedAt: modifiedAt });
    } catch (error) {
      logger.debug('Skipping damaged session file', basename(path), error);
    }
  }
  const inTitle = (result: ConversationSearchResult) => Number(result.matches[0]?.role === 'title');
  return found.sort((a, b) => inTitle(b) - inTitle(a) || b.updatedAt - a.updatedAt);
}

/**
 * Prefilter that avoids cutting most files into lines: looks for the longest part of the query that stands in a file as
 * it is typed, without escapes and without letters such as "é", whose capital has other bytes.
 */
function fileFilter(query: string): (latin: string) => boolean {
  const parts = query.match(/[a-z0-9 _\p{Lo}]+/giu) ?? [];
  const longest = parts.reduce((best, part) => (part.length > best.length ? part : best), '');
  if (!longest || UNTITLED.toLowerCase().includes(query.toLowerCase())) return () => true;
  const pattern = new RegExp(
    Buffer.from(longest)
      .toString('latin1')
      .replace(/[^\w ]/g, '\\$&'),
    'i',
  );
  const isAscii = /^[\w ]+$/.test(longest);
  return (latin) => pattern.test(latin) || (!isAscii && ESCAPED_LETTER.test(latin));
}

/** Other programs may write letters beyond ASCII this way. */
const ESCAPED_LETTER = /\\u(?!00[01])/;

const holdsAll = (text: string, texts: string[]): boolean => {
  const lowerCase = text.toLowerCase();
  return texts.every((one) => lowerCase.includes(one));
};

async function searchConversation(
  bytes: Buffer,
  texts: string[],
  pause: () => Promise<void> | undefined,
): Promise<Omit<ConversationSearchResult, 'updatedAt'>> {
  let id = '';
  let title = UNTITLED;
  const matches: Match[] = [];
  let answer: [start: number, end: number] | undefined;
  for (const [start, end] of lineRanges(bytes)) {
    await pause();
    const role = roleAtGlance(bytes, start, end);
    const isMessage = role !== undefined;
    if (role === 'assistant') answer = [start, end];
    if (isMessage && matches.length === MAX_MATCHES) continue;
    const text = bytes.toString('utf8', start, end);
    if (isMessage && !texts.every((one) => mayContain(text, one))) continue;
    const line = parseLine(text);
    if (line?.type === 'session') id = textOr(line.id, '');
    if (line?.type === 'session_info') title = textOr(line.name, '') || UNTITLED;
    if (line?.type !== 'message' || !isRecord(line.message) || matches.length === MAX_MATCHES) continue;
    const excerpt = excerptAround(textOf(line.message), texts);
    if (excerpt === undefined) continue;
    const shownIn = role === 'toolResult' && answer ? parseLine(bytes.toString('utf8', ...answer)) : line;
    matches.push({ role: textOr(line.message.role, ''), excerpt, messageId: textOr(shownIn?.id, '') });
  }
  if (holdsAll(title, texts)) matches.unshift({ role: 'title', excerpt: title });
  return { id, title, matches: matches.slice(0, MAX_MATCHES) };
}

/** Prefilter that avoids parsing most lines: text that JSON does not escape can be found in the raw line. */
function mayContain(line: string, query: string): boolean {
  const isUnescaped = !/["\\\p{Cc}]/u.test(query) && !line.includes('\\u');
  return !isUnescaped || line.toLowerCase().includes(query);
}

/** Around the first of these texts; undefined when one is missing. */
function excerptAround(text: string, texts: string[]): string | undefined {
  const lowerCase = text.toLowerCase();
  const places = texts.map((one) => [lowerCase.indexOf(one), one.length] as const);
  const [position, length] = places.reduce((first, place) => (place[0] < first[0] ? place : first));
  if (position < 0) return undefined;
  const start = Math.max(0, position - CONTEXT_BEFORE);
  const end = Math.min(text.length, position + length + CONTEXT_AFTER);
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
