import { randomUUID } from 'node:crypto';
import { basename, extname, join, resolve, sep } from 'node:path';

import { readPlainFile, writeFileAtomic } from '../../platform/files';
import { fileTimeToSecond } from '../../shared/file-time';
import { findMovedFile, followMovedVault, getVaultPath } from '../vault/current-vault';
import { audioFolderOf } from '../vault/files/entered-folder';
import { makeFolder } from '../vault/files/vault-folder';
import { expandHome } from '../vault/files/vault-path';
import { listProviderRuntimes } from './provider-config';

const MIME_TYPES = new Map([
  ['.wav', 'audio/wav'],
  ['.ogg', 'audio/ogg'],
  ['.m4a', 'audio/mp4'],
]);

/** Cache of the latest data URLs by path, because players request the same file again and again. */
const audioCache = new Map<string, string>();
const MAX_CACHED = 10;

/** To be called before the provider is asked, which costs money. */
export function makeAudioFolder(outputPath: string | undefined, vault: string): string {
  const folder = resolveAudioOutputDir(outputPath, vault);
  makeFolder(folder, vault);
  return folder;
}

export async function writeAudioFile(audio: Buffer, folder: string) {
  const fileName = `tts-${fileTimeToSecond()}-${randomUUID()}.mp3`;
  const filePath = join(folder, fileName);
  await writeFileAtomic(filePath, audio);
  cacheDataUrl(filePath, 'audio/mp3', audio);
  return { filePath, fileName };
}

/** A name that `writeAudioFile` has given. */
const RECORDING = /^tts-[\dT-]{19}-[\da-f-]{36}\.mp3$/;

/**
 * Returns an audio file as a data URL; null for every file outside the output folders of the speech providers, except for
 * recordings that were made when another folder was set.
 */
export async function getAudioDataUrl(asked: string): Promise<string | null> {
  const filePath = findMovedFile(asked);
  const cached = audioCache.get(filePath);
  if (cached) return cached;
  if (!RECORDING.test(basename(filePath)) && !(await isAllowedAudioPath(filePath))) return null;
  try {
    const type = MIME_TYPES.get(extname(filePath).toLowerCase()) ?? 'audio/mp3';
    return cacheDataUrl(filePath, type, await readPlainFile(filePath));
  } catch {
    return null;
  }
}

function cacheDataUrl(filePath: string, type: string, audio: Buffer): string {
  const url = `data:${type};base64,${audio.toString('base64')}`;
  audioCache.set(filePath, url);
  const [oldest] = audioCache.keys();
  if (oldest !== undefined && audioCache.size > MAX_CACHED) audioCache.delete(oldest);
  return url;
}

function resolveAudioOutputDir(outputPath = '', vault = getVaultPath()): string {
  if (!vault) throw new Error('Vault path not configured');
  const folder = audioFolderOf(followMovedVault(outputPath), vault);
  return resolve(vault, expandHome(folder) || join('.marigrove', 'tts'));
}

async function isAllowedAudioPath(filePath: string): Promise<boolean> {
  if (!getVaultPath()) return false;
  const providers = await listProviderRuntimes().catch(() => []);
  const folders = [undefined, ...providers.map(({ outputPath }) => outputPath)].map((path) =>
    resolveAudioOutputDir(path),
  );
  return folders.some((folder) => isPathInside(filePath, folder));
}

function isPathInside(path: string, folder: string): boolean {
  const [inner, outer] = [path, folder].map((one) => resolve(one).toLowerCase()) as [string, string];
  return inner === outer || inner.startsWith(outer.endsWith(sep) ? outer : outer + sep);
}
