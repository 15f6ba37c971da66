import { existsSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

import { numberedPath, readPlainFileSync, writeFileAtomicSync } from '../../platform/files';
import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../../shared/default-settings';
import type { MemoryEntry } from '../../shared/types/memory';
import { tryTo } from '../../shared/values';
import { makeFolder } from '../vault/vault-folder';
import { resolveVaultPath, safeJoinVault } from '../vault/vault-path';
import {
  buildIndexMd,
  buildMemoryMd,
  buildUserMd,
  entryToMarkdown,
  entryToRelPath,
  findAddedProperties,
  parseMemoryMarkdown,
  type AggregatePayload,
} from './memory-files';

export interface MemoryFsContext {
  vaultPath: string;
  memoryDirName: string;
}

let context: MemoryFsContext | null = null;

/** Where the notes of each memory lie by its id, its own note first. After it come copies that somebody made. */
const notePaths = new Map<string, string[]>();

/** Where the notes of the open vault lie. While it is null, memories are saved without notes. */
export const getMemoryFsContext = (): MemoryFsContext | null => context;

export function setMemoryFsContext(next: MemoryFsContext | null): void {
  context = next;
  notePaths.clear();
}

/** The folder of the notes. The setting is not validated, and must not lead out of the vault or be the vault itself. */
export function getMemoryDir(vaultPath: string, memoryDirName: string): string {
  const folder = tryTo(() => safeJoinVault(vaultPath, memoryDirName));
  const isBelowVault = folder !== undefined && folder !== resolveVaultPath(vaultPath, '.');
  return isBelowVault ? folder : join(vaultPath, DEFAULT_MEMORY_SYSTEM_CONFIG.memoryDirName);
}

/** Writes the note of a memory, in place of the one that it had. Properties that a person has added go along. */
export function writeEntryFile(vaultPath: string, memoryDirName: string, entry: MemoryEntry): string {
  const previous = notePaths.get(entry.id)?.[0];
  const path = findPlace(getMemoryDir(vaultPath, memoryDirName), entry);
  const before = readText(previous ?? path);
  const text = entryToMarkdown(entry, before === undefined ? [] : findAddedProperties(before));
  if (readText(path) !== text) {
    makeFolder(dirname(path), vaultPath);
    writeFileAtomicSync(path, text);
  }
  if (previous && previous !== path) rmSync(previous, { force: true });
  rememberNotes(entry.id, [path, ...pathsOf(entry.id).filter((other) => other !== previous)]);
  return path;
}

/** Two memories may say the same, and each needs a note. */
function findPlace(folder: string, entry: MemoryEntry): string {
  const wanted = resolveVaultPath(folder, `./${entryToRelPath(entry)}`);
  const isOfAnother = (path: string) => ![undefined, '', entry.id].includes(readEntryFile(path)?.id);
  for (let number = 1; ; number++) {
    const path = numberedPath(wanted, number);
    if (!isOfAnother(path)) return path;
  }
}

/** Removes every note of a memory: one that is left would bring the memory back when it is touched. */
export function deleteEntryFile(vaultPath: string, memoryDirName: string, entry: MemoryEntry): boolean {
  const own = tryTo(() => findPlace(getMemoryDir(vaultPath, memoryDirName), entry));
  const paths = own && readEntryFile(own)?.id === entry.id ? [...pathsOf(entry.id), own] : pathsOf(entry.id);
  const areGone = tryTo(() => {
    for (const path of paths) rmSync(path, { force: true });
    return true;
  });
  if (areGone) notePaths.delete(entry.id);
  return areGone ?? false;
}

export function readEntryFile(path: string): MemoryEntry | null {
  const text = readText(path);
  return text === undefined ? null : { ...parseMemoryMarkdown(text), file_path: basename(path) };
}

const readText = (path: string): string | undefined => tryTo(() => readPlainFileSync(path).toString('utf8'));

/** Writes the notes about all memories, unless they say that already; on wish only those that are there. */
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
    if ((onlyPresent && !existsSync(path)) || readText(path) === text) continue;
    makeFolder(folder, vaultPath);
    writeFileAtomicSync(path, text);
  }
}

const pathsOf = (id: string): string[] => notePaths.get(id) ?? [];

export const isNoteKnown = (id: string): boolean => notePaths.has(id);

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

/** Whether this is the note of the memory, and not a copy beside it. A note that was moved is its own again. */
export function isOwnNote(id: string, path: string): boolean {
  const paths = pathsOf(id).filter((other) => other === path || existsSync(other));
  rememberNotes(id, [...paths, path]);
  return pathsOf(id)[0] === path;
}
