import { closeSync, openSync, readFileSync, readSync, rmSync } from 'node:fs';
import { isAbsolute, join, relative } from 'node:path';

import { tryTo } from '../../shared/values';
import { backUpTexts } from '../vault/files/back-up';
import { withSlashes } from '../vault/files/vault-path';
import { fullPathOf } from './guarded-files';
import { kindOf } from './rules';
import { type KnownFile, sizeOf, type SnapshotStore } from './snapshot-store';

/** Where former texts lie now. */
export interface Backup {
  path: string;
  bytes: number;
}

interface Place {
  vault: string;
  store: SnapshotStore;
  /** The files as they were. */
  files: ReadonlyMap<string, KnownFile>;
  /** The files as they are, to which the backups are added. */
  current: Map<string, KnownFile>;
}

/**
 * Backs up what these files held, as far as no file holds it any more. Returns also the files whose former content was too large
 * to be kept.
 */
export async function backUpLost(
  { vault, store, files, current }: Place,
  paths: readonly string[],
): Promise<{ backups: Backup[]; lost: string[] }> {
  if (paths.length === 0) return { backups: [], lost: [] };
  const held = new Set(Array.from(current.values(), ({ hash }) => hash));
  const isLarge = (path: string, file: KnownFile) => !store.isText(path, sizeOf(file));
  const mayBeCopy = (path: string, file: KnownFile) =>
    kindOf(path) === 'backup' || file.hash !== files.get(path)?.hash;
  const copies = [...current].filter(([path, file]) => isLarge(path, file) && mayBeCopy(path, file));
  const texts: { path: string; former: KnownFile }[] = [];
  const lost: string[] = [];
  for (const path of paths) {
    const former = files.get(path);
    if (!former || sizeOf(former) === 0 || held.has(former.hash)) continue;
    const now = current.get(path);
    const content = store.read(path, former);
    if (content === undefined) {
      const isContinued = now && sizeOf(now) >= sizeOf(former);
      if (!isContinued) lost.push(path);
      continue;
    }
    // A log that has grown has lost nothing. Pictures are known by their times: one may only have been touched, or copied.
    const alike = copies.filter(([, file]) => sizeOf(file) === sizeOf(former)).map(([other]) => other);
    const places = [...(now ? [path] : []), ...(isLarge(path, former) ? alike : [])];
    if (!places.some((place) => beginsWith(fullPathOf(vault, place), content))) texts.push({ path, former });
  }
  if (texts.length === 0) return { backups: [], lost };

  const named = texts.map(({ path, former }) => ({
    path: pathInBackup(path),
    mode: former.mode,
    read: () => store.read(path, former) ?? new Uint8Array(),
  }));
  const backup = await backUpTexts(named, vault);
  for (const [index, { path, former }] of texts.entries()) {
    const place = texts.length === 1 ? backup : join(backup, named[index]?.path ?? '');
    const name = withSlashes(relative(vault, place));
    const file = store.take(name);
    if (file) current.set(name, file);
    for (const older of tooManyCopies(path, { path: name, bytes: sizeOf(former) })) {
      rmSync(join(vault, older), { force: true });
      current.delete(older);
    }
  }
  const bytes = texts.reduce((sum, { former }) => sum + sizeOf(former), 0);
  return { backups: [{ path: backup, bytes }], lost };
}

/** That of a skill in the home folder is absolute. */
const pathInBackup = (path: string): string =>
  isAbsolute(path) ? `home/${path.slice(path.indexOf('/.marigrove/') + 1)}` : path;

function beginsWith(path: string, content: Buffer | string): boolean {
  const text = typeof content === 'string' ? readFileSync(content) : content;
  const file = tryTo(() => openSync(path, 'r'));
  if (file === undefined) return false;
  try {
    const start = Buffer.alloc(text.length);
    return readSync(file, start, 0, text.length, 0) === text.length && start.equals(text);
  } finally {
    closeSync(file);
  }
}

const DATABASE = /\.(?:db|sqlite)3?(?:-wal|-shm|-journal)?$/i;
/** Of a database, which may change with each command, only so many megabytes are kept for each day. */
const MAX_DATABASE_MB = 100;
/** The backups of each database and day. */
const databaseBackups = new Map<string, Backup[]>();

/** The first one and the newest ones stay. Returns those in between for which there is no room. */
function tooManyCopies(path: string, backup: Backup): string[] {
  if (!DATABASE.test(path)) return [];
  const key = `${new Date().toDateString()} ${path}`;
  const backups = [...(databaseBackups.get(key) ?? []), backup];
  databaseBackups.set(key, backups);
  const dropped: string[] = [];
  while (backups.length > 2 && backups.reduce((sum, { bytes }) => sum + bytes, 0) > MAX_DATABASE_MB * 1e6) {
    dropped.push(...backups.splice(1, 1).map((one) => one.path));
  }
  return dropped;
}
