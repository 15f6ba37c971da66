import { hideSecrets, RequestTimeout, sendRequest, shortReason } from '../../../platform/http';
import { startOf } from '../../../shared/cut-text';
import { KNOWN_EMBEDDING_MODELS } from '../../../shared/embedding-models';
import { FAILURES, errorOf } from '../../../shared/failures';
import type { ModelConfig } from '../../../shared/types/settings';
import { isRecord, messageOf, tryTo } from '../../../shared/values';
import { findEmbeddingModel } from '../../model/choose-model';
import { getModels, getProviderById, saveModels } from '../../settings/config-store';
import { toDims } from '../store/dims-migration';

export interface EmbeddingAccess {
  baseURL: string;
  apiKey: string;
  /** The endpoint's name of the model. Vectors of different models cannot be compared. */
  model: string;
  dims: number | null;
}

export const EMBED_TIMEOUT_MS = 15_000;
const PROBE_TEXT = '维度探测';
/** Endpoints refuse more than about 8,000 tokens. */
const MAX_TEXT_CHARS = 4000;
/** Applies to all texts, however short. */
const RATE_LIMITED = 429;

/** The endpoint answered, but not with a vector. The next text may still succeed. */
export class EmbeddingRefused extends Error {}

export function resolveEmbeddingProvider(modelId: string): EmbeddingAccess {
  const model = requireModel(modelId);
  const provider = getProviderById(model.providerId);
  if (!provider) throw errorOf(FAILURES.noEmbeddingProvider, { id: model.providerId });
  return {
    baseURL: provider.baseURL || '',
    apiKey: provider.apiKey || '',
    model: model.modelId,
    dims: toDims(model.embeddingDims) ?? KNOWN_EMBEDDING_MODELS[model.modelId]?.dims ?? null,
  };
}

/** The dimension of the model. Sends a request only when it is unknown, and caches the result in the settings. */
export async function probeAndCacheDims(modelId: string): Promise<number> {
  const model = requireModel(modelId);
  const known = KNOWN_EMBEDDING_MODELS[model.modelId]?.dims ?? toDims(model.embeddingDims);
  return known ?? measureDims(modelId);
}

/** Measures the dimension with a request, and caches it in the settings. */
export async function measureDims(modelId: string, signal?: AbortSignal): Promise<number> {
  const { length } = await embedOne(PROBE_TEXT, modelId, signal);
  const dims = toDims(length);
  if (dims === null) throw new Error(`A vector of ${length} numbers is too long`);
  if (resolveEmbeddingProvider(modelId).dims !== dims) {
    const models = getModels(); // read again, because the settings may have changed during the request
    saveModels(models.map((model) => (model.id === modelId ? { ...model, embeddingDims: dims } : model)));
  }
  return dims;
}

/** Embeds a text, truncated to what endpoints accept. */
export const embedText = (text: string, modelId: string, signal?: AbortSignal): Promise<number[]> =>
  embedOne(startOf(text, MAX_TEXT_CHARS), modelId, signal);

export async function embedOne(text: string, modelId: string, signal?: AbortSignal): Promise<number[]> {
  const { baseURL, apiKey, model } = resolveEmbeddingProvider(modelId);
  const url = `${baseURL.trim().replace(/\/+$/, '')}/embeddings`;
  const key = apiKey.trim();
  const withoutKey = (text: string) => hideSecrets(text, [key]); // some endpoints quote the rejected key
  const answer = await sendRequest(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${key}` },
    body: JSON.stringify({ model, input: text }),
    timeoutMs: EMBED_TIMEOUT_MS,
    signal,
  }).catch((error: unknown) => {
    if (signal?.aborted) throw error;
    if (!(error instanceof RequestTimeout)) {
      throw errorOf(FAILURES.embeddingUnreachable, { reason: withoutKey(messageOf(error)) });
    }
    throw errorOf(FAILURES.embeddingTooSlow, { n: EMBED_TIMEOUT_MS / 1000, url });
  });
  if (answer.ok) return readEmbedding(answer.text());
  const status = `embedding 请求失败 ${answer.status} ${answer.statusText}`;
  const body = shortReason(withoutKey(answer.text()));
  const problem = body ? `${status}: ${body}` : status;
  throw answer.status === RATE_LIMITED ? new Error(problem) : new EmbeddingRefused(problem);
}

/** Redacts API keys in error messages for a window. */
export const maskKeys = (text: string): string => text.replace(/sk-[\w-]+/g, 'sk-***');

/** Validates the vector: with a single invalid number, every distance is null and random memories rank first. */
function readEmbedding(json: string): number[] {
  const answer = tryTo((): unknown => JSON.parse(json));
  const first: unknown = isRecord(answer) && Array.isArray(answer.data) ? answer.data[0] : undefined;
  const embedding: unknown = isRecord(first) ? first.embedding : undefined;
  const isVector =
    Array.isArray(embedding) &&
    embedding.every((value) => typeof value === 'number' && Number.isFinite(Math.fround(value))) &&
    embedding.some((value) => Math.fround(value) !== 0);
  if (!isVector) throw new EmbeddingRefused(FAILURES.noVector.text);
  return embedding;
}

function requireModel(modelId: string): ModelConfig {
  const model = findEmbeddingModel(modelId);
  if (!model) throw errorOf(FAILURES.noEmbeddingModel, { id: modelId });
  return model;
}
