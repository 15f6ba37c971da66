/*
 * Writes vaults of random notes with front matter, tags, links and some Chinese text, so that
 * searches and indexes have something realistic to work on.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const SYLLABLES = 'ba de fi go ku la me ni po ra si to vu'.split(' ');
const CHINESE = '我们今天讨论笔记系统的设计与实现。';

/** A new vault of notes of about 2 KB in up to a few hundred folders, all below `top` if given; its caller removes it. */
export function makeLargeVault(notes: number, top = ''): string {
  const vault = mkdtempSync(join(tmpdir(), 'large-vault-'));
  // One topic per hundred notes, at most 97. As 97 and 4 share no divisor, a large vault gets all
  // 4 × 97 = 388 combinations of area and topic.
  const topics = Math.min(Math.ceil(notes / 100), 97);
  for (let number = 0; number < notes; number++) {
    const folder = join(vault, top, `${number % 4}. Area`, `topic ${number % topics}`);
    mkdirSync(folder, { recursive: true });
    const head = `---\ntitle: Note ${number}\ntags: [${pick(SYLLABLES)}, ${pick(SYLLABLES)}]\n---`;
    const body = Array.from({ length: 12 }, () => makeLine(160)).join('\n');
    // The remainder keeps each link within the vault: of 10,000 notes, the last links to note 0.
    const links = [number + 1, number * 7, number * 31].map((other) => `[[note ${other % notes}]]`).join(' ');
    writeFileSync(join(folder, `note ${number}.md`), `${head}\n# ${makeLine(20)}\n${body}\n${links}\n`);
  }
  return vault;
}

function makeLine(length: number): string {
  let line = '';
  while (line.length < length) {
    // A fractional length is cut off, so a word has two or three syllables.
    const syllables = Array.from({ length: 2 + Math.random() * 2 }, () => pick(SYLLABLES));
    line += Math.random() < 0.05 ? CHINESE : `${syllables.join('')} `;
  }
  return line;
}

const pick = (list: string[]) => list[Math.floor(Math.random() * list.length)] ?? '';
