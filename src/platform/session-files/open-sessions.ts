import { rmSync } from 'node:fs';
import { resolve } from 'node:path';

import { rememberOwnDeletion } from '../files';
import { SessionFile } from './session-file';

/** Size of the LRU cache: the most recently used sessions stay in memory, the others are read again when needed. */
const MAX_IN_MEMORY = 30;

/** Open sessions by path. Every caller gets the same object, because two would each miss what the other writes. */
const sessions = new Map<string, Promise<SessionFile>>();
const inMemory = new Set<SessionFile>();

/** Nothing is written before the first `persist`. */
export function createSession(folder: string, cwd: string): SessionFile {
  const session = SessionFile.create(resolve(folder), cwd);
  sessions.set(session.path, Promise.resolve(session));
  keepInMemory(session);
  return session;
}

export async function openSession(path: string, cwd: string): Promise<SessionFile> {
  const key = resolve(path);
  const opening = sessions.get(key) ?? SessionFile.open(key, cwd);
  sessions.set(key, opening);
  try {
    const session = await opening;
    await session.load();
    await session.refresh();
    if (session.isRemoved) throw new Error(`Session was deleted: ${key}`);
    keepInMemory(session);
    return session;
  } catch (error) {
    if (sessions.get(key) === opening) sessions.delete(key);
    throw error;
  }
}

/** Completes the files of a folder that was moved while its sessions were open, for example with a renamed vault. */
export async function finishMovedSessions(folder: string): Promise<void> {
  for (const opening of sessions.values()) {
    const session = await opening.catch(() => undefined);
    session?.persistMoved(folder);
  }
}

/** Whether the session is in the cache, so that its entries need not be read from the file. */
export const isInMemory = (path: string): boolean =>
  Array.from(inMemory).some((session) => session.path === resolve(path));

/** Deletes the file for good. A caller that still holds the session continues in memory only. */
export async function deleteSession(path: string): Promise<void> {
  const key = resolve(path);
  const session = await sessions.get(key)?.catch(() => undefined);
  rmSync(key, { force: true });
  rememberOwnDeletion(key);
  sessions.delete(key);
  if (!session) return;
  session.stopWriting();
  inMemory.delete(session);
}

function keepInMemory(session: SessionFile): void {
  inMemory.delete(session);
  inMemory.add(session);
  const [oldest] = inMemory;
  if (inMemory.size <= MAX_IN_MEMORY || !oldest) return;
  inMemory.delete(oldest);
  oldest.unload();
}
