import { existsSync } from 'node:fs';

import { sessionPaths } from '../../../platform/session-files';
import { isRecord, numberOr, textOr, tryTo } from '../../../shared/values';
import { ownFile } from '../../own-file';
import { sessionsDirOf } from '../../sessions/data-folders';
import { findMovedVault } from '../../sessions/find-moved-vault';
import { getMemorySystemConfig } from '../memory-settings';
import { getMemoryDb, isMemoryDbInPlace, readForgottenAt, type MemoryDb } from '../store/memory-db';
import type { ExtractTurn } from './extract-service';

export interface UnreadTurn extends ExtractTurn {
  /** When the person said it, or asked what it answers. */
  saidAt: number;
  /** Where it was said. */
  conversationId?: string;
}

/** What is stored for each vault. */
interface StoredVault {
  turns: readonly UnreadTurn[];
  /** Time of the last consolidation, in epoch milliseconds. */
  consolidatedAt: number;
}

const MAX_TURNS = 200;

/** In the program's own folder: another computer, to which the vault is synced, would read them once more. */
const file = ownFile('unread-messages.json', 'Messages for the memory');
/** By the path of the vault. */
let stored: Record<string, unknown> | undefined;

let vaultPath: string | undefined;
/** Messages for the next extraction of memories. They outlast the program, and go with their conversation. */
let unread: readonly UnreadTurn[] = [];
/** What a running extraction has taken. It stays in the file until its end. */
let taken: readonly UnreadTurn[] = [];
let consolidatedAt = 0;

/** Reads what the last session has left unread. */
export function openExtractBuffer(path: string): void {
  stored ??= file.read();
  const known = readStored(stored[path]) ?? takeFromMovedVault(path);
  vaultPath = path;
  consolidatedAt = known?.consolidatedAt ?? Date.now();
  unread = isCollecting() ? withoutDeleted(known?.turns ?? []) : [];
  save();
}

/** Drops what this store has forgotten: the next one may come from another computer, which does not know of it. */
export async function closeExtractBuffer(): Promise<void> {
  const db = getMemoryDb();
  const forgottenAt = (db && tryTo(() => readForgottenAt(db))) ?? 0; // it may be damaged
  unread = unread.filter(({ saidAt }) => saidAt > forgottenAt);
  save();
  [vaultPath, unread, taken] = [undefined, [], []];
  await file.whenWritten();
}

function readStored(value: unknown): StoredVault | undefined {
  if (!isRecord(value) || !Array.isArray(value.turns) || typeof value.consolidatedAt !== 'number')
    return undefined;
  const turns = value.turns.filter(isRecord).map(({ role, content, conversationId, saidAt }) => ({
    role: role === 'user' ? ('user' as const) : ('assistant' as const),
    content: textOr(content, ''),
    saidAt: numberOr(saidAt, 0),
    ...(typeof conversationId === 'string' && { conversationId }),
  }));
  return { turns, consolidatedAt: value.consolidatedAt };
}

function takeFromMovedVault(path: string): StoredVault | undefined {
  const moved = findMovedVault(path, Object.keys(stored ?? {}));
  const { [moved ?? '']: left, ...others } = stored ?? {};
  stored = others;
  return readStored(left);
}

/** Another computer may have deleted a conversation meanwhile. */
function withoutDeleted(turns: readonly UnreadTurn[]): UnreadTurn[] {
  const folder = vaultPath === undefined ? '' : sessionsDirOf(vaultPath);
  const names = existsSync(folder) ? tryTo(() => sessionPaths(folder)) : undefined; // the disk may be away
  if (!names) return [...turns];
  return turns.filter(({ conversationId: id }) => !id || names.some((name) => name.includes(id)));
}

function save(): void {
  if (vaultPath === undefined) return;
  const vault: StoredVault = { turns: [...taken, ...unread], consolidatedAt };
  stored = { ...stored, [vaultPath]: vault };
  file.write(stored);
}

function isCollecting(): boolean {
  const { enabled, dream } = getMemorySystemConfig();
  return enabled && dream.extract.enabled;
}

/** Collects messages. Nothing is collected while memory or the extraction is switched off. */
export function pushExtractTurns(turns: readonly UnreadTurn[]): void {
  if (!isCollecting()) return;
  // The end of an answer may be that of its conversation.
  unread = [...unread, ...withoutDeleted(turns)].slice(-MAX_TURNS);
  save();
}

/** Forgets what was said, also what a running extraction is reading, when a person switches it or the memory off. */
export function forgetTurnsWhenOff(): void {
  if (isCollecting()) return;
  [unread, taken] = [[], []];
  save();
}

export const hasExtractTurns = (): boolean => unread.length > 0;

/** Forgets what was said in a conversation that is deleted. */
export function forgetConversationTurns(conversationId: string): void {
  const isKept = (turn: UnreadTurn) => turn.conversationId !== conversationId;
  [unread, taken] = [unread.filter(isKept), taken.filter(isKept)];
  save();
}

/**
 * Empties the buffer for an extraction. Messages that arrive meanwhile are kept for the next one. What was said before a memory
 * was last forgotten is not read any more: it may tell that memory.
 */
export function takeExtractTurns(db: MemoryDb) {
  const isReadable = ({ saidAt }: UnreadTurn) => saidAt > readForgottenAt(db);
  const turns = withoutDeleted(unread).filter(isReadable);
  [unread, taken] = [[], turns];
  return {
    turns,
    /**
     * Whether a memory or a conversation was deleted meanwhile, perhaps on another computer, or the extraction switched off.
     * Nobody knows which memories come from which message.
     */
    isForgotten: (): boolean =>
      !isMemoryDbInPlace() || !turns.every((turn) => taken.includes(turn) && isReadable(turn)),
    /** Ends the extraction. `left` are the messages that it has not read. */
    end: (left: readonly UnreadTurn[]): void => {
      const kept = left.filter((turn) => taken.includes(turn));
      [unread, taken] = [[...kept, ...unread].slice(-MAX_TURNS), []];
      save();
    },
  };
}

export const getConsolidationTime = (): number => consolidatedAt;

export function setConsolidationTime(time: number): void {
  consolidatedAt = time;
  save();
}
