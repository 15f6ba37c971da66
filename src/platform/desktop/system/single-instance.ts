import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { createConnection, createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { textList, tryTo } from '../../../shared/values';

/** Timeout: a second instance must exit within two seconds, even when the first one does not answer. */
const GIVE_UP_AFTER_MS = 1_200;

export interface InstanceClaim {
  /** Releases the lock on the data folder. The lock also ends with this process, even when it crashes. */
  release(): void;
}

/**
 * Locks the data folder, so that only one instance of the program works on it. When another process holds the lock, it
 * receives the command line arguments of this one (`onSecondStart`), and this one should exit. It learns whether the
 * other one has answered.
 */
export async function claimSingleInstance(
  dataFolder: string,
  onSecondStart: (args: string[]) => void,
): Promise<InstanceClaim | 'answered' | 'unanswered'> {
  const folder = join(dataFolder, 'instance');
  mkdirSync(folder, { recursive: true, mode: 0o700 }); // keeps other users away from the socket in it
  const giveUpAt = Date.now() + GIVE_UP_AFTER_MS;
  while (Date.now() < giveUpAt) {
    const unlock = await lock(join(folder, 'lock'));
    if (unlock) {
      const stopListening = await listen(folder, onSecondStart);
      return {
        release() {
          stopListening();
          unlock();
        },
      };
    }
    const reply = await tellOwner(folder, process.argv.slice(2), giveUpAt - Date.now());
    if (reply) return reply;
    // Retry after a random delay: the owner may not listen yet, and two simultaneous starts can block each other's
    // lock.
    await sleep(10 + Math.random() * 40);
  }
  return 'unanswered';
}

/** Keeps references to the locked databases: garbage collection would close them and release the locks. */
const heldLocks = new Set<object>();

/**
 * Takes a file lock of the operating system, which ends with its process; a socket or a PID file could not tell a dead
 * owner from one that is just starting. Node offers no file locks, but SQLite does: a transaction that stays open.
 */
async function lock(path: string): Promise<(() => void) | undefined> {
  const { default: Database } = await import('better-sqlite3');
  const database = new Database(path, { timeout: 0 });
  try {
    database.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE'); // nothing is ever written, so no journal either
    heldLocks.add(database);
    return () => {
      heldLocks.delete(database);
      database.close();
    };
  } catch (error) {
    database.close();
    if (error instanceof Database.SqliteError && error.code.startsWith('SQLITE_BUSY')) return undefined;
    throw error;
  }
}

/** Only the owner of the lock gets here, so a socket that is still there was left by a killed process. */
async function listen(folder: string, onSecondStart: (args: string[]) => void): Promise<() => void> {
  const socket = join(folder, 'socket');
  const server = createServer({ allowHalfOpen: true }, (connection) => {
    let message = '';
    connection.setEncoding('utf8');
    connection.on('data', (text: string) => (message += text));
    connection.on('error', () => {}); // the other process was killed meanwhile
    connection.on('end', () => {
      connection.end('told');
      const args = parseArgs(message);
      if (args) onSecondStart(args);
    });
  });
  rmSync(socket, { force: true });
  await withAddress(folder, async (address) => {
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(address, resolve);
    });
  });
  server.unref();
  return () => {
    server.close();
    rmSync(socket, { force: true });
  };
}

/** Undefined when the message is incomplete, because the other process was killed while it sent it. */
const parseArgs = (message: string): string[] | undefined => tryTo(() => textList(JSON.parse(message)));

/** Sends the arguments to the owner. Undefined when nobody listens, or when the owner ended before it answered. */
function tellOwner(
  folder: string,
  args: string[],
  timeoutMs: number,
): Promise<'answered' | 'unanswered' | undefined> {
  return withAddress(
    folder,
    (address) =>
      new Promise((resolve) => {
        const connection = createConnection(address);
        // On a timeout after connecting, the message counts as delivered: a busy owner reads it later.
        connection.setTimeout(Math.max(timeoutMs, 1), () => {
          resolve(connection.connecting ? undefined : 'unanswered');
          connection.destroy();
        });
        connection.once('data', () => resolve('answered'));
        connection.once('error', () => resolve(undefined));
        connection.once('close', () => resolve(undefined));
        connection.end(JSON.stringify(args));
      }),
  );
}

const LONGEST_ADDRESS = 100; // bytes; the system's own limit is 104 or 108, and a longer path is truncated silently

/** Passes on a socket path within the system's length limit; a temporary symbolic link shortens a longer one. */
async function withAddress<Result>(
  folder: string,
  act: (address: string) => Promise<Result>,
): Promise<Result> {
  if (process.platform === 'win32') {
    return act(`\\\\.\\pipe\\instance-${createHash('sha256').update(folder).digest('hex')}`);
  }
  const address = join(folder, 'socket');
  if (Buffer.byteLength(address) <= LONGEST_ADDRESS) return act(address);
  const linkFolder = mkdtempSync('/tmp/instance-');
  try {
    symlinkSync(folder, join(linkFolder, 'f'));
    return await act(join(linkFolder, 'f', 'socket'));
  } finally {
    rmSync(linkFolder, { recursive: true, force: true });
  }
}
