import { spawn } from 'node:child_process';
import { join } from 'node:path';

import { prepare } from './prepare.mjs';
import { root } from './project.mjs';

/** The program itself gives its cleanup three seconds. */
const QUIT_TIMEOUT_MS = 5_000;

// Passed on through standard input: any program of this user can read the environment of another.
const { MARIGROVE_SETTINGS_KEY: phrase } = process.env;
if (phrase) process.env.MARIGROVE_SETTINGS_KEY = '-';

await prepare();

const program = spawn(process.execPath, [join(root, 'dist/main/index.js'), ...process.argv.slice(2)], {
  stdio: [phrase && phrase !== '-' ? 'pipe' : 'inherit', 'inherit', 'inherit'],
  env: {
    // Each file on a lost network drive blocks one of Node's threads for files, of which there are only four by default.
    UV_THREADPOOL_SIZE: '16',
    // On Linux, each thread would otherwise keep memory of its own that nobody needs any more: 15 to 50 MB together.
    MALLOC_ARENA_MAX: '2',
    ...process.env,
  },
});
program.stdin?.end(phrase);
// Forwards signals to the program, whose cleanup takes a moment: this command must not exit before it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => {
    // On Windows the terminal has told the program already, and `kill` would end it without its cleanup.
    if (process.platform !== 'win32') program.kill(signal);
    setTimeout(() => {
      program.kill('SIGKILL'); // a blocked program cannot end itself
      process.exit(1);
    }, QUIT_TIMEOUT_MS);
  });
}
program.on('exit', (code, signal) => {
  if (!signal) process.exit(code);
  process.removeAllListeners(signal);
  process.kill(process.pid, signal);
});
