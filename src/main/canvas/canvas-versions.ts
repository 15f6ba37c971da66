/*
 * Keeps the past texts of a canvas as Markdown files in a folder of its own, next to a manifest
 * that lists them with their source. A save writes the snapshot before it adds the entry, so the
 * list names a file that is already there. Reading goes the other way: the index picks an entry,
 * and its timestamp is the name of the file. A manifest that cannot be read counts as an empty
 * list.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';

import {
  changeSharedJson,
  createNumbered,
  isFileStem,
  readPlainText,
  readSharedJson,
  rememberOwnChange,
  type SharedJson,
} from '../../platform/files';
import { fileTime } from '../../shared/file-time';
import type { CanvasVersionEntry } from '../../shared/types/canvas';
import { isRecord, tryTo } from '../../shared/values';
import { log } from '../logging/logger';
import { getCanvasDir } from './canvas-file';

const logger = log.scope('canvas');

/** Saves a snapshot as a new version. Callers must queue their calls: the manifest is read and rewritten (a race). */
export async function saveVersionSnapshot(
  canvasId: string,
  content: string,
  source: CanvasVersionEntry['source'],
): Promise<void> {
  const folder = await getVersionsDir(canvasId);
  const snapshot = await createNumbered(join(folder, `${fileTime()}.md`), (path) =>
    writeFile(path, content, { flag: 'wx', flush: true }),
  );
  rememberOwnChange(snapshot, { text: content });
  // The name may carry a number, as in "2026-06-03T12-00-00-000Z-2", so the timestamp is taken
  // from the file and not from the clock.
  const entry: CanvasVersionEntry = { timestamp: basename(snapshot, '.md'), source };
  const kept = changeSharedJson(manifestIn(folder), (versions) => [...versions, entry]);
  if (kept.length > 0) logger.warn('Other or damaged lists of the versions of a canvas are kept as', kept);
}

/** The oldest version first. */
export async function getCanvasVersions(canvasId: string): Promise<CanvasVersionEntry[]> {
  if (!isFileStem(canvasId)) return [];
  const manifest = manifestIn(await getVersionsDir(canvasId));
  return tryTo(() => readSharedJson(manifest)) ?? [];
}

export async function getVersionContent(canvasId: string, versionIndex: number): Promise<string | null> {
  const { timestamp = '' } = (await getCanvasVersions(canvasId))[versionIndex] ?? {};
  // An index without an entry, such as 3 or -1 among three versions, ends here too. The name comes
  // from a stored file and must not become a path.
  if (!isFileStem(timestamp)) return null;
  return readPlainText(join(await getVersionsDir(canvasId), `${timestamp}.md`)).catch(() => null);
}

/** The folder of all versions of a canvas, created on first use. */
export async function getVersionsDir(canvasId: string): Promise<string> {
  const folder = join(await getCanvasDir(), '.versions', canvasId);
  await mkdir(folder, { recursive: true });
  return folder;
}

const manifestIn = (folder: string): SharedJson<CanvasVersionEntry[]> => ({
  path: join(folder, 'manifest.json'),
  parse(text) {
    const stored = tryTo((): unknown => JSON.parse(text));
    return Array.isArray(stored) ? stored.filter(isVersionEntry) : undefined;
  },
  merge(lists) {
    // Of entries with the same timestamp the last one wins, so a version that stands in two lists
    // is kept once.
    const versions = new Map(lists.flat().map((version) => [version.timestamp, version]));
    return [...versions.values()].toSorted((a, b) => (a.timestamp < b.timestamp ? -1 : 1));
  },
});

const isVersionEntry = (entry: unknown): entry is CanvasVersionEntry =>
  isRecord(entry) &&
  typeof entry.timestamp === 'string' &&
  (entry.source === 'ai' || entry.source === 'user');
