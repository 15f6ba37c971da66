import { AsyncLocalStorage } from 'node:async_hooks';
import { createHash } from 'node:crypto';
import { createReadStream, existsSync, statSync } from 'node:fs';

import { indexNow } from '../notes/note-files';

/**
 * Optimistic locking for agents, which write whole files from memory: one digest for each file, of what a tool of the agent has
 * last read or written there. Only that may be replaced. What commands show or change counts as done by somebody else.
 */
export interface SeenDigests {
  getSeenDigest(path: string): string | undefined;
  setSeenDigest(path: string, digest: string): void;
}

/** A sub-agent sees nothing of what the conversation above it and the others beside it have read or written. */
export class SubagentMemory implements SeenDigests {
  private readonly digests = new Map<string, string>();
  getSeenDigest = (path: string) => this.digests.get(path);
  setSeenDigest = (path: string, digest: string) => void this.digests.set(path, digest);
}

interface Agent {
  digests: SeenDigests;
  /** The answer of the model that holds the current call. */
  answer: object;
}

const agents = new AsyncLocalStorage<Agent | undefined>();

/** Runs a tool for an agent; undefined for none. */
export const runForAgent = <Result>(agent: Agent | undefined, run: () => Result): Result =>
  agents.run(agent, run);

/** For each answer what it has read first: all its calls were composed before that. */
const newlyRead = new WeakMap<object, Set<string>>();

/**
 * Whether the calling agent had seen what stands in a file now when it composed the call. True where nothing stands. With `known`
 * the digest of what counts as the text of the file.
 */
export async function hasSeen(path: string, known?: string): Promise<boolean> {
  const agent = agents.getStore();
  const digest = agent && (known ?? (await digestOfFile(path)));
  if (!agent || digest === NOTHING) return true;
  return agent.digests.getSeenDigest(path) === digest && !newlyRead.get(agent.answer)?.has(path);
}

/** To be called once the agent has read a file, with its digest from before that: somebody may have saved it since. */
export async function rememberRead(path: string, known?: string): Promise<void> {
  const agent = agents.getStore();
  const digest = known ?? (await digestOfFile(path));
  if (!agent || agent.digests.getSeenDigest(path) === digest) return;
  agent.digests.setSeenDigest(path, digest);
  newlyRead.set(agent.answer, (newlyRead.get(agent.answer) ?? new Set()).add(path));
  await indexNow(path); // the index recognises the note when it is renamed right after this
}

/** To be called with the text that the agent has left in a file; undefined after an edit when it had not seen the rest. */
export async function rememberWritten(path: string, text: string | undefined): Promise<void> {
  if (text !== undefined) agents.getStore()?.digests.setSeenDigest(path, digestOf(text));
  await indexNow(path);
}

/** The agent has to read the file again before it replaces it. */
export const forgetSeen = (path: string): void => agents.getStore()?.digests.setSeenDigest(path, NOTHING);

/** Whether the agent knows a file that is no longer there. Told once: after that it may make the file anew. */
export function noticeGone(path: string): boolean {
  const digests = agents.getStore()?.digests;
  if (!digests?.getSeenDigest(path) || existsSync(path)) return false;
  digests.setSeenDigest(path, NOTHING);
  return true;
}

/** The digest of an empty file, and of none. */
const NOTHING = '';
const LENGTH = 16;

export const digestOf = (text: string): string =>
  text && createHash('sha256').update(text).digest('base64url').slice(0, LENGTH);

export async function digestOfFile(path: string): Promise<string> {
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats?.isFile() || stats.size === 0) return NOTHING;
  const hash = createHash('sha256');
  for await (const chunk of createReadStream(path) as AsyncIterable<Buffer>) hash.update(chunk);
  return hash.digest('base64url').slice(0, LENGTH);
}
