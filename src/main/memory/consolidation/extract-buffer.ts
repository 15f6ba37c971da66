import { existsSync } from 'node:fs';

import { sessionPaths } from '../../../platform/session-files';
import { startOf } from '../../../shared/cut-text';
import { isRecord, numberOr, textOr, tryTo } from '../../../shared/values';
import { redactText } from '../../logging/redact';
import { ownFile } from '../../own-file';
import { sessionsDirOf } from '../../sessions/data-folders';
import { findMovedVault } from '../../sessions/find-moved-vault';
import { getMemorySystemConfig } from '../memory-settings';
import { computeContentHash } from '../store/memory-entry-utils';
import type { ExtractTurn, WithdrawnText } from './extract-service';

/** What an extraction must not remember again from messages that are older. */
interface Withdrawn extends WithdrawnText {
  hash: string;
}

/**
 * Messages for the next extraction of memories, with the texts that a person has deleted, corrected or switched off since
 * they were said. They outlast the program, and go with their conversation.
 */
interface Unread {
  turns: readonly ExtractTurn[];
  withdrawn: readonly Withdrawn[];
}

/** What is stored for each vault. */
interface StoredVault {
  turns: ExtractTurn[];
  withdrawn: readonly Withdrawn[];
  /** Time of the last consolidation, in epoch milliseconds. */
  consolidatedAt: number;
}

const MAX_TURNS = 200;
const MAX_WITHDRAWN = 1000;
/** The beginning tells the extraction enough. */
const MAX_WITHDRAWN_LENGTH = 500;
const NOTHING: Unread = { turns: [], withdrawn: [] };

/** In the program's own folder: another computer, to which the vault is synced, would read them once more. */
const file = ownFile('unread-messages.json', 'Messages for the memory');
/** By the path of the vault. */
let stored: Record<string, unknown> | undefined;

let vaultPath: string | undefined;
let unread = NOTHING;
/** What a running extraction has taken. It stays in the file until its end. */
let taken = NOTHING;
let consolidatedAt = 0;
let saving: NodeJS.Immediate | undefined;

/** Reads what the last session has left unread. */
export function openExtractBuffer(path: string): void {
  stored ??= file.read();
  const known = readStored(stored[path]) ?? takeFromMovedVault(path);
  vaultPath = path;
  consolidatedAt = known?.consolidatedAt ?? Date.now();
  unread = {
    turns: isCollecting() ? withoutDeleted(known?.turns ?? []) : [],
    withdrawn: known?.withdrawn ?? [],
  };
  save();
}

export async function closeExtractBuffer(): Promise<void> {
  if (saving) save();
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
  const withdrawn = Array.isArray(value.withdrawn) ? value.withdrawn.map(readWithdrawn) : [];
  return { turns, withdrawn, consolidatedAt: value.consolidatedAt };
}

/** Older versions have stored the hash alone. */
function readWithdrawn(value: unknown): Withdrawn {
  const { hash, text, withdrawnAt } = isRecord(value) ? value : { hash: value };
  return {
    hash: textOr(hash, ''),
    text: textOr(text, ''),
    withdrawnAt: numberOr(withdrawnAt, Date.now()),
  };
}

/** A text is withdrawn from older messages alone: what a person says anew may be remembered. */
const withdrawnFrom = (turns: readonly ExtractTurn[], withdrawn: readonly Withdrawn[]): Withdrawn[] =>
  withdrawn.filter(({ withdrawnAt }) => turns.some(({ saidAt = 0 }) => saidAt <= withdrawnAt));

function takeFromMovedVault(path: string): StoredVault | undefined {
  const moved = findMovedVault(path, Object.keys(stored ?? {}));
  const { [moved ?? '']: left, ...others } = stored ?? {};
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

/** Once for many texts: another computer may have changed thousands of memories. */
function saveSoon(): void {
  saving ??= setImmediate(save);
}

function save(): void {
  clearImmediate(saving);
  saving = undefined;
  if (vaultPath === undefined) return;
  const turns = [...taken.turns, ...unread.turns];
  const withdrawn = withdrawnFrom(turns, [...taken.withdrawn, ...unread.withdrawn]);
  const vault: StoredVault = { turns, withdrawn, consolidatedAt };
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

/** Also without messages: the one that has told it may still be being answered. */
export function withdrawText(content: string): void {
  if (!isCollecting()) return;
  const hash = hashOf(content);
  const text = startOf(redactText(content.trim()), MAX_WITHDRAWN_LENGTH);
  const others = unread.withdrawn.filter((known) => known.hash !== hash).slice(1 - MAX_WITHDRAWN);
  unread = { ...unread, withdrawn: [...others, { hash, text, withdrawnAt: Date.now() }] };
  if (taken.turns.length > 0 || hasExtractTurns()) saveSoon();
}

/** For a text that is remembered after all: a deletion was undone, or somebody has said it once more. */
export function bringTextBack(content: string): void {
  if (taken.withdrawn.length === 0 && unread.withdrawn.length === 0) return;
  const hash = hashOf(content);
  const bringBack = ({ turns, withdrawn }: Unread): Unread => ({
    turns,
    withdrawn: withdrawn.filter((known) => known.hash !== hash),
  });
  [unread, taken] = [bringBack(unread), bringBack(taken)];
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
  const withdrawn = withdrawnFrom(turns, unread.withdrawn);
  taken = { turns, withdrawn };
  unread = NOTHING;
  return {
    turns,
    /** For the prompt, newest first. */
    withdrawn: withdrawn.filter(({ text }) => text !== '').toReversed(),
    isWithdrawn: (content: string): boolean =>
      [...taken.withdrawn, ...unread.withdrawn].some(({ hash }) => hash === hashOf(content)),
    /** Whether the prompt lacks a text that was withdrawn meanwhile. */
    isOutdated: (): boolean => unread.withdrawn.length > 0,
    /**
     * Whether a conversation was deleted meanwhile, or the extraction switched off. Nobody knows which memories come from
     * which conversation.
     */
    isForgotten: (): boolean => taken.turns.length < turns.length,
    /** Ends the extraction. `left` are the messages that it has not read. */
    end: (left: readonly ExtractTurn[]): void => {
      const kept = left.filter((turn) => taken.turns.includes(turn));
      const all = [...kept, ...unread.turns].slice(-MAX_TURNS);
      unread = { turns: all, withdrawn: withdrawnFrom(all, [...taken.withdrawn, ...unread.withdrawn]) };
      taken = NOTHING;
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
