import { type DraftName, draftPlace, pickFields, writablePart } from '../../../shared/drafts';
import type { DraftChange } from '../../../shared/internal-channels';
import { tryTo } from '../../../shared/values';

/**
 * What the person has typed and not saved yet, by the name of its field or form. The main process keeps it, so that it
 * outlives this page; here is the page's copy, which answers at once.
 */

/** Throttles the reports to the main process, which would slow down the typing in a very long text. */
const REPORT_AFTER_MS = 300;
/** A page that is closed or reloaded before the report loses what is secret, since that may not go into its storage. */
const REPORT_SECRETS_AFTER_MS = 30;

let vaultPath = '';
let general = new Map<string, unknown>();
let ofOpenVault = new Map<string, unknown>();
const unreported = new Map<string, DraftChange>();
/** Sent, but perhaps lost with the page: the answer has not come yet. */
const unconfirmed = new Set<DraftChange>();
const listeners = new Set<() => void>();
let timer: ReturnType<typeof setTimeout> | undefined;

const draftsFor = (name: DraftName) => (draftPlace(name)?.ofVault ? ofOpenVault : general);

/**
 * For a new page, or after another vault was opened. That changes nothing in the `general` ones, and a typed secret
 * stands on this page alone.
 */
export async function loadDrafts(part: 'all' | 'ofVault' = 'all'): Promise<void> {
  reportDrafts();
  await window.internal.keepDrafts(takeLastChanges());
  const stored = await window.internal.readDrafts();
  vaultPath = stored.vaultPath;
  if (part === 'all') general = new Map(Object.entries(stored.general));
  ofOpenVault = new Map(Object.entries(stored.ofVault));
  // Race condition: the person may have typed on meanwhile.
  for (const change of [...unconfirmed, ...unreported.values()]) {
    const isMissing = change.vaultPath === '' ? part === 'all' : change.vaultPath === vaultPath;
    if (isMissing) put(change.vaultPath === '' ? general : ofOpenVault, change);
  }
  takeOldDrafts();
  tellListeners();
}

function put(drafts: Map<string, unknown>, { name, value }: Pick<DraftChange, 'name' | 'value'>): void {
  if (value === undefined) drafts.delete(name);
  else drafts.set(name, value);
}

export const readDraft = (name: DraftName): unknown => draftsFor(name).get(name);

/**
 * Undefined when nothing is left to save. Only the `lasting` fields of a form outlive this page, or all of the value
 * when none are named.
 */
export function keepDraft(name: DraftName, value: unknown, lasting?: readonly string[]): void {
  const drafts = draftsFor(name);
  if (drafts.get(name) === value) return;
  put(drafts, { name, value });
  const { ofVault, inMemory, secrets, atOnce } = draftPlace(name) ?? {};
  const kept = lasting ? pickFields(value, lasting) : value;
  const change = { vaultPath: ofVault ? vaultPath : '', name, value: kept, at: Date.now() };
  unreported.set(JSON.stringify([change.vaultPath, name]), change);
  if (value === undefined || atOnce) {
    reportDrafts(); // after a crash a sent message would be in the composer again
  } else if (inMemory || secrets) {
    clearTimeout(timer);
    timer = setTimeout(reportDrafts, REPORT_SECRETS_AFTER_MS);
  } else {
    timer ??= setTimeout(reportDrafts, REPORT_AFTER_MS);
  }
  tellListeners();
}

function reportDrafts(): void {
  clearTimeout(timer);
  timer = undefined;
  if (unreported.size === 0) return;
  const changes = [...unreported.values()];
  unreported.clear();
  for (const change of changes) unconfirmed.add(change);
  const confirm = () => changes.forEach((change) => unconfirmed.delete(change));
  window.internal.keepDrafts(changes).then(confirm, () => {}); // it fails only when the program ends
}

/**
 * Resolves when the main process has all that this page has sent it, which a page that is reloaded at once may lose: requests
 * arrive in their order, and this one is answered at once.
 */
export const whenAllArrived = (): Promise<void> => window.internal.keepDrafts([]).catch(() => {});

/**
 * What was typed in the last moment of a page. It goes into the browser's storage, which is written at once: a request
 * of a page that is being closed does not arrive. The next page hands it on.
 */
const LAST_CHANGES = 'marigrove:last-drafts';

function storeLastChanges(): void {
  const changes = [...unconfirmed, ...unreported.values()].flatMap((change) => {
    const value = writablePart(change.name, change.value);
    return value === undefined && change.value !== undefined ? [] : [{ ...change, value }];
  });
  if (changes.length > 0) tryTo(() => localStorage.setItem(LAST_CHANGES, JSON.stringify(changes)));
}

function takeLastChanges(): DraftChange[] {
  const stored = tryTo(() => localStorage.getItem(LAST_CHANGES)) ?? '';
  tryTo(() => localStorage.removeItem(LAST_CHANGES));
  const changes = tryTo(() => JSON.parse(stored) as DraftChange[]) ?? [];
  return changes.map((change) => ({ ...change, isLate: true }));
}

export function subscribeToDrafts(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

const tellListeners = () => listeners.forEach((listener) => listener());

/** The drafts of version 0.1.0, which stood in the browser's storage. */
function takeOldDrafts(): void {
  const take = (key: string, read: (text: string) => unknown, name: DraftName) => {
    const text = tryTo(() => localStorage.getItem(key));
    if (text && readDraft(name) === undefined)
      keepDraft(
        name,
        tryTo(() => read(text)),
      );
    if (text !== null) tryTo(() => localStorage.removeItem(key));
  };
  take('marigrove:draft', String, 'message');
  take('marigrove:draft-attachments', JSON.parse, 'message-attachments');
  take('quick_capture_draft', String, 'quick-capture');
}

const lateWriters = new Set<() => void>();

/** For a field that keeps its draft only now and then: `keep` is called once more when the page goes. */
export function keepBeforeLeaving(keep: () => void): () => void {
  lateWriters.add(keep);
  return () => lateWriters.delete(keep);
}

window.addEventListener('pagehide', () => {
  for (const keep of lateWriters) keep();
  storeLastChanges();
});
