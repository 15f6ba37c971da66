import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { createConnection, createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { startStopwatch } from '../../../shared/stopwatch';
import { tryTo } from '../../../shared/values';

/** Timeout: a second instance must exit within two seconds, even when the first one does not answer. */
const GIVE_UP_AFTER_MS = 1_200;

/** An owner that makes room for this instance has to save first. */
const OWNER_ENDS_WITHIN_MS = 10_000;

export interface InstanceClaim {
  /** Releases the lock on the data folder. The lock also ends with this process, even when it crashes. */
  release(): void;
}

/** The instance that holds the lock. */
export interface Owner {
  processId: number | undefined;
  hasAnswered: boolean;
}

export interface SecondStartOptions<Message> {
  /** What the owner is told when this is a second start. Plain data. */
  message: Message;
  /**
   * Handles the message of a second start, which may come from another version of the program. With 'make room' this
   * instance must end, and the other one takes its place; otherwise the other one should exit.
   */
  onSecondStart: (message: unknown) => 'make room' | 'stay';
}

/** Locks the data folder, so that only one instance of the program works on it. */
export async function claimSingleInstance<Message>(
  dataFolder: string,
  { message, onSecondStart }: SecondStartOptions<Message>,
): Promise<InstanceClaim | Owner> {
  const folder = join(dataFolder, 'instance');
  mkdirSync(folder, { recursive: true, mode: 0o700 }); // keeps other users away from the socket in it
  let elapsed = startStopwatch();
  let limitMs = GIVE_UP_AFTER_MS;
  while (elapsed() < limitMs) {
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
    const reply = await tellOwner(folder, message, limitMs - elapsed());
    if (reply === 'make room') {
      elapsed = startStopwatch();
      limitMs = OWNER_ENDS_WITHIN_MS;
    } else if (reply) return { processId: readProcessId(folder), hasAnswered: reply === 'stay' };
    // Retry after a random delay: the owner may not listen yet, and two simultaneous starts can block each other's
    // lock.
    await sleep(10 + Math.random() * 40);
  }
  return { processId: readProcessId(folder), hasAnswered: false };
}

const processFile = (folder: string) => join(folder, 'process');

const readProcessId = (folder: string): number | undefined =>
  tryTo(() => Number(readFileSync(processFile(folder), 'utf8'))) || undefined;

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

/**
 * Only the owner of the lock gets here, so a socket that is still there was left by a killed process. A line break ends
 * a message: pipes of Windows cannot be closed in one direction alone.
 */
async function listen(
  folder: string,
  onSecondStart: SecondStartOptions<unknown>['onSecondStart'],
): Promise<() => void> {
  const socket = join(folder, 'socket');
  writeFileSync(processFile(folder), String(process.pid));
  const server = createServer({ allowHalfOpen: true }, (connection) => {
    let text = '';
    const read = () => {
      connection.removeAllListeners('data').removeAllListeners('end');
      const message = tryTo(() => JSON.parse(text) as unknown); // cut short when the other process was killed
      connection.end(message === undefined ? '' : `${onSecondStart(message)}\n`);
    };
    connection.setEncoding('utf8');
    connection.on('data', (more: string) => {
      text += more;
      if (more.includes('\n')) read();
    });
    connection.on('error', () => {}); // the other process was killed meanwhile
    connection.on('end', read);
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

/** Sends the message to the owner. Undefined when nobody listens, or when the owner ended before it answered. */
function tellOwner(
  folder: string,
  message: unknown,
  timeoutMs: number,
): Promise<'make room' | 'stay' | 'unanswered' | undefined> {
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
        connection.once('data', (reply) => {
          resolve(String(reply).trim() === 'make room' ? 'make room' : 'stay');
          connection.destroy();
        });
        connection.once('error', () => resolve(undefined));
        connection.once('close', () => resolve(undefined));
        const line = `${JSON.stringify(message)}\n`;
        if (process.platform === 'win32') connection.write(line);
        else connection.end(line); // ends the line for a running program that waits for that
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
