import { existsSync, readdirSync } from 'node:fs';
import { basename, dirname, extname, join } from 'node:path';

import { tryTo } from '../../shared/values';
import { fileState } from './file-identity';
import { readPlainFileSync } from './read-plain-file';
import { setAside } from './set-aside';
import { FileChangedError, writeFileAtomicSync } from './write-file-atomic';

/**
 * A small JSON file that two computers may have changed at the same time. A sync service then keeps one version, and the
 * other as a copy beside it ("x.sync-conflict-….json", "x (conflicted copy).json", "x 2.json"). All of them are read together.
 */
export interface SharedJson<Content> {
  path: string;
  /** Undefined when the text holds something else. */
  parse: (text: string) => Content | undefined;
  /** Joins the versions, of which there may be none. What is in the file itself comes first. */
  merge: (versions: Content[]) => Content;
}

interface Source<Content> {
  path: string;
  /** Undefined when the file is damaged. */
  content: Content | undefined;
}

/** Throws when the file itself exists but cannot be read. */
export const readSharedJson = <Content>(file: SharedJson<Content>): Content => mergeAll(file, readAll(file));

/** A command may rewrite the file again and again. */
const MAX_ATTEMPTS = 20;

/**
 * Changes what all versions say together. Afterwards there is one version: if the others were read again, they would undo a
 * deletion. They are kept under other names, like damaged content; returns these paths.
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
    const damaged = sources.filter((source) => isOwn(source) && source.content === undefined);
    kept.push(...damaged.map(({ path }) => setAside(path)));
    const ifStill = damaged.length > 0 ? '' : state;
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
  for (let attempt = 1; !tryToChange(attempt === MAX_ATTEMPTS); attempt++);
  return kept;
}

const mergeAll = <Content>({ merge }: SharedJson<Content>, sources: Source<Content>[]): Content =>
  merge(sources.map(({ content }) => content).filter((content) => content !== undefined));

function readAll<Content>({ path, parse }: SharedJson<Content>): Source<Content>[] {
  const read = (source: string): Source<Content> => ({
    path: source,
    content: parse(readPlainFileSync(source).toString('utf8')),
  });
  const own = existsSync(path) ? [read(path)] : [];
  const copies = copiesOf(path).flatMap((copy) => tryTo(() => read(copy)) ?? []);
  return [...own, ...copies.filter(({ content }) => content !== undefined)]; // a copy may still be on its way
}

/** In the order of their names, so that every computer reads them in the same order. */
function copiesOf(path: string): string[] {
  const [extension, folder] = [extname(path), dirname(path)];
  const stem = basename(path, extension);
  const isCopy = (name: string) => name !== basename(path) && name.endsWith(extension) && name.includes(stem);
  return (tryTo(() => readdirSync(folder)) ?? [])
    .filter(isCopy)
    .toSorted()
    .map((name) => join(folder, name));
}
