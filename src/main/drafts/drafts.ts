import { type DraftChange, type Drafts, KEEP_DRAFTS, READ_DRAFTS } from '../../shared/internal-channels';
import { isRecord } from '../../shared/values';
import { handle } from '../ipc/handle';
import { ownFile } from '../own-file';
import { getStoredVaultPath } from '../settings/config-store';

/**
 * What a person has typed and not saved yet. It is kept here, because the page may go at any moment: by another view, a
 * reload, a closed window, a killed browser or a log-out.
 */
interface Draft {
  value: unknown;
  secrets?: DraftChange['secrets'];
}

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
    drafts.set(vaultPath, new Map(entries.map(([name, value]) => [name, { value }])));
  }
  handle(READ_DRAFTS, () => {
    const vaultPath = getStoredVaultPath();
    return { vaultPath, general: draftsOf(GENERAL), ofVault: vaultPath ? draftsOf(vaultPath) : {} };
  });
  handle(KEEP_DRAFTS, (changes) => {
    changes.forEach(keep);
    timer ??= setTimeout(write, WRITE_AFTER_MS);
  });
}

/** Before the program ends. */
export async function saveDrafts(): Promise<void> {
  if (timer) write();
  await file.whenWritten();
}

function keep({ vaultPath, name, value, secrets }: DraftChange): void {
  const ofVault = drafts.get(vaultPath) ?? new Map<string, Draft>();
  drafts.set(vaultPath, ofVault);
  if (value === undefined) ofVault.delete(name);
  else ofVault.set(name, { value, secrets });
}

const draftsOf = (vaultPath: string): Drafts =>
  Object.fromEntries(Array.from(drafts.get(vaultPath) ?? [], ([name, { value }]) => [name, value]));

function write(): void {
  clearTimeout(timer);
  timer = undefined;
  const record = Array.from(drafts, ([vaultPath, ofVault]) => [vaultPath, writable(ofVault)] as const);
  file.write(Object.fromEntries(record.filter(([, ofVault]) => Object.keys(ofVault).length > 0)));
}

/** Without what is secret. */
function writable(ofVault: Map<string, Draft>): Drafts {
  const entries = Array.from(ofVault, ([name, { value, secrets = [] }]) => {
    if (secrets === true) return [name, undefined];
    const isPublic = ([field]: [string, unknown]) => !secrets.includes(field);
    return [name, isRecord(value) ? Object.fromEntries(Object.entries(value).filter(isPublic)) : value];
  });
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined));
}
