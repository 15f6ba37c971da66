import { spawn } from 'node:child_process';

import { root } from '../project.mjs';

const STILL_WORKING_EVERY_MS = 15_000;

/** Runs a command and prints its progress while it takes long. Returns its output if it failed, otherwise undefined. */
export async function failureOf(what, [command, ...args], env = {}) {
  console.log(`${what}…`);
  const started = Date.now();
  const seconds = () => Math.round((Date.now() - started) / 1000);
  const timer = setInterval(() => console.log(`  still at it after ${seconds()} s`), STILL_WORKING_EVERY_MS);
  const { code, output } = await run(command, args, env);
  clearInterval(timer);
  return code === 0 ? undefined : output.trim() || `${command} ended with code ${code}`;
}

/** Runs a required command: exits when it fails. */
export async function step(what, command, env) {
  const failure = await failureOf(what, command, env);
  if (failure) stop(`${failure}\n\n${what} failed; the reason stands above.`);
}

/** Prints the reason and exits. */
export function stop(reason) {
  console.error(reason);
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
    // npm ignores Control+C while it installs. It would go on in the background, and the next start would fail.
    let isInterrupted = false;
    const endCommand = () => {
      isInterrupted = true;
      child.kill('SIGKILL');
    };
    process.once('SIGINT', endCommand);
    child.on('close', (code) => {
      if (isInterrupted) process.exit(130);
      process.off('SIGINT', endCommand);
      resolve({ code, output });
    });
  });
}
