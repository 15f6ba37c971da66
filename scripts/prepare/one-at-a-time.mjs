import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { root } from '../project.mjs';

const name = `marigrove-prepare-${createHash('sha256').update(root).digest('hex').slice(0, 16)}`;
const address =
  { linux: `\0${name}`, win32: `\\\\.\\pipe\\${name}` }[process.platform] ?? join(tmpdir(), name);

/**
 * A lock (mutex) between processes: runs `work` while no other process does so for this project. The process that
 * listens on the socket holds the lock. The system releases it when that process ends, even when it crashes.
 */
export async function oneAtATime(work) {
  for (;;) {
    const waiting = new Set();
    const lock = createServer((socket) => waiting.add(socket.on('error', () => {}).unref()));
    try {
      await once(lock.listen(address), 'listening');
    } catch (error) {
      if (error.code !== 'EADDRINUSE') throw error;
      await waitForOtherProcess();
      continue;
    }
    try {
      return await work();
    } finally {
      lock.close();
      for (const socket of waiting) socket.destroy();
    }
  }
}

/** Waits for the process that holds the lock: it closes this connection when it is done. */
async function waitForOtherProcess() {
  const socket = connect(address);
  try {
    await once(socket, 'connect');
    console.log('Another command is preparing Marigrove; waiting for it…');
    await once(socket.resume(), 'close');
  } catch (error) {
    // On macOS the socket is a file, which is left behind when its process is killed.
    if (error.code === 'ECONNREFUSED' && process.platform === 'darwin') rmSync(address, { force: true });
  }
}
