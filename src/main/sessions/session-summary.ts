import { closeSync, openSync, readSync, statSync } from 'node:fs';
import { basename } from 'node:path';

import { lineRanges, parseLine, roleAtGlance } from '../../platform/session-files';
import { PREVIEW_LENGTH } from '../../shared/cut-text';
import { isRecord, textOr, tryTo } from '../../shared/values';
import { log } from '../logging/logger';
import { rememberVaultPath } from '../vault/current-vault';
import type { SessionMetaEntry } from './session-records';

const logger = log.scope('session-list');

export const LARGE_FILE_THRESHOLD = 1024 * 1024;
const HEAD_SIZE = 16 * 1024;
const TAIL_SIZE = 64 * 1024;
const BYTES_PER_MESSAGE = 1000;

export interface SessionSummary {
  id: string;
  timestamp: string;
  name?: string;
  /** Number of user messages. */
  messageCount: number;
  /** The file is large, so the number only tells whether it has grown. */
  isCountEstimated?: true;
  /** When somebody last spoke. */
  spokenAt?: number;
  meta: SessionMetaEntry | null;
  preview: string;
}

interface CachedFile {
  size: number;
  modifiedAt: number;
  summary: SessionSummary | null;
}

const cache = new Map<string, CachedFile>();

/** Summary of a conversation for lists; null when the file is unreadable or has no header. */
export function readSessionSummary(path: string): SessionSummary | null {
  return readSummaryAndTime(path)?.summary ?? null;
}

/** Cached until the size or the modification time of the file changes. */
export function readSummaryAndTime(path: string): CachedFile | undefined {
  try {
    const { size, mtimeMs } = statSync(path);
    const earlier = cache.get(path);
    if (earlier?.size === size && earlier.modifiedAt === mtimeMs) return earlier;
    const summary = size > LARGE_FILE_THRESHOLD ? summarizeEnds(path, size) : summarizeWhole(path, size);
    const read = { size, modifiedAt: mtimeMs, summary };
    cache.set(path, read);
    return read;
  } catch (error) {
    logger.debug('Skipping damaged session file', basename(path), error);
    cache.delete(path);
    return undefined;
  }
}

/** Where the vault was when this conversation was begun; empty when that cannot be read. */
export const readVaultPathOf = (path: string): string =>
  tryTo(() => textOr(scanHead(readPart(path, 0, HEAD_SIZE)).header?.cwd, '')) ?? '';

function summarizeWhole(path: string, size: number): SessionSummary | null {
  const found = scan(readPart(path, 0, size));
  return toSummary(found.header, found, found.userMessages);
}

/**
 * Reads only the beginning and the end of a large file: header and first title are at the beginning, everything else
 * that matters is near the end.
 */
function summarizeEnds(path: string, size: number): SessionSummary | null {
  const head = scanHead(readPart(path, 0, HEAD_SIZE));
  const tailStart = Math.max(HEAD_SIZE, size - TAIL_SIZE);
  const tail = scan(readPart(path, tailStart, size - tailStart));
  const messageCount = Math.max(1, Math.round(size / BYTES_PER_MESSAGE));
  const summary = toSummary(head.header, { name: head.name, ...tail }, messageCount);
  return summary && { ...summary, isCountEstimated: true };
}

function toSummary(
  header: Line | undefined,
  { name, meta, preview, spokenAt }: Omit<Findings, 'header' | 'userMessages'>,
  messageCount: number,
): SessionSummary | null {
  if (!header) return null;
  rememberVaultPath(copyOf(textOr(header.cwd, '')));
  return {
    id: textOr(header.id, ''),
    timestamp: textOr(header.timestamp, ''),
    ...(name !== undefined && { name }),
    messageCount,
    meta,
    preview: copyOf(formatPreview(preview)),
    ...(spokenAt && { spokenAt }),
  };
}

/** Copies a substring: the original would keep the whole text in memory as long as the summary is cached. */
const copyOf = (piece: string): string => Buffer.from(piece, 'utf16le').toString('utf16le');

type Line = Record<string, unknown>;

interface Findings {
  header?: Line;
  name?: string;
  meta: SessionMetaEntry | null;
  userMessages: number;
  preview: string;
  spokenAt?: number;
}

function scan(bytes: Buffer): Findings {
  const found: Findings = { meta: null, userMessages: 0, preview: '' };
  const spoken: [start: number, end: number][] = [];
  for (const [start, end] of lineRanges(bytes)) {
    let role: unknown = roleAtGlance(bytes, start, end);
    if (!role) {
      const line = parseLine(bytes.toString('utf8', start, end)) ?? {};
      if (line.type === 'session') found.header = line;
      if (line.type === 'session_info') found.name = textOr(line.name, '');
      if (line.type === 'custom' && line.customType === 'session_meta') {
        found.meta = isMeta(line.data) ? line.data : null;
      }
      if (line.type === 'message' && isRecord(line.message)) role = line.message.role;
    }
    if (role === 'user') found.userMessages++;
    if (role === 'user' || role === 'assistant') spoken.push([start, end]);
  }
  const lineAt = (range: [number, number]) => parseLine(bytes.toString('utf8', ...range));
  for (let range = spoken.pop(); range && !found.preview; range = spoken.pop()) {
    const { message, timestamp } = lineAt(range) ?? {};
    found.spokenAt ??= Date.parse(textOr(timestamp, ''));
    found.preview = (isRecord(message) && previewText(message.content)) || '';
  }
  return found;
}

/** Stops at the first incomplete line. */
function scanHead(bytes: Buffer): Pick<Findings, 'header' | 'name'> {
  const found: Pick<Findings, 'header' | 'name'> = {};
  for (const [start, end] of lineRanges(bytes)) {
    const line = parseLine(bytes.toString('utf8', start, end));
    if (!line) break;
    if (line.type === 'session') found.header = line;
    if (line.type === 'session_info') found.name = textOr(line.name, '');
  }
  return found;
}

/**
 * Shared read buffer, which the next call overwrites. Allocating one for each of a thousand files would take longer
 * than reading them.
 */
const readBuffer = Buffer.alloc(LARGE_FILE_THRESHOLD);

function readPart(path: string, position: number, length: number): Buffer {
  const file = openSync(path, 'r');
  try {
    return readBuffer.subarray(0, readSync(file, readBuffer, 0, length, position));
  } finally {
    closeSync(file);
  }
}

const isMeta = (data: unknown): data is SessionMetaEntry => isRecord(data);

/** Preview text of a message for lists, or null. */
export function previewText(content: unknown): string | null {
  const texts = Array.isArray(content)
    ? content.map((block: unknown) => (isRecord(block) && block.type === 'text' ? block.text : undefined))
    : [content];
  return texts.find((text): text is string => typeof text === 'string' && text.trim() !== '') ?? null;
}

export const formatPreview = (text: string): string =>
  text.replaceAll('\n', ' ').trim().slice(0, PREVIEW_LENGTH);
