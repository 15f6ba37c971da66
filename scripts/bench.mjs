import { spawn } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';

import { prepare } from './prepare.mjs';
import { installTools } from './prepare/tools.mjs';
import { root } from './project.mjs';

/** `npm run bench -- start` runs only the benchmarks with that word in their file name. */
const [word = ''] = process.argv.slice(2);
const folder = join(root, 'bench');

await prepare();
await installTools({ ripgrep: 'rg', xvfb: 'Xvfb' }); // benchmarks that lack one say so
for (const file of readdirSync(folder).filter(
  (name) => /\.bench\.(ts|mjs)$/.test(name) && name.includes(word),
)) {
  console.log(`\n${file.replace(/\.bench\.\w+$/, '')}`);
  print(await measure(join(folder, file)));
}

/** Runs each benchmark in its own process, so that the memory used by one does not slow down the next. */
function measure(file) {
  const child = spawn(process.execPath, ['--expose-gc', join(root, 'scripts/bench/measure.mjs'), file], {
    cwd: root,
    stdio: ['inherit', 'inherit', 'inherit', 'pipe'],
  });
  return json(child.stdio[3]).catch(() => {
    console.log('  not measured; the reason stands above');
    return [];
  });
}

function print(measurements) {
  if (measurements.length === 0) return;
  const number = (value) => value.toFixed(value < 10 ? 2 : 0);
  const rows = measurements.map(({ what, figure, unit, limit, ratio, goal, isMet }) => [
    what,
    `${number(figure)} ${unit}`,
    limit === undefined ? '' : `${number(limit)} ${unit}`,
    ratio === undefined ? '' : `×${ratio.toFixed(2)}`,
    goal,
    isMet ? 'met' : 'MISSED',
  ]);
  const table = [['', 'figure', 'limit', 'ratio', 'goal', ''], ...rows];
  const widths = table[0].map((_, column) => Math.max(...table.map((row) => row[column].length)));
  for (const row of table) {
    const cells = row.map((cell, column) =>
      column === 0 ? cell.padEnd(widths[0]) : cell.padStart(widths[column]),
    );
    console.log(`  ${cells.join('  ')}`);
  }
}
