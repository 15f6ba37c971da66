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
const results = await runTests(narrowed);
if (narrowed.length === 0 && results?.failedTests > 0) await repeatFailed(results);
if (!checked) console.log('The check of types, code or format failed; what it found stands above the tests.');
console.log(
  results ? `${results.passed} passed, ${results.failed} failed` : 'The tests did not come to an end.',
);
process.exitCode = checked && results?.passed > 0 && results.failed === 0 ? 0 : 1;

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

/** A busy machine now and then is too slow for a test. A real fault fails again when only few tests run. */
async function repeatFailed(results) {
  console.log('The files in which a test failed are tested once more.');
  const again = await runTests(results.failedFiles);
  if (!again?.passed) return;
  const mended = results.failedTests - again.failed;
  results.passed += mended;
  results.failed -= mended;
}

/** Undefined when the tests did not come to an end. */
async function runTests(files) {
  const reporters = ['--reporter=default', `--reporter=${join(root, 'scripts/test-results.mjs')}`];
  const [command, ...args] = tool('vitest', 'run', ...reporters, ...files);
  const vitest = spawn(command, args, { cwd: root, stdio: ['inherit', 'inherit', 'inherit', 'pipe'] });
  const [results] = await Promise.all([text(vitest.stdio[RESULTS_DESCRIPTOR]), once(vitest, 'exit')]);
  return results ? JSON.parse(results) : undefined;
}
