import { spawn } from 'node:child_process';

import { root } from '../project.mjs';

const STILL_WORKING_EVERY_MS = 15_000;

/** Runs one command of the preparation, quietly unless it takes long or fails. Answers whether it went well. */
export async function attempt(what, [command, ...args], env = {}) {
  console.log(`${what}…`);
  const started = Date.now();
  const seconds = () => Math.round((Date.now() - started) / 1000);
  const timer = setInterval(() => console.log(`  still at it after ${seconds()} s`), STILL_WORKING_EVERY_MS);
  const { code, output } = await run(command, args, env);
  clearInterval(timer);
  if (code !== 0) console.error(output.trimEnd());
  return code === 0;
}

/** Like `attempt`, for a command without which there is no going on. */
export async function step(what, command, env) {
  if (!(await attempt(what, command, env))) stop(`${what} failed; the reason stands above.`);
}

/** Ends the command with one plain line. */
export function stop(line) {
  console.error(line);
  process.exit(1);
}

function run(command, args, env) {
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      cwd: root,
      env: { ...process.env, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', (text) => (output += text));
    }
    child.on('error', (error) => resolve({ code: 1, output: error.message }));
    child.on('close', (code) => resolve({ code, output }));
  });
}
