import { spawn } from 'node:child_process';
import { join } from 'node:path';

import { prepare } from './prepare.mjs';
import { root } from './project.mjs';

await prepare();

const program = spawn(process.execPath, [join(root, 'dist/main/index.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
});
// Forwards signals to the program, whose cleanup takes a moment: this command must not exit before it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => program.kill(signal));
program.on('exit', (code, signal) => {
  if (!signal) process.exit(code);
  process.removeAllListeners(signal);
  process.kill(process.pid, signal);
});
