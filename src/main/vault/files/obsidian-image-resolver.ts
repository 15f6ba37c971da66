import { access, readdir } from 'node:fs/promises';
import { basename, dirname, join, normalize, sep } from 'node:path';

import { readPlainText } from '../../../platform/files';
import { foldCase } from '../../../shared/fold-case';
import { shareRuns } from '../../../shared/task-queue';
import { isRecord, textOr } from '../../../shared/values';
import { safeJoinVault, withSlashes } from './vault-path';

/** Common attachment folders, for vaults whose settings name none. */
const COMMON_ATTACHMENT_DIRS = ['attachments', 'assets', 'images', '_assets', '.marigrove/images'];

const WEB_ADDRESS = /^(?:[a-z][a-z\d+.-]*:\/\/|data:|blob:)/i;

/**
 * Resolves an image link that may contain only the file name: tries the likely folders first, then searches the whole
 * vault. Of several files with that name the one nearest to the note counts.
 */
export async function resolveObsidianImagePath(
  vaultPath: string,
  notePath: string,
  rawLink: string,
): Promise<string | undefined> {
  const link = normalizeObsidianImageLink(rawLink);
  if (!vaultPath || WEB_ADDRESS.test(rawLink)) return undefined;
  const asWritten = rawLink.replace(/\|[\s\S]*$/, '').trim();
  const fullName = safeDecodeURIComponent(asWritten);
  const isFileName = /#.*\.[a-z][a-z\d]{1,4}$/i.test(fullName); // "photo #1.png" is no link to a place in "photo"
  const names = [
    isFileName && fullName.replaceAll('\\', '/'),
    link,
    fullName !== asWritten && asWritten, // downloaded files may be called "my%20photo.png"
  ];
  let files: ReturnType<typeof listFilesByName> | undefined;
  for (const name of names) {
    if (!name) continue;
    const attachmentFolder = await readObsidianAttachmentFolderPath(vaultPath);
    for (const path of buildObsidianImageCandidates(vaultPath, notePath, name, attachmentFolder)) {
      if (await pathExists(path)) return path;
    }
    files ??= listFilesByName(vaultPath);
    const found = findFileByObsidianLink(await files, join(vaultPath, notePath), name);
    if (found) return found;
  }
  return undefined;
}

/**
 * Finds the file that a link with folders names by the end of its path, or else one with its file name. Of several the one
 * nearest to the note counts.
 */
function findFileByObsidianLink(files: FilesByName, note: string, link: string): string | undefined {
  const sameName = files.get(foldCase(basename(link))) ?? [];
  const ending = foldCase(`/${link.replace(/^\/+/, '')}`);
  const samePath = sameName.filter((path) => foldCase(withSlashes(path)).endsWith(ending));
  const found = samePath.length > 0 ? samePath : sameName;
  const folders = dirname(note).split(sep);
  const countShared = (path: string) => {
    const others = dirname(path).split(sep);
    const end = folders.findIndex((folder, level) => folder !== others[level]);
    return end === -1 ? folders.length : end;
  };
  return found.toSorted((one, other) => countShared(other) - countShared(one))[0];
}

/** Paths by file name, for comparisons without case. */
type FilesByName = Map<string, string[]>;

/** A note with many missing pictures asks for all of them at once, and each search reads the whole vault. */
const listFilesByName = shareRuns(async (vaultPath: string): Promise<FilesByName> => {
  const files: FilesByName = new Map();
  const visit = async (folder: string) => {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    for (const { name } of entries.filter((entry) => entry.isFile())) {
      const sameName = files.get(foldCase(name));
      if (sameName) sameName.push(join(folder, name));
      else files.set(foldCase(name), [join(folder, name)]);
    }
    for (const entry of entries) {
      if (!entry.isDirectory() || entry.name === 'node_modules') continue;
      if (!entry.name.startsWith('.') || entry.name === '.marigrove') await visit(join(folder, entry.name));
    }
  };
  await visit(vaultPath);
  return files;
});

/** Removes the display size or alias, and the heading or block reference, from a link. */
export const normalizeObsidianImageLink = (rawLink: string): string =>
  safeDecodeURIComponent(rawLink)
    .replace(/[|#][\s\S]*$/, '')
    .trim()
    .replaceAll('\\', '/');

export function safeDecodeURIComponent(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** The attachment folder from the vault's Obsidian settings, if there is one. */
export async function readObsidianAttachmentFolderPath(vaultPath: string): Promise<string | undefined> {
  try {
    const settings: unknown = JSON.parse(await readPlainText(join(vaultPath, '.obsidian', 'app.json')));
    return (isRecord(settings) && textOr(settings.attachmentFolderPath, '').trim()) || undefined;
  } catch {
    return undefined;
  }
}

export function buildObsidianImageCandidates(
  vaultPath: string,
  notePath: string,
  link: string,
  attachmentFolder?: string,
): string[] {
  const noteFolder = notePath ? dirname(notePath) : '';
  const name = basename(link);
  const guesses = [join(noteFolder, link), link];

  const folder = attachmentFolder?.replaceAll('\\', '/').replace(/^\.\/+/, '');
  if (folder) {
    // "./" means relative to the note. The root of the vault is tried too, because the note may have been moved.
    if (attachmentFolder?.startsWith('./')) guesses.push(join(noteFolder, folder, name));
    guesses.push(join(folder, name));
  }
  for (const common of COMMON_ATTACHMENT_DIRS) {
    guesses.push(join(noteFolder, common, name), join(common, name));
  }
  return uniquePaths(guesses.flatMap((guess) => safeJoinVault(vaultPath, guess) ?? []));
}

export function uniquePaths(paths: string[]): string[] {
  const byLowerCase = new Map<string, string>();
  for (const path of paths.map(normalize)) {
    const key = path.toLowerCase();
    if (!byLowerCase.has(key)) byLowerCase.set(key, path);
  }
  return [...byLowerCase.values()];
}

export const pathExists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );
