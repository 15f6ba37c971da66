import { randomUUID } from 'node:crypto';
import { constants, copyFileSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { isAbsolute, join, relative } from 'node:path';

import { fileIdentity, numberedPath } from '../../platform/files';
import { tryTo } from '../../shared/values';
import { backUpTexts, type LostText } from '../vault/files/back-up';
import { withSlashes } from '../vault/files/vault-path';
import { withRoom } from './disk-room';
import { fullPathOf } from './guarded-files';
import { EMPTY, hasGrown, isCopy, isLarge } from './read-files';
import { kindOf } from './rules';
import type { KnownFile, SnapshotStore } from './snapshot-store';
import { withoutCopied } from './without-copied';

/** Where former texts lie now. */
export interface Backup {
  path: string;
  bytes: number;
}

interface Place {
  vault: string;
  snapshot: SnapshotStore;
  /** The files as they were. */
  files: ReadonlyMap<string, KnownFile>;
  /** The files as they are, to which the backups are added: a command that still runs may delete them at once. */
  current: Map<string, KnownFile>;
  /** The changed files that are still there. */
  changed: ReadonlyMap<string, unknown>;
  isNextRunning: boolean;
}

interface LostFile extends LostText, Pick<KnownFile, 'hash'> {}

/**
 * Backs up what these files held, as far as no file holds it any more. A file that has only grown, like a log, has lost nothing.
 * Returns also the files whose former content was too large to be kept.
 */
export async function backUpLost(
  place: Place,
  paths: readonly string[],
): Promise<{ backups: Backup[]; lost: string[] }> {
  const { vault, snapshot, files, current, changed } = place;
  if (paths.length === 0) return { backups: [], lost: [] };
  const held = new Set([...current.values()].map(({ hash }) => hash));
  const texts: LostFile[] = [];
  const lost: string[] = [];
  for (const path of paths) {
    const known = files.get(path);
    if (!known || known.hash === EMPTY || held.has(known.hash)) continue;
    const content = snapshot.read(known);
    const fullPath = fullPathOf(vault, path);
    if (changed.has(path) && tryTo(() => hasGrown(fullPath, known.hash, content))) continue;
    const read = () => snapshot.read(known) ?? new Uint8Array();
    if (content !== undefined) texts.push({ path, mode: known.mode, hash: known.hash, read });
    // A picture of the same size was only touched.
    else if (isLarge(known.hash) || current.get(path)?.times[2] !== known.times[2]) lost.push(path);
  }
  if (texts.length === 0) return { backups: [], lost };
  // With earlier backups: who often looks at older notes with git needs no new ones each time.
  const others = [...current.keys()].filter((path) => changed.has(path) || kindOf(path) === 'backup');
  const needed = withoutCopied(
    texts,
    others.map((path) => fullPathOf(vault, path)),
  );
  return { backups: needed.length > 0 ? [await backUp(place, needed)] : [], lost };
}

async function backUp({ vault, snapshot, current, isNextRunning }: Place, lost: LostFile[]): Promise<Backup> {
  const named = lost.map((file) => ({ ...file, path: pathInBackup(file.path) }));
  const paths = () => lost.map(({ path }) => fullPathOf(vault, path));
  const backup = await withRoom(() => backUpTexts(named, vault), paths, vault);
  for (const { path, mode, hash, read } of named) {
    const place = named.length === 1 ? backup : join(backup, path);
    const content = read();
    if (typeof content === 'string' && isNextRunning) separateFrom(content, place);
    const known = { mode, hash, times: [Date.now(), 0, 0, 0], isUnsettled: true };
    const name = withSlashes(relative(vault, place));
    const earlier = current.get(name);
    if (earlier && earlier.hash !== hash) {
      // One of the same second, which a command has just deleted: it comes back under the next name.
      let number = 2;
      while (current.has(numberedPath(name, number))) number++;
      remember(numberedPath(name, number), earlier);
    }
    remember(name, known, typeof content === 'string' ? undefined : content);
    for (const older of tooManyCopies(path, name, sizeOf(place))) {
      rmSync(join(vault, older), { force: true });
      current.delete(older);
      snapshot.dropFile(older);
    }
  }
  return { path: backup, bytes: sizeOf(backup) };

  function remember(path: string, known: KnownFile, text?: Uint8Array): void {
    snapshot.put({ ...known, path, text });
    current.set(path, { ...known, isUnsettled: true });
  }
}

/** That of a skill in the home folder is absolute. */
const pathInBackup = (path: string): string =>
  isAbsolute(path) ? `home/${path.slice(path.indexOf('/.marigrove/') + 1)}` : path;

const DATABASE = /\.(?:db|sqlite)3?(?:-wal|-shm|-journal)?$/i;
/** Of a database, which may change with each command, only so many megabytes are kept for each day. */
const MAX_DATABASE_MB = 100;
/** The backups of each database and day, with their sizes. */
const databaseBackups = new Map<string, { path: string; bytes: number }[]>();

/** The first one and the newest ones stay. Returns those in between for which there is no room. */
function tooManyCopies(path: string, backup: string, bytes: number): string[] {
  if (!DATABASE.test(path)) return [];
  const key = `${new Date().toDateString()} ${path}`;
  const backups = [...(databaseBackups.get(key) ?? []), { path: backup, bytes }];
  databaseBackups.set(key, backups);
  const dropped: string[] = [];
  while (backups.length > 2 && backups.reduce((sum, one) => sum + one.bytes, 0) > MAX_DATABASE_MB * 1e6) {
    dropped.push(...backups.splice(1, 1).map((one) => one.path));
  }
  return dropped;
}

/** A copy that was linked into the backups is the same file, into which a command may write at once. */
function separateFrom(copy: string, backup: string): void {
  if (!isCopy(copy) || fileIdentity(copy) !== fileIdentity(backup)) return;
  const temporary = `${backup}.${randomUUID()}.tmp`;
  copyFileSync(backup, temporary, constants.COPYFILE_FICLONE);
  renameSync(temporary, backup);
}

function sizeOf(path: string): number {
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats?.isDirectory()) return stats?.size ?? 0;
  return readdirSync(path).reduce((sum, name) => sum + sizeOf(join(path, name)), 0);
}
