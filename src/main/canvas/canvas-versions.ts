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
  writeFileAtomic,
} from '../../platform/files';
import { fileTime } from '../../shared/file-time';
import type { CanvasRecord, CanvasVersionEntry } from '../../shared/types/canvas';
import { isRecord, parseRecord, textOr, tryTo } from '../../shared/values';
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
  if (!isFileStem(timestamp)) return null;
  return readPlainText(join(await getVersionsDir(canvasId), `${timestamp}.md`)).catch(() => null);
}

/** Every text that a canvas ever had. Versions of an earlier canvas with its identifier are not its own. */
export async function getOwnTexts({ id, meta, content }: CanvasRecord): Promise<string[]> {
  const folder = await getVersionsDir(id);
  const begun = meta.createdAt.replace(/[:.]/g, '-');
  const own = (await getCanvasVersions(id)).filter(
    ({ timestamp }) => timestamp >= begun && isFileStem(timestamp),
  );
  const texts = own.map(({ timestamp }) => readPlainText(join(folder, `${timestamp}.md`)).catch(() => ''));
  return [content, ...(await Promise.all(texts))].map((text) => text.replaceAll('\r\n', '\n').trim());
}

/** The text that a canvas had at this time, which is written as in its properties. */
export async function getTextAt({ id }: CanvasRecord, time: string): Promise<string | null> {
  const versions = await getCanvasVersions(id);
  const last = versions.findLastIndex(({ timestamp }) => timestamp <= time.replace(/[:.]/g, '-'));
  return getVersionContent(id, last);
}

/** The note that a canvas was saved as. */
interface SavedNote {
  /** Relative to the vault, with "/". */
  path: string;
  /** The folder that was asked for; a person may have filed the note elsewhere since. */
  folder: string;
  savedAt: string;
}

const savedNotePath = async (id: string) => join(await getVersionsDir(id), 'note.json');

export async function readSavedNote({ id, meta }: CanvasRecord): Promise<SavedNote | undefined> {
  const text = await readPlainText(await savedNotePath(id)).catch(() => '');
  const { path, folder, savedAt, canvasCreatedAt } = parseRecord(text) ?? {};
  const isOwn = canvasCreatedAt === meta.createdAt; // not of an earlier canvas with this identifier
  if (!isOwn || typeof path !== 'string' || typeof savedAt !== 'string') return undefined;
  return { path, folder: textOr(folder, ''), savedAt };
}

export async function writeSavedNote({ id, meta }: CanvasRecord, note: SavedNote): Promise<void> {
  const record = { ...note, canvasCreatedAt: meta.createdAt };
  await writeFileAtomic(await savedNotePath(id), JSON.stringify(record, null, 2));
}

async function getVersionsDir(canvasId: string): Promise<string> {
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
    const versions = new Map(lists.flat().map((version) => [version.timestamp, version]));
    return [...versions.values()].toSorted((a, b) => (a.timestamp < b.timestamp ? -1 : 1));
  },
});

const isVersionEntry = (entry: unknown): entry is CanvasVersionEntry =>
  isRecord(entry) &&
  typeof entry.timestamp === 'string' &&
  (entry.source === 'ai' || entry.source === 'user');
