import { randomUUID } from 'node:crypto';
import { mkdir, open, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { SnapshotCache, PAGE_GLOBALS, type ToPage, packPieces } from '../../shared/wire';
import type { DevtoolsSession } from './devtools-pipe';
import type { Growth } from './types';

/** From this size on, a message is transferred as a file, which is faster than the pipe (about 10 MB per second). */
const LARGE = 40_000;
const LARGEST_BATCH = 250_000;
/** Backpressure: with more than this in the queue, a new snapshot of a growing record replaces the older ones. */
const MAX_QUEUED_SIZE = 20_000_000;

interface QueuedMessage {
  pieces: string[];
  size: number;
  goesAsFile: boolean;
  /** The key of the growing record that it belongs to. */
  stream?: string;
}

export interface TransferOptions {
  /** Folder of the temporary files in which large messages are transferred. */
  transferFolder: string;
  /** Whether messages of this channel may be written to a temporary file. Never for secrets. */
  mayTouchDisk: (channel: string) => boolean;
}

type RemoteObject = { result: { objectId: string } };

/**
 * The message queue from the main process to one loaded page. Messages arrive in the order in which they were sent. One
 * batch is delivered at a time; messages sent meanwhile wait for the next batch.
 */
export function linkToPage(session: DevtoolsSession, contextId: number, options: TransferOptions) {
  const queue: QueuedMessage[] = [];
  const growing = new SnapshotCache<boolean>(); // true where the page has the latest snapshot
  let queuedSize = 0;
  let state: 'idle' | 'delivering' | 'gone' = 'idle';
  let input: string | undefined; // object id of the page's file input
  let canTakeFiles = true; // a browser in a container may be unable to read them

  const receiver = session
    .send<RemoteObject>('Runtime.evaluate', { contextId, expression: PAGE_GLOBALS.receiver })
    .then(({ result }) => result.objectId);
  receiver.catch(() => {}); // the page has closed: `callPage` rejects as well

  const callPage = async <Answer>(body: string, values: unknown[], options: object = {}) =>
    session.send<Answer>('Runtime.callFunctionOn', {
      objectId: await receiver,
      functionDeclaration: `function (...values) { ${body} }`,
      arguments: values.map((value) => ({ value })),
      ...options,
    });

  /** Queues a message. A large one is transferred as a file if its channel allows that. */
  function send(message: ToPage, channel?: string, stream?: string): void {
    if (state === 'gone') return;
    const pieces = packPieces(message);
    const size = pieces.reduce((sum, piece) => sum + piece.length, 0);
    const goesAsFile = size >= LARGE && channel !== undefined && options.mayTouchDisk(channel);
    if (message[0] === 'snapshot' && queuedSize > MAX_QUEUED_SIZE) dropQueued(stream);
    queue.push({ pieces, size, goesAsFile, stream });
    queuedSize += size;
    if (state === 'idle') void deliverAll();
  }

  function dropQueued(stream: string | undefined): void {
    const kept = queue.filter((message) => message.stream !== stream);
    queue.splice(0, queue.length, ...kept);
    queuedSize = kept.reduce((sum, { size }) => sum + size, 0);
  }

  async function deliverAll(): Promise<void> {
    state = 'delivering';
    try {
      await Promise.resolve(); // collects everything that is sent synchronously in one batch
      while (queue.length > 0) await deliver(takeBatch());
      state = 'idle';
    } catch {
      state = 'gone'; // delivery fails only when the page has closed
      queue.length = 0;
    }
  }

  /** Takes the next batch from the queue: one message that goes as a file, or those before the next such message. */
  function takeBatch(): QueuedMessage[] {
    let batchSize = 0;
    let count = 0;
    for (const { size, goesAsFile } of queue) {
      batchSize += size;
      if (count > 0 && (goesAsFile || batchSize > LARGEST_BATCH)) break;
      count++;
      if (goesAsFile) break;
    }
    const batch = queue.splice(0, count);
    for (const { size } of batch) queuedSize -= size;
    return batch;
  }

  async function deliver(batch: QueuedMessage[]): Promise<void> {
    const [first] = batch;
    if (first?.goesAsFile && canTakeFiles && (await deliverAsFile(first.pieces))) return;
    await callPage(
      'for (const pieces of values) this.receive(pieces)',
      batch.map(({ pieces }) => pieces),
    );
  }

  async function deliverAsFile(pieces: string[]): Promise<boolean> {
    const file = join(options.transferFolder, randomUUID());
    try {
      const encoded = pieces.map((piece) => Buffer.from(piece));
      if (!(await writeInOneGo(file, encoded))) return false;
      input ??= (await callPage<RemoteObject>('return this.input', [])).result.objectId;
      await session.send('DOM.setFileInputFiles', { files: [file], objectId: input });
      type Outcome = { exceptionDetails?: object };
      const lengths = encoded.map(({ length }) => length);
      const outcome = await callPage<Outcome>('return this.receiveFile(values[0])', [lengths], {
        awaitPromise: true,
      });
      canTakeFiles = !outcome.exceptionDetails;
      return canTakeFiles;
    } finally {
      await rm(file, { force: true });
    }
  }

  return {
    send,
    sendGrowing(channel: string, stream: string, payload: unknown, growth?: Growth): void {
      const key = `${channel} ${stream}`;
      const canGrow = growth && growing.get(key);
      growing.set(key, false); // stays false when the payload cannot be serialised
      if (canGrow) send(['growth', key, growth.path, growth.added], channel, key);
      else send(['snapshot', key, channel, payload], channel, key);
      growing.set(key, true);
    },
    /** The path of a file that was dropped on the page, by its number there; empty when the file is not on disk. */
    async findDroppedFile(id: number): Promise<string> {
      const { result: file } = await callPage<RemoteObject>('return this.takeDropped(values[0])', [id]);
      const { path } = await session.send<{ path: string }>('DOM.getFileInfo', { objectId: file.objectId });
      session.tell('Runtime.releaseObject', { objectId: file.objectId });
      return path;
    },
  };
}

/** Returns false when the file cannot be written, e.g. on a full disk: the message then goes through the pipe. */
async function writeInOneGo(path: string, pieces: Buffer[]): Promise<boolean> {
  try {
    await mkdir(dirname(path), { recursive: true, mode: 0o700 });
    const file = await open(path, 'wx', 0o600);
    const { bytesWritten } = await file.writev(pieces).finally(() => file.close());
    return bytesWritten === pieces.reduce((sum, { length }) => sum + length, 0);
  } catch {
    return false;
  }
}

export type PageLink = ReturnType<typeof linkToPage>;
