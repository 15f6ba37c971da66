import { existsSync } from 'node:fs';

import { type DraftName, draftPlace, pickFields, writablePart } from '../../shared/drafts';
import {
  type DraftChange,
  type Drafts,
  KEEP_DRAFTS,
  KEEP_QUESTION_OPEN,
  READ_DRAFTS,
} from '../../shared/internal-channels';
import { ageOf } from '../../shared/stopwatch';
import { isRecord } from '../../shared/values';
import { handle } from '../ipc/handle';
import { keepWaiting } from '../ipc/wait-for-answer';
import { ownFile } from '../own-file';
import { findEarlierVaultPaths } from '../sessions/earlier-vault-paths';
import { getStoredVaultPath } from '../settings/config-store';

/**
 * What a person has typed and not saved yet. It is kept here, because the page may go at any moment: by another view, a
 * reload, a closed window, a killed browser or a log-out.
 */
interface Draft {
  /** Undefined when it was saved or dropped; the record is kept for a day, to recognise outdated changes. */
  value?: unknown;
  /** Time of the last change, in epoch milliseconds. */
  at: number;
}

const DAY_MS = 86_400_000;

/** Throttles the writing, since a page reports each change of a text. */
const WRITE_AFTER_MS = 1_000;
/** For drafts that belong to no vault. */
const GENERAL = '';

/** Followed by the call id of the question that is being answered. */
const ANSWER = 'answer:';

const file = ownFile('drafts.json', 'Unsaved texts');
/** By vault and name. */
const drafts = new Map<string, Map<string, Draft>>();
let timer: NodeJS.Timeout | undefined;

export function registerDraftHandlers(): void {
  for (const [vaultPath, stored] of Object.entries(file.read())) {
    const known = Object.entries(isRecord(stored) ? stored : {}).flatMap(readStored);
    drafts.set(vaultPath, new Map(known));
  }
  handle(READ_DRAFTS, () => {
    const vaultPath = getStoredVaultPath();
    if (vaultPath && Object.keys(draftsOf(vaultPath)).length === 0) takeDraftsOfMovedVault(vaultPath);
    return { vaultPath, general: draftsOf(GENERAL), ofVault: vaultPath ? draftsOf(vaultPath) : {} };
  });
  handle(KEEP_QUESTION_OPEN, keepWaiting);
  handle(KEEP_DRAFTS, (changes) => {
    changes.forEach(keep);
    for (const { name } of changes) if (name.startsWith(ANSWER)) keepWaiting(name.slice(ANSWER.length));
    if (changes.some(({ value }) => value === undefined)) write();
    else timer ??= setTimeout(write, WRITE_AFTER_MS);
  });
}

/** A vault that was moved takes its drafts along. */
function takeDraftsOfMovedVault(vaultPath: string): void {
  const gone = [...drafts.keys()].filter((path) => path !== GENERAL && !existsSync(path));
  if (gone.length === 0) return;
  const earlier = findEarlierVaultPaths(vaultPath);
  const left = gone.find((path) => path !== vaultPath && earlier.has(path));
  if (left === undefined) return;
  drafts.set(vaultPath, drafts.get(left) ?? new Map());
  drafts.delete(left);
  write();
}

/** Before the program ends. */
export async function saveDrafts(): Promise<void> {
  if (timer) write();
  await file.whenWritten();
}

/** An earlier version has written more: whole forms, with choices that nobody would see before the next save. */
function readStored([name, stored]: [string, unknown]): [string, Draft][] {
  if (!isRecord(stored) || typeof stored.at !== 'number') return [];
  const { at } = stored;
  const value = writablePart(name, stored.value ?? undefined);
  return value !== undefined || ageOf(at) < DAY_MS ? [[name, { value, at }]] : [];
}

function keep({ vaultPath, name, value, at, isLate }: DraftChange): void {
  const ofVault = drafts.get(vaultPath) ?? new Map<string, Draft>();
  drafts.set(vaultPath, ofVault);
  const known = ofVault.get(name);
  if (isLate && known && known.at > at) return;
  ofVault.set(name, { value: isLate ? lateValue(name, known?.value, value) : value, at });
}

/** A late change of a form lacks what is never written; that is known here unless the program has ended since. */
function lateValue(name: string, known: unknown, late: unknown): unknown {
  const value = writablePart(name, late);
  const { texts } = draftPlace(name) ?? {};
  if (!Array.isArray(texts) || !isRecord(value) || !isRecord(known)) return value;
  const unwritten = Object.keys(known).filter((field) => !texts.includes(field));
  return { ...(pickFields(known, unwritten) as object), ...value };
}

/** For what the main process does with a draft itself. */
export const readDraft = (vaultPath: string, name: DraftName): unknown =>
  drafts.get(vaultPath)?.get(name)?.value;

const draftsOf = (vaultPath: string): Drafts =>
  Object.fromEntries(
    Array.from(drafts.get(vaultPath) ?? [], ([name, { value }]) => [name, value]).filter(
      ([, value]) => value !== undefined,
    ),
  );

function write(): void {
  clearTimeout(timer);
  timer = undefined;
  const record = Array.from(drafts, ([vaultPath, ofVault]) => [vaultPath, writable(ofVault)] as const);
  file.write(Object.fromEntries(record.filter(([, ofVault]) => Object.keys(ofVault).length > 0)));
}

/** Without what is secret. */
const writable = (ofVault: Map<string, Draft>): Drafts =>
  Object.fromEntries(
    Array.from(ofVault, ([name, { value, at }]) => [name, { value: writablePart(name, value), at }]),
  );
