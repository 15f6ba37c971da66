import { existsSync, rmSync, statSync } from 'node:fs';
import { basename, dirname, join, relative } from 'node:path';

import {
  fileState,
  numberedPath,
  readPlainFileSync,
  rememberOwnChange,
  replaceFileSync,
  writeFileAtomicSync,
} from '../../../platform/files';
import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../../../shared/default-settings';
import { FAILURES, errorOf } from '../../../shared/failures';
import { splitNote } from '../../../shared/frontmatter';
import type { MemoryEntry } from '../../../shared/types/memory';
import { tryTo } from '../../../shared/values';
import { backUpTextSync } from '../../vault/files/back-up';
import { prepareMemoryFolderForGit } from '../../vault/files/git-files';
import { makeFolder } from '../../vault/files/vault-folder';
import { resolveVaultPath, safeJoinVault, withSlashes } from '../../vault/files/vault-path';
import { editFrontmatter } from '../../vault/notes/frontmatter';
import {
  AGGREGATES,
  type AggregatePayload,
  buildIndexMd,
  buildMemoryMd,
  buildUserMd,
  entryToMarkdown,
  entryToRelPath,
  findAddedProperties,
  isGenerated,
  parseMemoryMarkdown,
} from './memory-files';

export interface MemoryFsContext {
  vaultPath: string;
  memoryDirName: string;
}

let context: MemoryFsContext | null = null;

/** The memory folder of the open vault. While it is null, memories are saved without notes. */
export const getMemoryFsContext = (): MemoryFsContext | null => context;

export function setMemoryFsContext(next: MemoryFsContext | null): void {
  context = next;
}

/** Path of the memory folder. An invalid setting gives the default: the folder must be a subfolder of the vault. */
export function getMemoryDir(vaultPath: string, memoryDirName: string): string {
  const folder = tryTo(() => safeJoinVault(vaultPath, memoryDirName));
  const isBelowVault = folder !== undefined && folder !== resolveVaultPath(vaultPath, '.');
  return isBelowVault ? folder : join(vaultPath, DEFAULT_MEMORY_SYSTEM_CONFIG.memoryDirName);
}

/** As the rows name their notes: relative to the vault. */
export const toNotePath = (vaultPath: string, path: string): string => withSlashes(relative(vaultPath, path));

export const readText = (path: string): string | undefined =>
  tryTo(() => readPlainFileSync(path).toString('utf8'));

/** Null when there is no note, or none that can be read whole. Somebody has to mend that; until then it changes nothing. */
export function readEntryFile(path: string, known?: MemoryEntry): MemoryEntry | null {
  const text = readText(path);
  if (text === undefined || !isWhole(text)) return null;
  const note = { ...parseMemoryMarkdown(text, known), file_path: basename(path) };
  if (!note.id) note.category = basename(dirname(path)); // nothing but its place tells
  return note;
}

/** A merge may have left both versions in a note, and a power failure zeros, or properties without an end. */
function isWhole(text: string): boolean {
  const isCutOff = text.startsWith('---') && splitNote(text).properties === '';
  return !isCutOff && !text.includes('\0') && !(/^<{7,} /m.test(text) && /^>{7,} /m.test(text));
}

export const hasNoText = ({ content }: Pick<MemoryEntry, 'content'>): boolean => content.trim() === '';

/** Other notes in the memory folder belong to the person. Somebody may have replaced a whole note, and left its name alone. */
export const isMemoryNote = (path: string, { id }: MemoryEntry): boolean =>
  id !== '' || /-[\da-f]{16}(?:-\d+)?\.md$/.test(path);

/** Compares the files, because some systems ignore upper and lower case or the encoding of accents in names. */
export function isSameFile(one: string, other: string): boolean {
  const [a, b] = [one, other].map((path) => statSync(path, { throwIfNoEntry: false }));
  return a !== undefined && a.ino === b?.ino && a.dev === b.dev;
}

