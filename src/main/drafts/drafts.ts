import { setImmediate as afterThisRequest } from 'node:timers/promises';

import type { DraftName } from '../../shared/drafts';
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

/** Followed by the call id of the question that is being answered. */
const ANSWER = 'answer:';

const file = ownFile('drafts.json', 'Unsaved texts');
let nextWrite: Promise<void> | undefined;

export function registerDraftHandlers(): void {
  for (const [vaultPath, stored] of Object.entries(file.read())) drafts.set(vaultPath, readStored(stored));
  handle(READ_DRAFTS, () => {
    const vaultPath = getStoredVaultPath();
    if (vaultPath) takeDraftsOfMoved(vaultPath);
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

/** A vault that was moved takes its drafts along. */
function takeDraftsOfMoved(vaultPath: string): void {
  if (draftsOf(vaultPath).size > 0) return;
  const left = findMovedVault(vaultPath, [...drafts.keys()]);
  if (left === undefined) return;
  drafts.set(vaultPath, draftsOf(left));
  drafts.delete(left);
  write();
}

/** Before the program ends. */
export async function saveDrafts(): Promise<void> {
  await nextWrite;
  await file.whenWritten();
}

const readStored = (stored: unknown): Map<string, unknown> =>
  new Map(
    Object.entries(isRecord(stored) ? stored : {}).flatMap(([name, draft]) =>
      isRecord(draft) ? [[name, draft.value]] : [],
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
