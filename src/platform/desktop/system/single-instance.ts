import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { createConnection, createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { textList } from '../../../shared/values';

/** A program that is started again must end within two seconds, even when the first one does not answer. */
const GIVE_UP_AFTER_MS = 1_200;

export interface InstanceClaim {
  /** Lets another process have the data folder. The end of this process does the same, however it comes. */
  release(): void;
}

/**
 * Makes this process the only one that works on the data folder. When another one is, that one is handed the arguments
 * of this process (`onSecondStart` there), and the answer here is nothing: end quietly.
 */
export async function claimSingleInstance(
  dataFolder: string,
  onSecondStart: (args: string[]) => void,
): Promise<InstanceClaim | undefined> {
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
    if (await tellOwner(folder, process.argv.slice(2), giveUpAt - Date.now())) return undefined;
    // The owner may be just about to listen. Two first starts can also refuse one another: the chance parts them.
    await sleep(10 + Math.random() * 40);
  }
  return undefined;
}

/** Garbage collection closes a database that nobody refers to, and the lock would go with it. */
const heldLocks = new Set<object>();

/**
 * Who owns the folder is decided by a lock of the operating system, which ends with its process; a socket or a file
 * with a process id in it could not tell a dead owner from one that is just starting. Node offers no such lock, SQLite
 * does: a transaction that stays open.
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
    connection.on('error', () => {}); // the other process was ended meanwhile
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

/** Nothing when the other process was ended while it spoke. */
function parseArgs(message: string): string[] | undefined {
  try {
    return textList(JSON.parse(message));
  } catch {
    return undefined;
  }
}

/** False when nobody listens, or when the owner ended before it answered. */
function tellOwner(folder: string, args: string[], timeoutMs: number): Promise<boolean> {
  return withAddress(
    folder,
    (address) =>
      new Promise((resolve) => {
        const connection = createConnection(address);
        // An owner that is busy finds the message as soon as it comes to it, so it counts as told.
        connection.setTimeout(Math.max(timeoutMs, 1), () => {
          resolve(!connection.connecting);
          connection.destroy();
        });
        connection.once('data', () => resolve(true));
        connection.once('error', () => resolve(false));
        connection.once('close', () => resolve(false));
        connection.end(JSON.stringify(args));
      }),
  );
}

const LONGEST_ADDRESS = 100; // bytes; the system's own limit is 104 or 108, and a longer one is cut without a word

/** Hands on a name of the folder's socket that is short enough to be bound or called. */
async function withAddress<Result>(
  folder: string,
  act: (address: string) => Promise<Result>,
): Promise<Result> {
  if (process.platform === 'win32') {
    return act(`\\\\.\\pipe\\instance-${createHash('sha256').update(folder).digest('hex')}`);
  }
  const address = join(folder, 'socket');
  if (Buffer.byteLength(address) <= LONGEST_ADDRESS) return act(address);
  const detour = mkdtempSync('/tmp/instance-');
  try {
    symlinkSync(folder, join(detour, 'f'));
    return await act(join(detour, 'f', 'socket'));
  } finally {
    rmSync(detour, { recursive: true, force: true });
  }
}
