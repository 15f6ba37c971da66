import { rmSync } from 'node:fs';
import { resolve } from 'node:path';

import { SessionFile } from './session-file';

/** The sessions used last stay in memory; the others are read again when somebody needs them. */
const MOST_IN_MEMORY = 30;

/** By path: whoever opens a file gets the same session, since two would each miss what the other writes. */
const sessions = new Map<string, Promise<SessionFile>>();
const inMemory = new Set<SessionFile>();

/** Nothing is written before the first `persist`. */
export function createSession(folder: string, cwd: string): SessionFile {
  const session = SessionFile.create(resolve(folder), cwd);
  sessions.set(session.path, Promise.resolve(session));
  stayInMemory(session);
  return session;
}

export async function openSession(path: string, cwd: string): Promise<SessionFile> {
  const key = resolve(path);
  const opening = sessions.get(key) ?? SessionFile.open(key, cwd);
  sessions.set(key, opening);
  try {
    const session = await opening;
    await session.load();
    if (session.isRemoved) throw new Error(`Session was deleted: ${key}`);
    stayInMemory(session);
    return session;
  } catch (error) {
    if (sessions.get(key) === opening) sessions.delete(key);
    throw error;
  }
}

/** Whether its entries can be had without reading the file. */
export const isInMemory = (path: string): boolean =>
  Array.from(inMemory).some((session) => session.path === resolve(path));

/** Deletes the file for good: whoever still holds the session goes on in memory only. */
export async function deleteSession(path: string): Promise<void> {
  const key = resolve(path);
  const session = await sessions.get(key)?.catch(() => undefined);
  rmSync(key, { force: true });
  sessions.delete(key);
  if (!session) return;
  session.stopWriting();
  inMemory.delete(session);
}

function stayInMemory(session: SessionFile): void {
  inMemory.delete(session);
  inMemory.add(session);
  const [oldest] = inMemory;
  if (inMemory.size <= MOST_IN_MEMORY || !oldest) return;
  inMemory.delete(oldest);
  oldest.rest();
}
