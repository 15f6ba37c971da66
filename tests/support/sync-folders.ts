import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
} from 'node:fs';
import { dirname, extname, join } from 'node:path';

/** Conversations, lists, notes and databases. */
const SYNCED = /\.(?:jsonl?|md|db)$/;

/**
 * Plays a sync service between the same folder on several computers. Returns how to run it once, which answers with the
 * number of conflicts. A file that was changed on one computer replaces the others; of several changed ones the newest
 * stays, and the others become copies beside it.
 */
export function syncFolders(folders: readonly string[]): () => number {
  /** What all computers had after the last run. */
  let known = new Map<string, string>();
  let copies = 0;
  for (const folder of folders) mkdirSync(folder, { recursive: true });

  const read = (folder: string, name: string) =>
    existsSync(join(folder, name)) ? readFileSync(join(folder, name), 'latin1') : undefined;
  const timeIn = (folder: string, name: string) => statSync(join(folder, name)).mtimeMs;
  const put = (source: string, target: string) => {
    mkdirSync(dirname(target), { recursive: true });
    copyFileSync(source, `${target}.tmp`);
    utimesSync(`${target}.tmp`, new Date(), statSync(source).mtime);
    renameSync(`${target}.tmp`, target);
  };

  function syncFile(name: string): void {
    const changed = folders.filter((folder) => read(folder, name) !== known.get(name));
    if (changed.length === 0) return;
    const versions = new Map(changed.map((folder) => [read(folder, name), folder]));
    versions.delete(undefined); // a change counts more than a deletion
    const [newest, ...others] = [...versions.values()].toSorted((a, b) => timeIn(b, name) - timeIn(a, name));
    for (const other of others) {
      const stem = name.slice(0, -extname(name).length);
      const copy = `${stem}.sync-conflict-20260101-120000-${++copies}${extname(name)}`;
      for (const folder of folders) put(join(other, name), join(folder, copy));
    }
    for (const folder of folders) {
      if (newest === undefined) rmSync(join(folder, name), { force: true });
      else if (folder !== newest) put(join(newest, name), join(folder, name));
    }
  }

  const namesIn = (folder: string) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) => SYNCED.test(name));
  return () => {
    const earlier = copies;
    for (const name of new Set([...known.keys(), ...folders.flatMap(namesIn)])) syncFile(name);
    const [first = ''] = folders;
    known = new Map(namesIn(first).map((name) => [name, read(first, name) ?? '']));
    return copies - earlier;
  };
}
