import { hideSecrets, mayShareSecrets, sendRequest, validateUrl } from '../../platform/http';
import { startOf } from '../../shared/cut-text';
import type { SearchProviderConfig } from '../../shared/types/settings';
import { isRecord, textOr } from '../../shared/values';
import { log } from '../logging/logger';
import { buildAuthHeaders } from './search-providers';

const logger = log.scope('web-search');
const ERROR_LENGTH = 150;

/** What a model takes from the skill of a provider: `url`, `method`, `headers` and `body`. */
export type ProviderRequest = Record<string, unknown>;

export interface ProviderAnswer {
  text: string;
  contentType: string;
}

const DEFAULTS = {
  search: { defaultMethod: 'POST', timeoutMs: 15_000, title: '' },
  fetch: { defaultMethod: 'GET', timeoutMs: 30_000, title: 'FETCH ' },
};

/** Sends the model's request with the provider's API key, which the model never sees. Throws on an HTTP error. */
export async function askProvider(
  purpose: 'search' | 'fetch',
  provider: SearchProviderConfig,
  url: string,
  request: ProviderRequest,
): Promise<ProviderAnswer> {
  validateUrl(url);
  const { defaultMethod, timeoutMs, title } = DEFAULTS[purpose];
  const method = textOr(request.method, defaultMethod).toUpperCase();
  const headers = await headersFor(provider, url, request.headers);
  const isPlainFetch = purpose === 'fetch' && method === 'GET';
  if (isPlainFetch && headers['content-type'] === 'application/json') delete headers['content-type'];
  const takesBody = method !== 'GET' && method !== 'HEAD';
  const body = takesBody && isObject(request.body) ? JSON.stringify(request.body) : undefined;

  logger.debug(`${title}${method} ${hideSecrets(url, [provider.apiKey])} (provider: ${provider.id})`);
  const answer = await sendRequest(url, { method, headers, body, timeoutMs, guard: validateUrl });
  const text = hideSecrets(answer.text(), [provider.apiKey]);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}: ${sanitizeErrorMessage(text)}`);
  return { text, contentType: answer.contentType };
}

const isObject = (value: unknown) => typeof value === 'object' && value !== null;

/** Adds the API key only for the provider's own site: the model chooses the URL, and could leak the key elsewhere. */
async function headersFor(provider: SearchProviderConfig, url: string, own: unknown) {
  const { baseURL } = provider;
  const isOwnSite = URL.canParse(baseURL) && (await mayShareSecrets(new URL(baseURL), new URL(url)));
  const defaults = isOwnSite ? buildAuthHeaders(provider) : { 'Content-Type': 'application/json' };
  const headers = [...Object.entries(defaults), ...Object.entries(isRecord(own) ? own : {})];
  return Object.fromEntries(headers.map(([name, value]) => [name.toLowerCase(), String(value)]));
}

/** What a provider says about a failed request, without the secrets that it may quote. */
export function sanitizeErrorMessage(text: string): string {
  const safe = startOf(text, 10_000)
    .replace(/[Aa]uthorization.*?(?:Bearer|Basic)\s+\S+/g, '[REDACTED]')
    .replace(/(?:api[_-]?key|token|secret)["\s:=]+\S{8,}/gi, '[REDACTED]')
    .replace(/sk-[\w-]{20,}/g, '[REDACTED]');
  return startOf(safe, ERROR_LENGTH);
}
