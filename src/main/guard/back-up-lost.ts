import { hash } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { isAbsolute, join, relative } from 'node:path';

import { tryTo } from '../../shared/values';
import { backUpTexts } from '../vault/files/back-up';
import { withSlashes } from '../vault/files/vault-path';
import { beginsWith } from './large-files';
import { kindOf } from './rules';
import { isLarge, type KnownFile, sizeOf, type SnapshotStore } from './snapshot-store';

/** Where former texts lie now. */
export interface Backup {
  path: string;
  bytes: number;
}

interface LostFile {
  path: string;
  former: KnownFile;
}

/** Backs up what these files held, unless one of the `holders` still has it. Returns also the files whose former content is lost. */
export async function backUpLost(
  snapshot: SnapshotStore,
  paths: readonly string[],
): Promise<{ backups: Backup[]; lost: string[] }> {
  if (paths.length === 0) return { backups: [], lost: [] };
  const { vault } = snapshot;
  const { texts, lost } = findLost(snapshot, paths);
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
    if (isLarge(former)) tryTo(() => snapshot.take(name)); // what was kept is the very file now
    for (const older of tooManyCopies(path, { path: name, bytes: sizeOf(former) })) {
      rmSync(join(vault, older), { force: true });
      snapshot.forget(older);
    }
  }
  const bytes = texts.reduce((sum, { former }) => sum + sizeOf(former), 0);
  return { backups: [{ path: backup, bytes }], lost };
}

/**
 * The files that may still hold a former text. Backups don't count: who takes back a change looks into the newest one, which must
 * have the text from right before that change, also when an older one has it already.
 */
const holders = (snapshot: SnapshotStore): [string, KnownFile][] =>
  [...snapshot.files].filter(([path]) => kindOf(path) !== 'backup');

function findLost(snapshot: SnapshotStore, paths: readonly string[]): { texts: LostFile[]; lost: string[] } {
  const held = new Set(holders(snapshot).map(([, file]) => file.hash));
  const texts: LostFile[] = [];
  const lost: string[] = [];
  for (const path of paths) {
    const former = snapshot.former.get(path);
    if (!former || sizeOf(former) === 0 || held.has(former.hash)) continue;
    const content = snapshot.read(path, former);
    if (content === undefined) lost.push(path);
    else if (!beginsWith(snapshot.fullPathOf(path), content)) texts.push({ path, former }); // a log only grows
  }
  return { texts: withoutCopied(snapshot, texts), lost };
}

/** Pictures and other large files are known by their times, so one that was copied and then deleted seems lost. */
function withoutCopied(snapshot: SnapshotStore, texts: LostFile[]): LostFile[] {
  const sizes = new Set(texts.flatMap(({ former }) => (isLarge(former) ? sizeOf(former) : [])));
  if (sizes.size === 0) return texts;
  const digestOf = (path: string) => tryTo(() => hash('sha256', readFileSync(path))) ?? path;
  const mayBeCopy = ([path, file]: [string, KnownFile]) =>
    sizes.has(sizeOf(file)) && file.hash !== snapshot.former.get(path)?.hash;
  const copies = holders(snapshot).filter(mayBeCopy);
  const digests = new Set(copies.map(([path]) => digestOf(snapshot.fullPathOf(path))));
  return texts.filter(({ path, former }) => {
    const content = snapshot.read(path, former);
    return typeof content !== 'string' || !digests.has(digestOf(content));
  });
}

/** That of a skill in the home folder is absolute. */
const pathInBackup = (path: string): string =>
  isAbsolute(path) ? `home/${path.slice(path.indexOf('/.marigrove/') + 1)}` : path;

const DATABASE = /\.(?:db|sqlite)3?(?:-wal|-shm|-journal)?$/i;
/** Of a database, which may change with each command, only so many bytes are kept for each day, counted anew after ten quiet minutes. */
const MAX_DATABASE_BYTES = 100_000_000;
/** The backups of each database and day. */
const databaseBackups = new Map<string, Backup[]>();

/** The first one and the newest ones stay. Returns those in between for which there is no room. */
function tooManyCopies(path: string, backup: Backup): string[] {
  if (!DATABASE.test(path)) return [];
  const key = `${new Date().toDateString()} ${path}`;
  const backups = [...(databaseBackups.get(key) ?? []), backup];
  databaseBackups.set(key, backups);
  const dropped: string[] = [];
  while (backups.length > 2 && backups.reduce((sum, { bytes }) => sum + bytes, 0) > MAX_DATABASE_BYTES) {
    dropped.push(...backups.splice(1, 1).map((one) => one.path));
  }
  return dropped;
}
