import type { DraftChange } from '../../../shared/internal-channels';
import { tryTo, withoutFields } from '../../../shared/values';

/**
 * What the person has typed and not saved yet, by the name of its field or form. The main process keeps it, so that it
 * outlives this page; here is the page's copy, which answers at once.
 */

export interface DraftOptions {
  /** The draft belongs to the open vault, and is not there in another one. */
  ofVault?: boolean;
  /** The fields of the value that are secret, or true for all of it: they are never written to the disk. */
  secrets?: true | string[];
}

export const OF_VAULT: DraftOptions = { ofVault: true };
/** For what may be anything, and is of no use after a restart. */
export const IN_MEMORY: DraftOptions = { secrets: true };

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

const draftsFor = ({ ofVault }: DraftOptions) => (ofVault ? ofOpenVault : general);

/** For a new page, and after another vault was opened. */
export async function loadDrafts(): Promise<void> {
  reportDrafts();
  await window.internal.keepDrafts(takeLastChanges());
  const stored = await window.internal.readDrafts();
  vaultPath = stored.vaultPath;
  general = new Map(Object.entries(stored.general));
  ofOpenVault = new Map(Object.entries(stored.ofVault));
  // Race condition: the person may have typed on meanwhile.
  for (const change of [...unconfirmed, ...unreported.values()]) {
    if (change.vaultPath === '') put(general, change);
    else if (change.vaultPath === vaultPath) put(ofOpenVault, change);
  }
  takeOldDrafts();
  tellListeners();
}

function put(drafts: Map<string, unknown>, { name, value }: Pick<DraftChange, 'name' | 'value'>): void {
  if (value === undefined) drafts.delete(name);
  else drafts.set(name, value);
}

export const readDraft = (name: string, options: DraftOptions = {}): unknown => draftsFor(options).get(name);

/** Undefined when nothing is left to save. */
export function keepDraft(name: string, value: unknown, options: DraftOptions = {}): void {
  const drafts = draftsFor(options);
  if (drafts.get(name) === value) return;
  put(drafts, { name, value });
  const { ofVault, secrets } = options;
  const change = { vaultPath: ofVault ? vaultPath : '', name, value, secrets, at: Date.now() };
  unreported.set(JSON.stringify([change.vaultPath, name]), change);
  if (value === undefined) {
    reportDrafts(); // after a crash a sent message would be in the composer again
  } else if (secrets) {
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
 * What was typed in the last moment of a page. It goes into the browser's storage, which is written at once: a request
 * of a page that is being closed does not arrive. The next page hands it on.
 */
const LAST_CHANGES = 'marigrove:last-drafts';

function storeLastChanges(): void {
  const changes = [...unconfirmed, ...unreported.values()].flatMap((change) => {
    const { value, secrets = [] } = change;
    return secrets === true ? [] : [{ ...change, value: withoutFields(value, secrets) }]; // secrets are never written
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
  const take = (key: string, read: (text: string) => unknown, name: string, options?: DraftOptions) => {
    const text = tryTo(() => localStorage.getItem(key));
    if (text && readDraft(name, options) === undefined)
      keepDraft(
        name,
        tryTo(() => read(text)),
        options,
      );
    if (text !== null) tryTo(() => localStorage.removeItem(key));
  };
  take('marigrove:draft', String, 'message', OF_VAULT);
  take('marigrove:draft-attachments', JSON.parse, 'message-attachments', OF_VAULT);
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
