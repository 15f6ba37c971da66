import { failureMessage, followWithinSite, hideSecrets, shortReason } from '../../platform/http';
import { checkedKey } from '../../platform/llm';
import { FAILURES, textOf } from '../../shared/failures';
import { startStopwatch } from '../../shared/stopwatch';
import type { FetchedModelInfo, ProviderTestResult } from '../../shared/types/settings';
import { isRecord } from '../../shared/values';
import { log } from '../logging/logger';

const logger = log.scope('provider-service');
const TIMEOUT_MS = 15_000;

/**
 * Tests whether an endpoint responds and accepts the key. An error about the invalid model name proves both; a web page,
 * as of a proxy or a mistyped address, proves neither. Nor does "404 page not found" in plain text: that is how a model
 * server on this computer answers when "/v1" is missing.
 */
export async function testProvider(baseURL: string, apiKey: string): Promise<ProviderTestResult> {
  const elapsed = startStopwatch();
  try {
    const response = await ask(endpoint(baseURL, 'chat/completions'), apiKey, {
      method: 'POST',
      body: JSON.stringify({ model: 'test', messages: [{ role: 'user', content: 'hi' }], max_tokens: 1 }),
    });
    const latencyMs = elapsed();
    const isRefused = response.status === 401 || response.status === 403;
    if (isRefused || response.status === 400) {
      const body = hideSecrets(await response.text().catch(() => ''), [apiKey.trim()]);
      const reason = shortReason(body);
      if (isRefused || /api[ _-]?key/i.test(reason)) {
        const message = textOf(FAILURES.refusedAtTest, { status: response.status, reason });
        return { success: false, message };
      }
    }
    discardBody(response);
    const type = response.headers.get('content-type') ?? '';
    if (type.startsWith('text/html')) {
      const message = textOf(FAILURES.pageForModel, { status: response.status });
      return { success: false, message };
    }
    if (response.status === 404 && type.startsWith('text/plain')) {
      return { success: false, message: textOf(FAILURES.noModelHere, { status: 404 }) };
    }
    return { success: true, message: `Connected (${latencyMs}ms)`, latencyMs };
  } catch (error) {
    return { success: false, message: hideSecrets(failureMessage(error), [apiKey.trim()]) };
  }
}

/** The models that an endpoint lists; many endpoints list none. */
export async function fetchModels(baseURL: string, apiKey: string): Promise<FetchedModelInfo[]> {
  try {
    const response = await ask(endpoint(baseURL, 'models'), apiKey);
    if (!response.ok) {
      discardBody(response);
      logger.warn(`fetchModels: endpoint returned ${response.status}, provider may not support /models`);
      return [];
    }
    const body: unknown = await response.json();
    const entries: unknown = isRecord(body) && 'data' in body ? body.data : body;
    if (!Array.isArray(entries)) return [];
    const models = entries.map(modelInfo).filter((model) => model.id);
    return models.sort((a, b) => a.id.localeCompare(b.id));
  } catch (error) {
    logger.warn('fetchModels failed, provider may not support model listing:', error);
    return [];
  }
}

/** The key is checked first, because `fetch` quotes a header that it refuses, and the error is logged. */
function ask(address: string, apiKey: string, request: RequestInit = {}): Promise<Response> {
  const headers = {
    ...(apiKey.trim() && { Authorization: `Bearer ${checkedKey(apiKey)}` }),
    ...(request.body && { 'Content-Type': 'application/json' }),
  };
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  return followWithinSite(address, (url) => fetch(url, { ...request, headers, signal, redirect: 'manual' }));
}

const endpoint = (baseURL: string, path: string) => `${baseURL.trim().replace(/\/+$/, '')}/${path}`;

/** An unread response body would keep the connection open. */
function discardBody(response: Response): void {
  response.body?.cancel().catch(() => undefined);
}

function modelInfo(entry: Record<string, unknown>): FetchedModelInfo {
  const { id, name, context_length, max_context_length, context_window, architecture } = entry;
  const contextLength = [context_length, max_context_length, context_window].find(
    (length): length is number => typeof length === 'number' && length > 0,
  );
  const supportsVision = seesImages(architecture);
  return {
    id: asText(id),
    ...(asText(name) && { name: asText(name) }),
    ...(contextLength !== undefined && { contextLength }),
    ...(supportsVision !== undefined && { supportsVision }),
  };
}

const asText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

function seesImages(architecture: unknown): boolean | undefined {
  if (!isRecord(architecture)) return undefined;
  const { input_modalities: inputs, modality } = architecture;
  if (Array.isArray(inputs)) return inputs.includes('image');
  return typeof modality === 'string' && modality.includes('image') ? true : undefined;
}
