import { existsSync } from 'node:fs';

import { sessionPaths } from '../../../platform/session-files';
import { isRecord, textList, textOr, tryTo } from '../../../shared/values';
import { ownFile } from '../../own-file';
import { sessionsDirOf } from '../../sessions/data-folders';
import { findEarlierVaultPaths } from '../../sessions/earlier-vault-paths';
import { getMemorySystemConfig } from '../memory-settings';
import { computeContentHash } from '../store/memory-entry-utils';
import type { ExtractTurn } from './extract-service';

/**
 * Messages for the next extraction of memories, with the texts that a person has deleted or corrected since they were
 * said: what stands in an old message must not be extracted again. They outlast the program, and go with their
 * conversation.
 */
interface Unread {
  turns: readonly ExtractTurn[];
  /** Hashes of the texts. */
  withdrawn: ReadonlySet<string>;
}

/** What is stored for each vault. */
interface StoredVault {
  turns: ExtractTurn[];
  withdrawn: string[];
  /** Time of the last consolidation, in epoch milliseconds. */
  consolidatedAt: number;
}

const MAX_TURNS = 200;
const NOTHING: Unread = { turns: [], withdrawn: new Set() };

/** In the program's own folder: another computer, to which the vault is synced, would read them once more. */
const file = ownFile('unread-messages.json', 'Messages for the memory');
/** By the path of the vault. */
let stored: Record<string, unknown> | undefined;

let vaultPath: string | undefined;
let unread = NOTHING;
/** What a running extraction has taken. It stays in the file until its end. */
let taken = NOTHING;
let consolidatedAt = 0;

/** Reads what the last session has left unread. */
export function openExtractBuffer(path: string): void {
  stored ??= file.read();
  const known = readStored(stored[path]) ?? takeFromMovedVault(path);
  vaultPath = path;
  consolidatedAt = known?.consolidatedAt ?? Date.now();
  unread = {
    turns: isCollecting() ? withoutDeleted(known?.turns ?? []) : [],
    withdrawn: new Set(known?.withdrawn),
  };
  save();
}

export async function closeExtractBuffer(): Promise<void> {
  [vaultPath, unread, taken] = [undefined, NOTHING, NOTHING];
  await file.whenWritten();
}

function readStored(value: unknown): StoredVault | undefined {
  if (!isRecord(value) || !Array.isArray(value.turns) || typeof value.consolidatedAt !== 'number')
    return undefined;
  const turns = value.turns.filter(isRecord).map(({ role, content, conversationId, saidAt }) => ({
    role: role === 'user' ? ('user' as const) : ('assistant' as const),
    content: textOr(content, ''),
    ...(typeof conversationId === 'string' && { conversationId }),
    ...(typeof saidAt === 'number' && { saidAt }),
  }));
  return { turns, withdrawn: textList(value.withdrawn), consolidatedAt: value.consolidatedAt };
}

function takeFromMovedVault(path: string): StoredVault | undefined {
  const gone = Object.keys(stored ?? {}).filter((known) => !existsSync(known));
  if (gone.length === 0) return undefined;
  const earlier = findEarlierVaultPaths(path);
  const { [gone.find((known) => earlier.has(known)) ?? '']: left, ...others } = stored ?? {};
  stored = others;
  return readStored(left);
}

/** Another computer may have deleted a conversation meanwhile. */
function withoutDeleted(turns: readonly ExtractTurn[]): ExtractTurn[] {
  const folder = vaultPath === undefined ? '' : sessionsDirOf(vaultPath);
  const names = existsSync(folder) ? tryTo(() => sessionPaths(folder)) : undefined; // the disk may be away
  if (!names) return [...turns];
  return turns.filter(({ conversationId: id }) => !id || names.some((name) => name.includes(id)));
}

function save(): void {
  if (vaultPath === undefined) return;
  const vault: StoredVault = {
    turns: [...taken.turns, ...unread.turns],
    withdrawn: [...taken.withdrawn, ...unread.withdrawn],
    consolidatedAt,
  };
  stored = { ...stored, [vaultPath]: vault };
  file.write(stored);
}

function isCollecting(): boolean {
  const { enabled, dream } = getMemorySystemConfig();
  return enabled && dream.extract.enabled;
}

/** Collects messages. Nothing is collected while memory or the extraction is switched off. */
export function pushExtractTurns(turns: readonly ExtractTurn[]): void {
  if (!isCollecting()) return;
  // The end of an answer may be that of its conversation.
  unread = { ...unread, turns: [...unread.turns, ...withoutDeleted(turns)].slice(-MAX_TURNS) };
  save();
}

/** Forgets what was said, also what a running extraction is reading, when a person switches it or the memory off. */
export function forgetTurnsWhenOff(): void {
  if (isCollecting()) return;
  [unread, taken] = [NOTHING, NOTHING];
  save();
}

export const hasExtractTurns = (): boolean => unread.turns.length > 0;

/** A person may say the same again later, so without messages there is nothing to remember. */
export function withdrawText(content: string): void {
  if (taken.turns.length === 0 && !hasExtractTurns()) return;
  unread = { ...unread, withdrawn: new Set(unread.withdrawn).add(hashOf(content)) };
  save();
}

/** Forgets what was said in a conversation that is deleted. */
export function forgetConversationTurns(conversationId: string): void {
  const forget = ({ turns, withdrawn }: Unread): Unread => ({
    turns: turns.filter((turn) => turn.conversationId !== conversationId),
    withdrawn,
  });
  [unread, taken] = [forget(unread), forget(taken)];
  save();
}

/** Empties the buffer for an extraction. Messages that arrive meanwhile are kept for the next one. */
export function takeExtractTurns() {
  const turns = withoutDeleted(unread.turns);
  const earlier = unread.withdrawn;
  taken = { turns, withdrawn: earlier };
  unread = NOTHING;
  return {
    turns,
    isWithdrawn: (content: string): boolean =>
      earlier.has(hashOf(content)) || unread.withdrawn.has(hashOf(content)),
    /**
     * Whether a conversation was deleted meanwhile, or the extraction switched off. Nobody knows which memories come from
     * which conversation.
     */
    isForgotten: (): boolean => taken.turns.length < turns.length,
    /** Ends the extraction. `left` are the messages that it has not read. */
    end: (left: readonly ExtractTurn[]): void => {
      const kept = left.filter((turn) => taken.turns.includes(turn));
      const withdrawn = kept.length > 0 ? [...earlier, ...unread.withdrawn] : unread.withdrawn;
      const all = [...kept, ...unread.turns].slice(-MAX_TURNS);
      taken = NOTHING;
      unread = { turns: all, withdrawn: new Set(all.length > 0 ? withdrawn : []) };
      save();
    },
  };
}

export const getConsolidationTime = (): number => consolidatedAt;

export function setConsolidationTime(time: number): void {
  consolidatedAt = time;
  save();
}

const hashOf = (content: string): string => computeContentHash(content.trim());
