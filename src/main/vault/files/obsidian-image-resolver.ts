import { access, readdir } from 'node:fs/promises';
import { basename, dirname, join, normalize } from 'node:path';

import { readPlainText } from '../../../platform/files';
import { isRecord, textOr } from '../../../shared/values';
import { safeJoinVault } from './vault-path';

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
  for (const name of names) {
    const found = name && (await findFile(vaultPath, notePath, name));
    if (found) return found;
  }
  return undefined;
}

async function findFile(vaultPath: string, notePath: string, link: string): Promise<string | undefined> {
  const attachmentFolder = await readObsidianAttachmentFolderPath(vaultPath);
  for (const path of buildObsidianImageCandidates(vaultPath, notePath, link, attachmentFolder)) {
    if (await pathExists(path)) return path;
  }
  for (const ending of new Set([link, basename(link)])) {
    for (const folder of foldersAround(vaultPath, notePath)) {
      const found = await findFileRecursivelyByObsidianLink(folder, ending);
      if (found) return found;
    }
  }
  return undefined;
}

/** The folder of a note and all above it, up to the vault. */
function foldersAround(vaultPath: string, notePath: string): string[] {
  const names = notePath ? dirname(notePath).split(/[/\\]/) : [];
  const inside = names.map((_name, index) => safeJoinVault(vaultPath, names.slice(0, index + 1).join('/')));
  return uniquePaths([vaultPath, ...inside.filter((folder) => folder !== undefined)]).reverse();
}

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

/**
 * Searches a folder recursively. A link with folders has to match the end of the path, any other link the file name.
 */
export async function findFileRecursivelyByObsidianLink(
  folder: string,
  link: string,
): Promise<string | undefined> {
  // Normalised, because macOS writes "ü" in a name as two characters.
  const keyOf = (path: string) => path.normalize().toLowerCase().replaceAll('\\', '/');
  const ending = `/${keyOf(link).replace(/^\/+/, '')}`;
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  for (const entry of entries) {
    const path = join(folder, entry.name);
    if (entry.isFile() && keyOf(path).endsWith(ending)) return path;
  }
  for (const entry of entries) {
    if (!entry.isDirectory() || entry.name === 'node_modules') continue;
    if (entry.name.startsWith('.') && entry.name !== '.marigrove') continue;
    const found = await findFileRecursivelyByObsidianLink(join(folder, entry.name), link);
    if (found) return found;
  }
  return undefined;
}
