import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';

import { prepare } from './prepare.mjs';
import { failureOf } from './prepare/step.mjs';
import { installTools } from './prepare/tools.mjs';
import { root, tool } from './project.mjs';
import { RESULTS_DESCRIPTOR } from './test-results.mjs';

/** `npm test -- sessions` runs the tests whose path holds that word, and nothing else. */
const narrowed = process.argv.slice(2);

await prepare();
await installTools({ xvfb: 'Xvfb', xdotool: 'xdotool' }); // a screen, and hands for it
const checked = narrowed.length > 0 || (await check());
const { passed, summary } = await runTests();
if (!checked) console.log('The check of types, code or format failed; what it found stands above the tests.');
console.log(summary || 'The tests did not come to an end.');
process.exitCode = checked && passed ? 0 : 1;

/** The tests run even when a check has failed, so that one run reports everything that is wrong. */
async function check() {
  const failures = [
    await failureOf('Checking the types', tool('typescript', '-b')),
    await failureOf('Checking the code', tool('oxlint')),
    await failureOf('Checking the format', tool('oxfmt', '--check')),
    await failureOf('Checking the structure', [process.execPath, join(root, 'scripts/check-structure.mjs')]),
  ].filter(Boolean);
  for (const failure of failures) console.error(failure);
  return failures.length === 0;
}

async function runTests() {
  const reporters = ['--reporter=default', `--reporter=${join(root, 'scripts/test-results.mjs')}`];
  const [command, ...args] = tool('vitest', 'run', ...reporters, ...narrowed);
  const vitest = spawn(command, args, { cwd: root, stdio: ['inherit', 'inherit', 'inherit', 'pipe'] });
  const [summary, [exitCode]] = await Promise.all([
    text(vitest.stdio[RESULTS_DESCRIPTOR]),
    once(vitest, 'exit'),
  ]);
  return { passed: exitCode === 0, summary };
}
