import { randomUUID } from 'node:crypto';
import { mkdir, open, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { GrowingStreams, PAGE_GLOBALS, type ToPage, packPieces } from '../../shared/wire';
import type { DevtoolsSession } from './devtools-pipe';
import type { Growth } from './types';

/** From this size on a file is faster than the pipe, which manages about 10 MB a second. */
const LARGE = 40_000;
const LARGEST_BATCH = 250_000;
/** Above this, a page that takes nothing in gets only the latest of its growing records. */
const PATIENCE = 20_000_000;

interface Parcel {
  pieces: string[];
  size: number;
  goesAsFile: boolean;
  /** The growing record that it belongs to. */
  stream?: string;
}

export interface ParcelOptions {
  /** Where the files lie for the moment in which the page takes them. */
  parcelFolder: string;
  /** Whether what travels on this channel may lie in a file. Never for secrets. */
  mayTouchDisk: (channel: string) => boolean;
}

type RemoteObject = { result: { objectId: string } };

/**
 * The main process's end of the way to one loaded page. Everything arrives in the order in which it was sent. One
 * delivery is under way at a time; what comes meanwhile travels together with the next.
 */
export function linkToPage(session: DevtoolsSession, contextId: number, options: ParcelOptions) {
  const waiting: Parcel[] = [];
  const growing = new GrowingStreams<boolean>(); // true where the page has the latest to build on
  let waitingSize = 0;
  let state: 'idle' | 'delivering' | 'gone' = 'idle';
  let input: string | undefined; // the page's file input
  let canTakeFiles = true; // a browser that lives in a container of its own may not see them

  const receiver = session
    .send<RemoteObject>('Runtime.evaluate', { contextId, expression: PAGE_GLOBALS.receiver })
    .then(({ result }) => result.objectId);
  receiver.catch(() => {}); // the page has gone: whoever needs it finds out

  const callPage = async <Answer>(body: string, values: unknown[], options: object = {}) =>
    session.send<Answer>('Runtime.callFunctionOn', {
      objectId: await receiver,
      functionDeclaration: `function (...values) { ${body} }`,
      arguments: values.map((value) => ({ value })),
      ...options,
    });

  /** A large message goes as a file when it belongs to a channel whose content may. */
  function send(message: ToPage, channel?: string, stream?: string): void {
    if (state === 'gone') return;
    const pieces = packPieces(message);
    const size = pieces.reduce((sum, piece) => sum + piece.length, 0);
    const goesAsFile = size >= LARGE && channel !== undefined && options.mayTouchDisk(channel);
    if (message[0] === 'snapshot' && waitingSize > PATIENCE) dropOlder(stream);
    waiting.push({ pieces, size, goesAsFile, stream });
    waitingSize += size;
    if (state === 'idle') void deliverAll();
  }

  function dropOlder(stream: string | undefined): void {
    const kept = waiting.filter((parcel) => parcel.stream !== stream);
    waiting.splice(0, waiting.length, ...kept);
    waitingSize = kept.reduce((sum, { size }) => sum + size, 0);
  }

  async function deliverAll(): Promise<void> {
    state = 'delivering';
    try {
      await Promise.resolve(); // what is sent in one go travels in one go
      while (waiting.length > 0) await deliver(takeBatch());
      state = 'idle';
    } catch {
      state = 'gone'; // only a page that has gone refuses
      waiting.length = 0;
    }
  }

  /** One file, or all that waits before the next one. */
  function takeBatch(): Parcel[] {
    let batchSize = 0;
    let count = 0;
    for (const { size, goesAsFile } of waiting) {
      batchSize += size;
      if (count > 0 && (goesAsFile || batchSize > LARGEST_BATCH)) break;
      count++;
      if (goesAsFile) break;
    }
    const batch = waiting.splice(0, count);
    for (const { size } of batch) waitingSize -= size;
    return batch;
  }

  async function deliver(batch: Parcel[]): Promise<void> {
    const [first] = batch;
    if (first?.goesAsFile && canTakeFiles && (await deliverAsFile(first.pieces))) return;
    await callPage(
      'for (const pieces of values) this.receive(pieces)',
      batch.map(({ pieces }) => pieces),
    );
  }

  async function deliverAsFile(pieces: string[]): Promise<boolean> {
    const file = join(options.parcelFolder, randomUUID());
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
      growing.set(key, false); // and so it stays when the payload cannot be packed
      if (canGrow) send(['growth', key, growth.path, growth.added], channel, key);
      else send(['snapshot', key, channel, payload], channel, key);
      growing.set(key, true);
    },
    /** Where the file lies that the page has just put down under this number; empty when it lies nowhere. */
    async findDroppedFile(id: number): Promise<string> {
      const { result: file } = await callPage<RemoteObject>('return this.takeDropped(values[0])', [id]);
      const { path } = await session.send<{ path: string }>('DOM.getFileInfo', { objectId: file.objectId });
      session.tell('Runtime.releaseObject', { objectId: file.objectId });
      return path;
    },
  };
}

/** False when the disk is full, which keeps no answer from a page: the pipe takes it, too. */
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
