import { existsSync, rmSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

import {
  numberedPath,
  readPlainFileSync,
  writeFileAtomicSync,
  rememberOwnChange,
} from '../../../platform/files';
import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../../../shared/default-settings';
import { splitNote } from '../../../shared/frontmatter';
import type { MemoryEntry } from '../../../shared/types/memory';
import { tryTo } from '../../../shared/values';
import { backUpTextSync } from '../../vault/files/back-up';
import { leaveOutOfGit } from '../../vault/files/git-files';
import { makeFolder } from '../../vault/files/vault-folder';
import { resolveVaultPath, safeJoinVault } from '../../vault/files/vault-path';
import { computeContentHash } from '../store/memory-entry-utils';
import { isEmptied } from '../store/memory-item';
import { hasOtherText, isNoteNewer, isRewritten, isWrittenByProgram } from './compare-notes';
import { isFromGit, isGitBusy } from './git-busy';
import {
  asInNote,
  buildIndexMd,
  buildMemoryMd,
  buildUserMd,
  entryToMarkdown,
  entryToRelPath,
  findAddedProperties,
  isGenerated,
  parseMemoryMarkdown,
  type AggregatePayload,
} from './memory-files';

export interface MemoryFsContext {
  vaultPath: string;
  memoryDirName: string;
}

let context: MemoryFsContext | null = null;

/** Paths of the notes by memory id. The first one is the memory's own note, the others are copies. */
const notePaths = new Map<string, string[]>();

/** The memory folder of the open vault. While it is null, memories are saved without notes. */
export const getMemoryFsContext = (): MemoryFsContext | null => context;

export function setMemoryFsContext(next: MemoryFsContext | null): void {
  context = next;
  notePaths.clear();
}

/** Path of the memory folder. An invalid setting gives the default: the folder must be a subfolder of the vault. */
export function getMemoryDir(vaultPath: string, memoryDirName: string): string {
  const folder = tryTo(() => safeJoinVault(vaultPath, memoryDirName));
  const isBelowVault = folder !== undefined && folder !== resolveVaultPath(vaultPath, '.');
  return isBelowVault ? folder : join(vaultPath, DEFAULT_MEMORY_SYSTEM_CONFIG.memoryDirName);
}

/**
 * Writes the note of a memory and deletes its previous one. Keeps frontmatter that a person has added. Throws also when
 * the previous one cannot be deleted; the next call tries it again.
 */
export function writeEntryFile(vaultPath: string, memoryDirName: string, entry: MemoryEntry): string {
  const [first] = notesOf(entry.id);
  const known = first === undefined ? null : readEntryFile(first);
  const previous = known?.id === entry.id ? first : undefined;
  // An "Undo" in an editor brings the text back to this place.
  if (previous && known && isEmptied(known) && isEmptied(entry)) return previous;
  // A new name for what a person has written would be in the way of what another computer does with the note.
  if (previous && known && isRewritten(known) && isSameMemory(known, entry)) return previous;
  const folder = getMemoryDir(vaultPath, memoryDirName);
  const path = findPlace(folder, entry);
  const before = readText(previous ?? path);
  const written = previous && known ? withCountersOf(known, entry) : entry;
  const text = entryToMarkdown(written, before === undefined ? [] : findAddedProperties(before));
  if (readText(path) !== text) {
    makeFolder(dirname(path), vaultPath);
    backUpNote(path, entry);
    writeFileAtomicSync(path, text);
  }
  // First: while the previous one cannot be deleted, it must not count as the memory's own when it is saved again.
  const isLeftUndecided = (other: string) => isRenamedTwice(other) && findUndecided(other) === entry.id;
  const others = notesOf(entry.id).filter((other) => other !== first || previous || isLeftUndecided(other));
  rememberNotes(entry.id, [path, ...others]);
  for (const other of others) {
    const note = readEntryFile(other);
    if (isSameFile(other, path)) continue;
    if (note && isConflictCopy(other, note)) removeConflictCopy(entry.id, other);
    const isOurs =
      other === previous || (note ? isEarlierNote(folder, other, note, entry) : isLeftUndecided(other));
    if (!isOurs) continue;
    deleteNote(other, entry);
    forgetNote(other);
  }
  return path;
}

const isSameMemory = (note: MemoryEntry, entry: MemoryEntry): boolean =>
  !hasOtherText(note, entry) &&
  note.content_updated_at >= entry.content_updated_at &&
  (['category', 'enabled', 'layer', 'state', 'updated_at'] as const).every((key) => note[key] === entry[key]);

/**
 * Each computer counts its own recalls. Unless the person has changed the memory, its note keeps its counters: when two
 * computers pin it, both write the same, and git has nothing to ask.
 */
function withCountersOf(note: MemoryEntry, entry: MemoryEntry): MemoryEntry {
  if (hasOtherText(note, entry) || note.updated_at !== entry.updated_at) return entry;
  const { score, recall_count, last_recalled_at } = note;
  return { ...entry, score, recall_count, last_recalled_at };
}

/**
 * Whether the program has written this note for an earlier version of the memory; a person may have copied others. Git may have
 * put the text of one version into the notes of two.
 */
export const isEarlierNote = (folder: string, path: string, note: MemoryEntry, row: MemoryEntry): boolean =>
  note.id === row.id &&
  !isNoteNewer(note, row) &&
  isWrittenByProgram(note) &&
  dirname(path) === dirname(join(folder, entryToRelPath(note))) &&
  /-[\da-f]{16}\.md$/.test(path) &&
  (isCopy(path, note) || path === join(folder, entryToRelPath(note))) && // a person's name may end like ours
  path !== join(folder, entryToRelPath(row));

/**
 * What only a sync service writes into a name, when two computers have changed a file: "….sync-conflict-….md",
 * "… (conflicted copy).md" or the computer's name, as in "…-DESKTOP-7Q2ABCD.md". A person who copies a note gets
 * "… copy.md", "… 1.md" or "… (1).md".
 */
const CONFLICT = /confli|konflikt|冲突|衝突|競合/i;
const COMPUTER = /^-(?=.*[A-Z])[A-Z\d-]+$/;

/** Whether a sync service has put another version of a memory's note beside it. Its name begins with that of the note. */
export function isConflictCopy(path: string, { content_hash }: MemoryEntry): boolean {
  const [, end] = basename(path, '.md').split(`-${content_hash}`);
  return end !== undefined && (CONFLICT.test(end) || COMPUTER.test(end));
}

/** Whether a note has another name than the program has given it. */
export const isCopy = (path: string, { content_hash }: MemoryEntry): boolean =>
  !basename(path, '.md').endsWith(`-${content_hash}`);

/** Whether the memory's own note says all that is in a copy, which can go then. */
function isSaidIn(own: string, copy: string): boolean {
  const [ownText, text] = [own, copy].map(readText);
  const [row, note] = [own, copy].map(readEntryFile);
  if (!ownText || !text || !row || !note || row.id !== note.id || isNoteNewer(note, row)) return false;
  const known = findAddedProperties(ownText);
  return findAddedProperties(text).every((property) => known.includes(property));
}

export function removeConflictCopy(id: string, path: string): void {
  const [own] = notesOf(id);
  if (!own || own === path || !isSaidIn(own, path)) return;
  deleteNote(path, readEntryFile(own));
  forgetNote(path);
}

/** Compares the files, because some systems ignore upper and lower case or the encoding of accents in names. */
function isSameFile(one: string, other: string): boolean {
  const [a, b] = [one, other].map((path) => statSync(path, { throwIfNoEntry: false }));
  return a !== undefined && a.ino === b?.ino && a.dev === b.dev;
}

/** Path for the note. It gets a number when that name belongs to another memory, or to a note of the person. */
function findPlace(folder: string, entry: MemoryEntry): string {
  const wanted = resolveVaultPath(folder, `./${entryToRelPath(entry)}`);
  for (let number = 1; ; number++) {
    const path = numberedPath(wanted, number);
    if (!existsSync(path) || readText(path) === '' || readEntryFile(path)?.id === entry.id) return path;
  }
}

/** Deletes the notes of a memory, also copies, but none that a person has rewritten or taken over. */
export function deleteEntryFile(vaultPath: string, memoryDirName: string, entry: MemoryEntry): boolean {
  const own = tryTo(() => findPlace(getMemoryDir(vaultPath, memoryDirName), entry));
  const isOurs = (path: string) => {
    const note = readEntryFile(path);
    return note ? note.id === entry.id && !isRewritten(note, entry) : findUndecided(path) === entry.id;
  };
  const areGone = tryTo(() => {
    for (const path of new Set([...notesOf(entry.id), ...(own ? [own] : [])])) {
      if (isOurs(path)) deleteNote(path);
    }
    return true;
  });
  if (areGone) notePaths.delete(entry.id);
  return areGone ?? false;
}

/** Deletes a note for good. What it says is kept among the backups, unless that is still in the memory. */
export function deleteNote(path: string, memory: MemoryEntry | null = null): void {
  backUpNote(path, memory);
  rmSync(path, { force: true });
  rememberOwnChange(path);
}

function backUpNote(path: string, memory: MemoryEntry | null): void {
  const text = readText(path) ?? '';
  const note = parseMemoryMarkdown(text);
  if (!context || isEmptied(note) || (memory && !hasOtherText(note, memory))) return;
  backUpTextSync(path, text, context.vaultPath);
}

/** Whether the memory's own note has its text. */
export function isInNote({ id, content }: MemoryEntry): boolean {
  const [own = ''] = notesOf(id);
  const note = readEntryFile(own);
  return note?.id === id && note.content === asInNote(content);
}

/** Keeps the text of a memory among the backups before it goes for good: as the note has it, if it still does. */
export function backUpMemory(entry: MemoryEntry): void {
  if (!context || isEmptied(entry)) return;
  const [own = entryToRelPath(entry)] = notesOf(entry.id);
  const text = (isInNote(entry) ? readText(own) : undefined) ?? entryToMarkdown(entry);
  backUpTextSync(own, text, context.vaultPath);
}

/** Git writes eight of them where both sides have also renamed the note. */
const hasMarkers = (text: string): boolean => /^<{7,} /m.test(text) && /^>{7,} /m.test(text);

/** Whether a merge has left a note undecided, which somebody may have committed. A memory may also be about such markers. */
const isUndecided = (text: string, note: MemoryEntry): boolean =>
  hasMarkers(text) && (!isWrittenByProgram(note) || hasMarkers(splitNote(text).properties));

/** Git leaves both texts in such a note, also when somebody has taken the whole file of one side. */
export const isRenamedTwice = (path: string): boolean => /^<{8} /m.test(readText(path) ?? '');

/** The id of the memory whose note a merge has left undecided. */
export function findUndecided(path: string): string | undefined {
  const text = readText(path) ?? '';
  const note = parseMemoryMarkdown(text);
  return isUndecided(text, note) && note.id ? note.id : undefined;
}

/**
 * Somebody may have replaced all of a note, also its properties: then its place tells the memory, and all but the text is
 * newer in the row. Null for a note that cannot be read, or not as a whole: a merge has left it undecided, one that names an id
 * elsewhere was cut off, and zeros are what a power failure leaves.
 */
export function readEntryFile(path: string): MemoryEntry | null {
  const text = readText(path);
  if (text === undefined) return null;
  const parsed = { ...parseMemoryMarkdown(text), file_path: basename(path) };
  if (isUndecided(text, parsed) || (!parsed.id && /^id:|\0/m.test(text))) return null;
  const entry = parsed.id ? parsed : { ...parsed, id: findOwner(path), updated_at: 0 };
  return isRewritten(entry) ? { ...entry, content_updated_at: timeOfEdit(path, entry) } : entry;
}

/** Whether somebody has replaced all of a memory's note. */
export const isWithoutProperties = ({ content_hash, updated_at }: MemoryEntry): boolean =>
  !content_hash && updated_at === 0;

/** The memory whose own note has this path. When that was moved, another note has its id. */
function findOwner(path: string): string {
  const [id = '', paths = []] = [...notePaths].find(([, [own]]) => own === path) ?? [];
  return paths.some((other) => other !== path && readEntryFile(other)?.id === id) ? '' : id;
}

/** A note that a person has rewritten still names the date of the text before. */
function timeOfEdit(path: string, { updated_at }: MemoryEntry): number {
  const modifiedAt = tryTo(() => Math.floor(statSync(path).mtimeMs)) ?? 0; // may be any time after a sync or a copy
  return Math.max(updated_at + 1, Math.min(modifiedAt, Date.now()));
}

const readText = (path: string): string | undefined => tryTo(() => readPlainFileSync(path).toString('utf8'));

/**
 * Writes the aggregate notes that have changed; with `onlyPresent`, only existing ones. Notes that a person has written
 * under these names stay, here and in a folder elsewhere to which a link leads.
 */
export function writeAggregateFiles(
  vaultPath: string,
  memoryDirName: string,
  { pinned, prefs, indexEntries }: AggregatePayload,
  onlyPresent = false,
): void {
  const folder = getMemoryDir(vaultPath, memoryDirName);
  const texts = {
    'MEMORY.md': buildMemoryMd(pinned),
    'USER.md': buildUserMd(prefs),
    'INDEX.md': buildIndexMd(indexEntries),
  };
  for (const [name, text] of Object.entries(texts)) {
    const path = join(folder, name);
    if (existsSync(path) ? !isReplaceable(path, text) : onlyPresent) continue;
    if (isGitBusy(vaultPath) && isFromGit(vaultPath, path)) continue;
    makeFolder(folder, vaultPath);
    leaveOutOfGit(folder, Object.keys(texts));
    writeFileAtomicSync(path, text);
  }
}

function isReplaceable(path: string, text: string): boolean {
  const before = readText(path);
  return before !== undefined && before !== text && (before === '' || isGenerated(before));
}

/** Paths of a memory's notes, its own one first. */
export const notesOf = (id: string): string[] => notePaths.get(id) ?? [];

export const knownPaths = (): Set<string> => new Set([...notePaths.values()].flat());

export function rememberNotes(id: string, paths: readonly string[]): void {
  notePaths.set(id, [...new Set(paths)]);
}

export function forgetNote(path: string): void {
  for (const [id, paths] of notePaths) {
    if (!paths.includes(path)) continue;
    const others = paths.filter((other) => other !== path);
    if (others.length > 0) notePaths.set(id, others);
    else notePaths.delete(id);
  }
}

/** Whether this is the memory's own note and not a copy. A moved note counts as its own, and one beside an undecided note. */
export function isOwnNote(id: string, path: string): boolean {
  const paths = notesOf(id).filter((other) => other === path || (existsSync(other) && !findUndecided(other)));
  rememberNotes(id, [...paths, path]);
  return notesOf(id)[0] === path;
}

/** Makes a copy the memory's own note, which is written and deleted with it. */
export function makeOwnNote(id: string, path: string): void {
  rememberNotes(id, [path, ...notesOf(id)]);
}

/**
 * Returns a function that writes a memory's own note again after its deletion, with all that a person has added to it, as
 * the note of another id.
 */
export function keepNote(id: string): (newId: string) => void {
  const [path] = notesOf(id);
  const text = path && readText(path);
  return (newId) => {
    if (!path || !text || existsSync(path)) return;
    makeFolder(dirname(path));
    writeFileAtomicSync(path, withId(text, newId));
    rememberNotes(newId, [path]);
  };
}

/**
 * Makes a copy of a note the note of another memory. The rest of it stays as the person has written it; with the hash of
 * its text, it does not count as rewritten once more when that memory has another note and is corrected there.
 */
export function changeNoteId(path: string, id: string): void {
  const text = readText(path) ?? '';
  const hash = computeContentHash(parseMemoryMarkdown(text).content);
  writeFileAtomicSync(path, withId(text, id).replace(/^content_hash:[^\r\n]*/m, `content_hash: ${hash}`));
  forgetNote(path);
  rememberNotes(id, [...notesOf(id), path]);
}

const withId = (note: string, id: string): string => note.replace(/^id:[^\r\n]*/m, `id: ${id}`);
