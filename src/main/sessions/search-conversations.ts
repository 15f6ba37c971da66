import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';

import { lineRanges, parseLine, roleAtGlance } from '../../platform/session-files';
import { createPacer } from '../../platform/threads';
import type { ConversationSearchResult } from '../../shared/types/conversations';
import { isRecord, textOr } from '../../shared/values';
import { log } from '../logging/logger';
import { summarizeSessions } from './conversation-list';

const logger = log.scope('search-full');

const MAX_MATCHES = 3;
const CONTEXT_BEFORE = 30;
const CONTEXT_AFTER = 50;

type Match = ConversationSearchResult['matches'][number];

/** Full-text search through the conversations, the newest first, until `limit` of them match. Case-insensitive. */
export async function searchConversations(query: string, limit = 20): Promise<ConversationSearchResult[]> {
  if (!query.trim()) return [];
  const pause = createPacer();
  const found: ConversationSearchResult[] = [];
  const sessions = (await summarizeSessions()).sort((a, b) => b.modifiedAt - a.modifiedAt);
  for (const { path, modifiedAt } of sessions) {
    if (found.length >= limit) break;
    try {
      const result = await searchConversation(await readFile(path), query.toLowerCase(), pause);
      if (result.matches.length > 0) found.push({ ...result, updatedAt: modifiedAt });
    } catch (error) {
      logger.debug('Skipping damaged session file', basename(path), error);
    }
  }
  const inTitle = (result: ConversationSearchResult) => Number(result.matches[0]?.role === 'title');
  return found.sort((a, b) => inTitle(b) - inTitle(a) || b.updatedAt - a.updatedAt);
}

async function searchConversation(
  bytes: Buffer,
  query: string,
  pause: () => Promise<void> | undefined,
): Promise<Omit<ConversationSearchResult, 'updatedAt'>> {
  let id = '';
  let title = 'New Session';
  const matches: Match[] = [];
  for (const [start, end] of lineRanges(bytes)) {
    await pause();
    const isMessage = roleAtGlance(bytes, start, end) !== undefined;
    if (isMessage && matches.length === MAX_MATCHES) continue;
    const text = bytes.toString('utf8', start, end);
    if (isMessage && !mayContain(text, query)) continue;
    const line = parseLine(text);
    if (line?.type === 'session') id = textOr(line.id, '');
    if (line?.type === 'session_info') title = textOr(line.name, '') || 'New Session';
    if (line?.type !== 'message' || !isRecord(line.message) || matches.length === MAX_MATCHES) continue;
    const excerpt = excerptAround(line.message.content, query);
    if (excerpt !== undefined) matches.push({ role: textOr(line.message.role, ''), excerpt });
  }
  if (title.toLowerCase().includes(query)) matches.unshift({ role: 'title', excerpt: title });
  return { id, title, matches: matches.slice(0, MAX_MATCHES) };
}

/** Prefilter that avoids parsing most lines: text that JSON does not escape can be found in the raw line. */
function mayContain(line: string, query: string): boolean {
  const isUnescaped = !/["\\\p{Cc}]/u.test(query) && !line.includes('\\u');
  return !isUnescaped || line.toLowerCase().includes(query);
}

function excerptAround(content: unknown, query: string): string | undefined {
  const text = textOf(content);
  const position = text.toLowerCase().indexOf(query);
  if (position < 0) return undefined;
  const start = Math.max(0, position - CONTEXT_BEFORE);
  const end = Math.min(text.length, position + query.length + CONTEXT_AFTER);
  return `${start > 0 ? '...' : ''}${text.slice(start, end)}${end < text.length ? '...' : ''}`;
}

/** The text of a message, which is a string or a list of parts. */
function textOf(content: unknown): string {
  if (typeof content === 'string') return content;
  const parts = Array.isArray(content) ? content.filter(isRecord) : [];
  return parts.flatMap(({ text }) => (typeof text === 'string' ? [text] : [])).join('\n');
}
