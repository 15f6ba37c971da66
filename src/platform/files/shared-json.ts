import { existsSync, readdirSync, statSync } from 'node:fs';
import { basename, dirname, extname, join } from 'node:path';

import { tryTo } from '../../shared/values';
import { fileState } from './file-identity';
import { withLockFile } from './lock-file';
import { readPlainFileSync } from './read-plain-file';
import { setAside } from './set-aside';
import { FileChangedError, writeFileAtomicSync } from './write-file-atomic';

/**
 * A small JSON file that two computers may have changed at the same time. A sync service then keeps one version, and the
 * other as a copy beside it ("x.sync-conflict-….json", "x (conflicted copy).json", "x 2.json"). Git writes both into the
 * file, between conflict markers. All of them are read together.
 */
export interface SharedJson<Content> {
  path: string;
  /** Undefined when the text holds something else. */
  parse: (text: string) => Content | undefined;
  /** Joins the versions, of which there may be none. What is in the file itself comes first. */
  merge: (versions: Content[]) => Content;
}

/** Earlier versions of the program did not read copies: older ones would bring back what has been deleted since. */
const COPIES_COUNT_SINCE = Date.UTC(2026, 11, 31);

interface Source<Content> {
  path: string;
  versions: Content[];
  /** The file cannot be used as it is: it is damaged, or holds a conflict. */
  isBroken: boolean;
}

/** Throws when the file itself exists but cannot be read. */
export const readSharedJson = <Content>(file: SharedJson<Content>): Content => mergeAll(file, readAll(file));

/** A command may rewrite the file again and again. */
const MAX_ATTEMPTS = 20;

/**
 * Changes what all versions say together, under a lock. Afterwards there is one version: if the others were read again,
 * they would undo a deletion. They are kept under other names, like damaged content; returns these paths.
 */
export function changeSharedJson<Content>(
  file: SharedJson<Content>,
  change: (content: Content) => Content,
): string[] {
  const kept: string[] = [];
  const tryToChange = (isLastAttempt: boolean): boolean => {
    const state = fileState(file.path) ?? '';
    const sources = readAll(file);
    const content = change(mergeAll(file, sources));
    const isOwn = ({ path }: Source<Content>) => path === file.path;
    const broken = sources.filter((source) => isOwn(source) && source.isBroken);
    kept.push(...broken.map(({ path }) => setAside(path)));
    const ifStill = broken.length > 0 ? '' : state;
    try {
      writeFileAtomicSync(file.path, JSON.stringify(content, null, 2), {
        ifStill: isLastAttempt ? undefined : ifStill,
      });
    } catch (error) {
      if (error instanceof FileChangedError) return false;
      throw error;
    }
    const copies = sources.filter((source) => !isOwn(source));
    kept.push(...copies.map(({ path }) => setAside(path, 'merged')));
    return true;
  };
  withLockFile(file.path, () => {
    for (let attempt = 1; !tryToChange(attempt === MAX_ATTEMPTS); attempt++);
  });
  return kept;
}

const mergeAll = <Content>({ merge }: SharedJson<Content>, sources: Source<Content>[]): Content =>
  merge(sources.flatMap(({ versions }) => versions));

function readAll<Content>({ path, parse }: SharedJson<Content>): Source<Content>[] {
  const read = (source: string): Source<Content> => {
    const sides = sidesOfConflict(readPlainFileSync(source).toString('utf8'));
    const versions = sides.map(parse).filter((version) => version !== undefined);
    return { path: source, versions, isBroken: sides.length > 1 || versions.length < sides.length };
  };
  const own = existsSync(path) ? [read(path)] : [];
  const copies = copiesOf(path).flatMap((copy) => tryTo(() => read(copy)) ?? []);
  return [...own, ...copies.filter(({ isBroken }) => !isBroken)]; // a copy may still be on its way
}

/** In the order of their names, so that every computer reads them in the same order. */
export function copiesOf(path: string): string[] {
  const [extension, folder] = [extname(path), dirname(path)];
  const stem = basename(path, extension);
  const isCopy = (name: string) => name !== basename(path) && name.endsWith(extension) && name.includes(stem);
  return (tryTo(() => readdirSync(folder)) ?? [])
    .filter(isCopy)
    .toSorted()
    .map((name) => join(folder, name))
    .filter((copy) => (tryTo(() => statSync(copy).mtimeMs) ?? 0) >= COPIES_COUNT_SINCE);
}

/** The texts of both sides of a merge that git has left undecided; otherwise the text alone. */
function sidesOfConflict(text: string): string[] {
  if (!/^<{7} /m.test(text)) return [text];
  const sides: string[][] = [[], []];
  let written = sides;
  for (const line of text.split(/\r?\n/)) {
    if (line.startsWith('<<<<<<<')) written = sides.slice(0, 1);
    else if (line.startsWith('|||||||')) written = []; // the text before both changes
    else if (line.startsWith('=======')) written = sides.slice(1);
    else if (line.startsWith('>>>>>>>')) written = sides;
    else for (const side of written) side.push(line);
  }
  return sides.map((lines) => lines.join('\n'));
}
