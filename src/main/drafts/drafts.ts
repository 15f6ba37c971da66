import { existsSync } from 'node:fs';

import { type DraftChange, type Drafts, KEEP_DRAFTS, READ_DRAFTS } from '../../shared/internal-channels';
import { isRecord, withoutFields } from '../../shared/values';
import { handle } from '../ipc/handle';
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
  secrets?: DraftChange['secrets'];
}

const DAY_MS = 86_400_000;

/** Throttles the writing, since a page reports each change of a text. */
const WRITE_AFTER_MS = 1_000;
/** For drafts that belong to no vault. */
const GENERAL = '';

const file = ownFile('drafts.json', 'Unsaved texts');
/** By vault and name. */
const drafts = new Map<string, Map<string, Draft>>();
let timer: NodeJS.Timeout | undefined;

export function registerDraftHandlers(): void {
  for (const [vaultPath, stored] of Object.entries(file.read())) {
    const entries = Object.entries(isRecord(stored) ? stored : {});
    drafts.set(vaultPath, new Map(entries.filter((entry): entry is [string, Draft] => isDraft(entry[1]))));
  }
  handle(READ_DRAFTS, () => {
    const vaultPath = getStoredVaultPath();
    if (vaultPath && Object.keys(draftsOf(vaultPath)).length === 0) takeDraftsOfMovedVault(vaultPath);
    return { vaultPath, general: draftsOf(GENERAL), ofVault: vaultPath ? draftsOf(vaultPath) : {} };
  });
  handle(KEEP_DRAFTS, (changes) => {
    changes.forEach(keep);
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

const isDraft = (stored: unknown): stored is Draft =>
  isRecord(stored) &&
  typeof stored.at === 'number' &&
  (stored.value != null || Date.now() - stored.at < DAY_MS);

function keep({ vaultPath, name, value, secrets, at, isLate }: DraftChange): void {
  const ofVault = drafts.get(vaultPath) ?? new Map<string, Draft>();
  drafts.set(vaultPath, ofVault);
  const known = ofVault.get(name);
  if (isLate && known && known.at > at) return;
  const whole = isLate && Array.isArray(secrets) ? withSecretsOf(known?.value, value, secrets) : value;
  ofVault.set(name, { value: whole, at, secrets });
}

/** A late change lacks the secret fields, which are known here unless the program has ended since. */
function withSecretsOf(known: unknown, value: unknown, secrets: string[]): unknown {
  if (!isRecord(known) || !isRecord(value)) return value;
  const missing = Object.entries(known).filter(([key]) => secrets.includes(key) && !(key in value));
  const changed = Object.entries(value).map(([key, inner]) => [
    key,
    withSecretsOf(known[key], inner, secrets),
  ]);
  return Object.fromEntries([...changed, ...missing]);
}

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
function writable(ofVault: Map<string, Draft>): Drafts {
  const entries = Array.from(ofVault, ([name, { value, at, secrets = [] }]) => {
    if (secrets === true) return [name, { at }];
    return [name, { value: withoutFields(value, secrets), at }];
  });
  return Object.fromEntries(entries);
}
