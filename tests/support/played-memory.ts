/*
 * Runs the memory system inside the test's own process, with requests answered directly and
 * embeddings served by a local HTTP server. A test that wants vectors calls playEmbeddings first,
 * which stores a provider and its models, and then passes one of their ids to openMemory. The
 * settings, the vault path and the open database belong to the whole process, so what openMemory
 * returns always reads from the memory that is open at that moment.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { onTestFinished } from 'vitest';

import { answerRequest } from '../../src/main/ipc/handle';
import { registerMemoryHandlers, registerVectorMemoryHandlers } from '../../src/main/memory/handlers';
import { getMemorySystemConfig, setMemorySystemConfig } from '../../src/main/memory/memory-settings';
import { memoryReady, startMemory } from '../../src/main/memory/memory-system';
import { getMemoryDb, getMemoryEntry, type MemoryDb } from '../../src/main/memory/store/memory-db';
import { saveModels, saveProviders } from '../../src/main/settings/config-store';
import { setVaultPath } from '../../src/main/vault/current-vault';
import type { DesktopWindow } from '../../src/platform/desktop/types';
import { listNotes } from '../../src/platform/files';
import type { RequestChannel } from '../../src/shared/channel';
import type { MemoryEntry, MemoryItem } from '../../src/shared/types/memory';
import type { ModelConfig } from '../../src/shared/types/settings';
import { makeVault } from './make-vault';
import { embed } from './model/embeddings';
import { type PlayedAnswer, playServer } from './played-server';

// The handlers are registered once, on import, so they are in place before a test can call ask.
registerMemoryHandlers();
registerVectorMemoryHandlers();

export const MEMORY_FOLDER = '🧠 Memory';

/** Sends a request as a window does. */
export const ask = <Args extends unknown[], Answer>(
  channel: RequestChannel<Args, Answer>,
  ...args: Args
): Promise<Answer> => answerRequest({} as DesktopWindow, channel, args) as Promise<Answer>;

/**
 * The id is what the settings use, while the endpoint sees modelId: "short" is asked for as
 * "endpoint-short", the name that playEmbeddings compares with.
 */
const embedding = (id: string, changes: Partial<ModelConfig> = {}): ModelConfig => ({
  id,
  providerId: 'embedder',
  modelId: `endpoint-${id}`,
  name: id,
  role: 'secondary',
  isDefault: false,
  kind: 'embedding',
  ...changes,
});

interface PlayedEmbeddings {
  /** What was asked, oldest first. */
  texts: string[];
  /** In place of a vector. */
  answer?: PlayedAnswer;
  /** Texts that are too long for the model. */
  refused?: RegExp;
  /** The length of the vectors. */
  dimensions?: number;
  /** No answer comes before this. */
  hold?: Promise<unknown>;
}

/** An embedding endpoint with the models "words" (256 numbers), "twin" (the same) and "short" (8), in the settings. */
export async function playEmbeddings() {
  // The server reads this object on each request and the caller gets the same object back, so a
  // test can set answer, refused or hold later and the next request follows it.
  const endpoint: PlayedEmbeddings = { texts: [] };
  const server = await playServer(async ({ body }) => {
    const request = JSON.parse(body) as { model: string; input: string };
    // Recorded before the hold is awaited, so a test can see that a request has arrived while its
    // answer is still kept back.
    endpoint.texts.push(request.input);
    // A length set by the test wins over the one that belongs to the model. It is read before the
    // hold, so a change during the wait only affects later requests.
    const dimensions = endpoint.dimensions ?? (request.model === 'endpoint-short' ? 8 : 256);
    await endpoint.hold;
    // A refusal comes before a set answer. The pattern should not have the g flag, with which
    // test() would remember its position from one request to the next.
    if (endpoint.refused?.test(request.input)) return { status: 400, body: 'too many tokens' };
    return endpoint.answer ?? { body: JSON.stringify(embed({ ...request, dimensions })) };
  });
  const provider = { name: '', apiKey: 'key-0123456789\n', enabled: true, createdAt: 0 };
  // The slashes and the space at the end, like the line break after the key, make the program work
  // with untidy settings; the tidy address is in server.address.
  saveProviders([{ ...provider, id: 'embedder', baseURL: `${server.address}/v1// ` }]);
  saveModels([embedding('words'), embedding('twin'), embedding('short')]);
  return Object.assign(endpoint, { server });
}

/** Opens the memory of a vault, switched on with this model; without one nothing is embedded. */
export async function openMemory(embeddingModelId = '', vault = makeVault()) {
  setMemorySystemConfig({ ...getMemorySystemConfig(), enabled: true, embeddingModelId });
  setVaultPath(vault);
  let stop = startMemory(vault);
  // The arrow function looks up stop when the test ends, so after a reopen it stops the memory
  // started last, not the first one.
  onTestFinished(() => stop());
  await memoryReady();
  const folder = join(vault, MEMORY_FOLDER);
  return {
    vault,
    folder,
    // Looked up on each access, because reopen can put another database in place; a reference kept
    // from before may be stale.
    get db(): MemoryDb {
      const db = getMemoryDb();
      if (!db) throw new Error('The memory is not open');
      return db;
    },
    // Goes through this.db, so it has to be called on the returned object and not taken out of it.
    entry(id: string): MemoryEntry | null {
      return getMemoryEntry(this.db, id);
    },
    notes: () => listNotes(folder).toSorted(),
    read: (name: string) => readFileSync(join(folder, name), 'utf8'),
    close: () => stop(),
    // The callback runs while the memory is stopped, which is the moment to change files behind
    // its back; the new start waits until it has finished.
    async reopen(meanwhile: () => unknown = () => {}) {
      await stop();
      await meanwhile();
      stop = startMemory(vault);
      await memoryReady();
    },
  };
}

export const memoryItem = (id: string, content: string, changes: Partial<MemoryItem> = {}): MemoryItem => ({
  id,
  content,
  category: 'general',
  source: 'user',
  createdAt: 1000,
  updatedAt: 1000,
  enabled: true,
  ...changes,
});
