/*
 * Builds the data for a list of sessions straight from their files, without opening any session.
 * `listSessions` takes a folder's paths one after the other and hands each to `readSessionInfo`,
 * which goes through the lines once and gathers title, times, message count and text. Where the
 * start of a line shows a role whose text is not needed, the line is counted without being parsed,
 * and the pacer lets other work run in between.
 */
import { readdirSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import type { SessionFileInfo } from '../../shared/types/conversations';
import { isRecord, textOr } from '../../shared/values';
import { createPacer } from '../threads';
import { lineRanges, parseLine, roleAtGlance } from './lines';

/** The paths of a folder's session files, in its own order. Symbolic links are ignored: they could lead anywhere. */
export function sessionPaths(folder: string): string[] {
  try {
    const files = readdirSync(folder, { withFileTypes: true });
    return files
      .filter((file) => file.isFile() && file.name.endsWith('.jsonl'))
      .map((file) => join(folder, file.name));
  } catch (error) {
    // A folder that does not exist counts as empty; any other failure reaches the caller.
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return [];
    throw error;
  }
}

export async function listSessions(folder: string): Promise<SessionFileInfo[]> {
  const sessions: SessionFileInfo[] = [];
  for (const path of sessionPaths(folder)) {
    // A file that cannot be read, for example because it was deleted after the folder was listed,
    // is left out instead of failing the whole list.
    const session = await readSessionInfo(path).catch(() => undefined);
    if (session) sessions.push(session);
  }
  return sessions;
}

/** Undefined for a file that does not begin with a session's header. */
export async function readSessionInfo(path: string): Promise<SessionFileInfo | undefined> {
  const bytes = await readFile(path);
  const pause = createPacer();
  let header: Record<string, unknown> | undefined;
  let name = '';
  let messageCount = 0;
  let lastChange: unknown;
  let firstMessage = '';
  const texts: string[] = [];

  for (const [start, end] of lineRanges(bytes)) {
    await pause();
    const role = roleAtGlance(bytes, start, end);
    if (role && role !== 'user' && role !== 'assistant') {
      messageCount++;
      continue;
    }
    const line = parseLine(bytes.toString('utf8', start, end));
    if (!line) continue;
    header ??= line;
    if (header.type !== 'session') return undefined;
    lastChange = line.timestamp;
    // The last title wins, and a blank one leaves the session without a name.
    if (line.type === 'session_info') name = textOr(line.name, '').trim();
    if (line.type !== 'message' || !isRecord(line.message)) continue;
    messageCount++;
    const text = textOfContent(line.message.content);
    // A message without text, such as one that only calls tools, is counted but adds nothing to
    // the texts.
    if (!text || (line.message.role !== 'user' && line.message.role !== 'assistant')) continue;
    if (line.message.role === 'user') firstMessage ||= text;
    texts.push(text);
  }
  if (!header) return undefined;
  const { mtime } = statSync(path);
  return {
    path,
    id: textOr(header.id, ''),
    cwd: textOr(header.cwd, ''),
    ...(name && { name }),
    ...(typeof header.parentSession === 'string' && { parentSessionPath: header.parentSession }),
    created: dateOr(header.timestamp, mtime),
    modified: dateOr(lastChange, mtime),
    messageCount,
    firstMessage: firstMessage || '(no messages)',
    allMessagesText: texts.join(' '),
  };
}

/**
 * A missing or unreadable timestamp ends as an invalid date, whose time is NaN, and gives way to
 * the fallback.
 */
function dateOr(value: unknown, fallback: Date): Date {
  const date = new Date(textOr(value, ''));
  return Number.isNaN(date.getTime()) ? fallback : date;
}

function textOfContent(content: unknown): string {
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return '';
  return content
    .map((block: unknown) => (isRecord(block) && block.type === 'text' ? textOr(block.text, '') : ''))
    .filter(Boolean)
    .join(' ');
}
