import { setImmediate as afterThisRequest } from 'node:timers/promises';

import { type DraftName, isDraftName } from '../../shared/drafts';
import { KEEP_DRAFT, KEEP_QUESTION_OPEN, READ_DRAFTS } from '../../shared/internal-channels';
import { isRecord } from '../../shared/values';
import { handle } from '../ipc/handle';
import { keepWaiting } from '../ipc/wait-for-answer';
import { ownFile } from '../own-file';
import { findMovedVault } from '../sessions/find-moved-vault';
import { getStoredVaultPath } from '../settings/config-store';

/**
 * What a person has typed and not sent or saved yet. It is kept here at every letter, because the page may go at any moment:
 * by another view, a reload, a closed window, a killed browser or a log-out.
 */
const drafts = new Map<string, Map<string, unknown>>(); // by vault and name

/** An earlier version has kept some texts for every vault. */
const NO_VAULT = '';
/** Followed by the call id of the question that is being answered. */
const ANSWER = 'answer:';

const file = ownFile('drafts.json', 'Unsaved texts');
let nextWrite: Promise<void> | undefined;

export function registerDraftHandlers(): void {
  for (const [vaultPath, stored] of Object.entries(file.read())) drafts.set(vaultPath, readStored(stored));
  handle(READ_DRAFTS, () => {
    const vaultPath = getStoredVaultPath();
    if (vaultPath) takeEarlierDrafts(vaultPath);
    return { vaultPath, drafts: Object.fromEntries(draftsOf(vaultPath)) };
  });
  handle(KEEP_DRAFT, (vaultPath, name, json) => {
    if (json === undefined) draftsOf(vaultPath).delete(name);
    else drafts.set(vaultPath, draftsOf(vaultPath).set(name, JSON.parse(json)));
    if (name.startsWith(ANSWER)) keepWaiting(name.slice(ANSWER.length));
    write();
  });
  handle(KEEP_QUESTION_OPEN, keepWaiting);
}

const draftsOf = (vaultPath: string): Map<string, unknown> => drafts.get(vaultPath) ?? new Map();

/** A vault that was moved takes its drafts along, and the open one those that belonged to none. */
function takeEarlierDrafts(vaultPath: string): void {
  const isEmpty = draftsOf(vaultPath).size === 0;
  const left = isEmpty ? findMovedVault(vaultPath, [...drafts.keys()]) : undefined;
  for (const path of [left, NO_VAULT]) {
    if (path === undefined || !drafts.has(path)) continue;
    drafts.set(vaultPath, new Map([...draftsOf(path), ...draftsOf(vaultPath)]));
    drafts.delete(path);
    write();
  }
}

/** Before the program ends. */
export async function saveDrafts(): Promise<void> {
  await nextWrite;
  await file.whenWritten();
}

const readStored = (stored: unknown): Map<string, unknown> =>
  new Map(
    Object.entries(isRecord(stored) ? stored : {}).flatMap(([name, draft]) =>
      isDraftName(name) && isRecord(draft) && 'value' in draft ? [[name, draft.value]] : [],
    ),
  );

/** For what the main process does with a draft itself. */
export const readDraft = (vaultPath: string, name: DraftName): unknown => draftsOf(vaultPath).get(name);

const write = (): void => void (nextWrite ??= writeNext());

/**
 * One write at a time, of what is known then: some people type faster than their disk writes. Not within the request, because
 * a sent message leaves the drafts, and the file of the queues has to hold it before.
 */
async function writeNext(): Promise<void> {
  await afterThisRequest();
  await file.whenWritten();
  nextWrite = undefined;
  const texts = Array.from(drafts, ([vaultPath, ofVault]) => [vaultPath, toStored(ofVault)] as const);
  file.write(Object.fromEntries(texts.filter(([, ofVault]) => Object.keys(ofVault).length > 0)));
}

const toStored = (ofVault: Map<string, unknown>) =>
  Object.fromEntries(Array.from(ofVault, ([name, value]) => [name, { value }]));
