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
 * Runs `work` while no other process does so for this project. Whoever listens at the address has the turn; the
 * system frees it when that process ends, however it ends, so no lock file can stay behind.
 */
export async function oneAtATime(work) {
  for (;;) {
    const waiting = new Set();
    const turn = createServer((socket) => waiting.add(socket.on('error', () => {}).unref()));
    try {
      await once(turn.listen(address), 'listening');
    } catch (error) {
      if (error.code !== 'EADDRINUSE') throw error;
      await endOfOtherTurn();
      continue;
    }
    try {
      return await work();
    } finally {
      turn.close();
      for (const socket of waiting) socket.destroy();
    }
  }
}

/** The one whose turn it is closes this connection when it is done. */
async function endOfOtherTurn() {
  const socket = connect(address);
  try {
    await once(socket, 'connect');
    console.log('Another command is preparing Marigrove; waiting for it…');
    await once(socket.resume(), 'close');
  } catch (error) {
    // Where the address is a file, it outlives a process that was killed.
    if (error.code === 'ECONNREFUSED' && process.platform === 'darwin') rmSync(address, { force: true });
  }
}
