import { readFileSync, rmSync } from 'node:fs';

import { textOr } from '../../shared/values';
import { fileState, rememberOwnChange, writeFileAtomicSync } from '../files';
import { parseLine } from './lines';

/**
 * Joins the copies that a sync service has made of a session to its file, and deletes them: each different line of all
 * versions once, those of the newest version last, so that its title and metadata count.
 */
export function joinCopies(path: string, copies: readonly string[]): void {
  const own = readVersion(path);
  const others = copies.toSorted().map(readVersion); // every computer has to write the same
  const ownLines = own.cutLine ? [...own.lines, own.cutLine] : own.lines;
  const oldestFirst = [{ ...own, lines: ownLines }, ...others].toSorted((a, b) => a.writtenAt - b.writtenAt);
  const joined = new Set(oldestFirst.flatMap(({ lines }) => lines));
  const hasNew = joined.size > new Set(ownLines).size;
  if (hasNew) {
    const text = Buffer.from(`${[...joined].join('\n')}\n`, 'latin1');
    writeFileAtomicSync(path, text, { ifStill: own.state });
  }
  for (const copy of others) {
    const isOnItsWay = copy.cutLine !== '' || fileState(copy.path) !== copy.state;
    if (isOnItsWay) continue;
    rmSync(copy.path);
    rememberOwnChange(copy.path, { before: copy.state });
  }
}

function readVersion(path: string) {
  const state = fileState(path);
  const text = readFileSync(path, 'latin1'); // a letter for each byte, so that none changes
  const end = text.lastIndexOf('\n') + 1;
  const lines = text.slice(0, end).split('\n').filter(Boolean);
  const writtenAt = Date.parse(textOr(parseLine(lines.at(-1) ?? '')?.timestamp, '')) || 0;
  return { path, state, lines, cutLine: text.slice(end), writtenAt };
}