/** Path for the note of a memory, as its row names it. It gets a number when that name is taken. */
export function findNotePath(
  { vaultPath, memoryDirName }: MemoryFsContext,
  entry: MemoryEntry,
  isNamed: (notePath: string) => boolean,
): string {
  const folder = getMemoryDir(vaultPath, memoryDirName);
  const wanted = toNotePath(vaultPath, resolveVaultPath(folder, `./${entryToRelPath(entry)}`));
  for (let number = 1; ; number++) {
    const notePath = numberedPath(wanted, number);
    if (notePath === entry.note_path?.normalize()) return entry.note_path;
    if (!existsSync(join(vaultPath, notePath)) && !isNamed(notePath)) return notePath;
  }
}

/**
 * Writes the note of a memory, with the frontmatter that a person has added. A note that gets another name is written first
 * and renamed then: after a crash in between there is still one note.
 */
export function writeNote(
  vaultPath: string,
  entry: MemoryEntry,
  formerPath: string | null,
  former = '',
): void {
  const path = join(vaultPath, entry.note_path ?? '');
  const own = formerPath === null ? path : join(vaultPath, formerPath);
  const ifStill = fileState(own) ?? '';
  if (ifStill) requireWhole(own);
  const before = readText(own);
  const text = entryToMarkdown(entry, findAddedProperties(before ?? former));
  makeFolder(dirname(path), vaultPath);
  if (text !== before) writeFileAtomicSync(own, text, { ifStill });
  if (own === path) return;
  replaceFileSync(own, path, { ifStill: '', text });
  rememberOwnChange(own);
}

/** Changes these properties alone, so that git can join what two computers have marked. */
export function markNote(path: string, marks: Partial<Record<'state' | 'layer', string>>): void {
  const ifStill = fileState(path);
  requireWhole(path);
  const text = readText(path) ?? '';
  if (splitNote(text).properties) writeFileAtomicSync(path, editFrontmatter(text, marks), { ifStill });
}

function requireWhole(path: string): void {
  if (!readEntryFile(path)) throw errorOf(FAILURES.memoryNotWhole, { name: basename(path) });
}

export function deleteNote(path: string): void {
  const before = fileState(path);
  rmSync(path, { force: true });
  rememberOwnChange(path, { before });
}

/** Keeps the text of a memory before it goes for good: as its note has it, or as it was when the note has none any more. */
export function backUpMemory(entry: MemoryEntry): void {
  if (!context) return;
  const path = entry.note_path ?? entryToRelPath(entry);
  const note = readText(join(context.vaultPath, path)) ?? '';
  const text = hasNoText(parseMemoryMarkdown(note)) ? entryToMarkdown(entry) : note;
  backUpTextSync(path, text, context.vaultPath);
}

/**
 * Writes the aggregate notes that have changed; with `onlyPresent`, only existing ones. Notes that a person has written
 * under these names stay, here and in a folder elsewhere to which a link leads. Returns the paths of what it has written.
 */
export function writeAggregateFiles(
  vaultPath: string,
  memoryDirName: string,
  { pinned, prefs, indexEntries }: AggregatePayload,
  onlyPresent = false,
): string[] {
  const folder = getMemoryDir(vaultPath, memoryDirName);
  if (onlyPresent && !existsSync(folder)) return [];
  makeFolder(folder, vaultPath);
  prepareMemoryFolderForGit(folder, AGGREGATES);
  const texts = [buildMemoryMd(pinned), buildUserMd(prefs), buildIndexMd(indexEntries)];
  const written: string[] = [];
  for (const [index, name] of AGGREGATES.entries()) {
    const path = join(folder, name);
    const text = texts[index] ?? '';
    if (existsSync(path) ? !isReplaceable(path, text) : onlyPresent) continue;
    writeFileAtomicSync(path, text);
    written.push(path);
  }
  return written;
}

function isReplaceable(path: string, text: string): boolean {
  const before = readText(path);
  return before !== undefined && before !== text && (before === '' || isGenerated(before));
}
