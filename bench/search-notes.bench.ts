/*
 * Times the program's own search against ripgrep on two generated vaults, then measures how long
 * the event loop stands still during a search and during one that has to be stopped. Each vault
 * serves its own measurements and is removed even if one of them fails.
 */
import { spawnSync } from 'node:child_process';
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { makeLargeVault } from './support/large-vault';
import { longestStall } from './support/longest-stall';
import { atMost, compare, type Measurement } from './support/measurement';
import { grep } from './support/search-notes';

const PATTERN = 'lame\\s+\\w+vugo';
/**
 * A backtracking engine can split 40 letters into groups in 2^39 ways, and the final `!` makes
 * each of them fail, so the match can't end in useful time.
 */
const TRAP = `${'a'.repeat(40)}!`;
const ENDLESS = '^(a+)+$';

export default async (): Promise<Measurement[]> => [
  ...(await searchVault(10_000, 1.3)),
  ...(await searchVault(50_000, 1.5)),
];

async function searchVault(notes: number, goal: number): Promise<Measurement[]> {
  const vault = makeLargeVault(notes);
  /** The limit: ripgrep uses every core, and nothing searches files faster. */
  const ripgrep = () =>
    spawnSync('rg', ['-n', '--no-ignore', '-i', '-e', PATTERN, vault], { maxBuffer: 1e9 });
  try {
    if (ripgrep().error) throw new Error('This is measured against ripgrep, which is not installed');
    await grep(vault, PATTERN, 'i'); // warm-up: starts the threads
    const search = () => grep(vault, PATTERN, 'i');
    const what = `Search ${notes.toLocaleString('en')} notes by an expression`;
    const speed = await compare(what, { limit: ripgrep, program: search, goal, rounds: 11 });
    const stall = await longestStall(search);
    writeFileSync(join(vault, 'trap.md'), TRAP);
    // The catch turns a rejection after the abort into a normal end, so the stall still gets read.
    const stallAtEnd = await longestStall(() =>
      grep(vault, ENDLESS, '', AbortSignal.timeout(1000)).catch(() => {}),
    );
    return [
      speed,
      atMost('Longest stall meanwhile', stall, 16),
      atMost('Longest stall while an endless expression is stopped', stallAtEnd, 16),
    ];
  } finally {
    rmSync(vault, { recursive: true, force: true });
  }
}
