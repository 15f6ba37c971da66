import { hash } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { isAbsolute, join, relative } from 'node:path';

import { tryTo } from '../../shared/values';
import { backUpTexts } from '../vault/files/back-up';
import { withSlashes } from '../vault/files/vault-path';
import { fullPathOf } from './guarded-files';
import { beginsWith, inodeOf, type KnownFile, sizeOf } from './known-file';
import { kindOf } from './rules';
import { isText, MAX_KEPT_BYTES, type SnapshotStore } from './snapshot-store';

/** Where former texts lie now. */
export interface Backup {
  path: string;
  bytes: number;
}

interface LostFile {
  path: string;
  former: KnownFile;
}

/**
 * Backs up what these files held, as far as no file holds it any more. Returns also the files whose former content was too large
 * to be kept.
 */
export async function backUpLost(
  vault: string,
  snapshot: SnapshotStore,
  formerFiles: ReadonlyMap<string, KnownFile>,
  paths: readonly string[],
): Promise<{ backups: Backup[]; lost: string[] }> {
  if (paths.length === 0) return { backups: [], lost: [] };
  const { texts, lost } = findLost(vault, snapshot, formerFiles, paths);
  if (texts.length === 0) return { backups: [], lost };
  const named = texts.map(({ path, former }) => ({
    path: pathInBackup(path),
    mode: former.mode,
    read: () => snapshot.read(path, former) ?? new Uint8Array(),
  }));
  const backup = await backUpTexts(named, vault);
  for (const [index, { path, former }] of texts.entries()) {
    const place = texts.length === 1 ? backup : join(backup, named[index]?.path ?? '');
    const name = withSlashes(relative(vault, place));
    snapshot.putSame(name, path, former); // a command that still runs may change or delete it at once
    if (!isText(name, sizeOf(former))) tryTo(() => snapshot.take(name)); // what was kept is the very file now
    for (const older of tooManyCopies(path, { path: name, bytes: sizeOf(former) })) {
      rmSync(join(vault, older), { force: true });
      snapshot.forget(older);
    }
  }
  const bytes = texts.reduce((sum, { former }) => sum + sizeOf(former), 0);
  return { backups: [{ path: backup, bytes }], lost };
}

function findLost(
  vault: string,
  snapshot: SnapshotStore,
  formerFiles: ReadonlyMap<string, KnownFile>,
  paths: readonly string[],
): { texts: LostFile[]; lost: string[] } {
  const held = new Set(Array.from(snapshot.files.values(), ({ hash }) => hash));
  const texts: LostFile[] = [];
  const lost: string[] = [];
  for (const path of paths) {
    const former = formerFiles.get(path);
    if (!former || sizeOf(former) === 0 || held.has(former.hash)) continue;
    const content = snapshot.read(path, former);
    const isThere = snapshot.files.has(path);
    if (content === undefined) {
      if (![...snapshot.files.values()].some((file) => maySucceed(file, former))) lost.push(path);
    } else if (!isThere || !beginsWith(fullPathOf(vault, path), content)) texts.push({ path, former });
  }
  return { texts: withoutCopied(vault, snapshot, formerFiles, texts), lost };
}

/** For content that was not kept: whether it is still the same file. One that is too large for it may be a log that has grown. */
function maySucceed(file: KnownFile, former: KnownFile): boolean {
  const [size, formerSize] = [sizeOf(file), sizeOf(former)];
  return (
    inodeOf(file) === inodeOf(former) &&
    (formerSize > MAX_KEPT_BYTES ? size >= formerSize : size === formerSize)
  );
}

/** Large files are known by their times, so one that was copied and then deleted seems lost. */
function withoutCopied(
  vault: string,
  snapshot: SnapshotStore,
  formerFiles: ReadonlyMap<string, KnownFile>,
  texts: LostFile[],
): LostFile[] {
  const isLarge = (path: string, file: KnownFile) => !isText(path, sizeOf(file));
  const sizes = new Set(
    texts.filter(({ path, former }) => isLarge(path, former)).map(({ former }) => sizeOf(former)),
  );
  if (sizes.size === 0) return texts;
  const digestOf = (path: string) => tryTo(() => hash('sha256', readFileSync(path)));
  const isNew = (path: string, file: KnownFile) => file.hash !== formerFiles.get(path)?.hash;
  const digests = new Set(
    [...snapshot.files]
      .filter(([path, file]) => sizes.has(sizeOf(file)) && (kindOf(path) === 'backup' || isNew(path, file)))
      .flatMap(([path]) => digestOf(fullPathOf(vault, path)) ?? []),
  );
  return texts.filter(({ path, former }) => {
    const content = snapshot.read(path, former);
    return typeof content !== 'string' || !digests.has(digestOf(content) ?? '');
  });
}

/** That of a skill in the home folder is absolute. */
const pathInBackup = (path: string): string =>
  isAbsolute(path) ? `home/${path.slice(path.indexOf('/.marigrove/') + 1)}` : path;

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
