import { validateUrl } from '../../platform/http';
import { leaveOutMiddle } from '../../shared/cut-text';
import type { SearchConfig, SearchProviderConfig } from '../../shared/types/settings';
import { isRecord } from '../../shared/values';
import { loadArticle } from '../capture/load-article';
import { log } from '../logging/logger';
import { askProvider, type ProviderRequest } from './ask-provider';
import { getOrderedProviders, runFallback } from './provider-fallback';
import { asText } from './search-results';

const logger = log.scope('web-search');
/** Hundreds of comments may stand between the text beside the article and the footer. */
const LONGEST_REST = 8000;

export interface FetchUrlAnswer {
  tool: 'fetch_url';
  /** "builtin", or the id of a provider. */
  provider: string;
  url: string;
  title: string;
  /** Markdown, or whatever text the provider made of the page. */
  content: string;
  wordCount: number;
}

/** Fetches a page through a provider when the model sent a request for it, otherwise with the built-in extraction. */
export async function executeFetchUrl(
  url: string,
  providerId: string | undefined,
  request: ProviderRequest,
  config: SearchConfig,
  signal?: AbortSignal,
): Promise<FetchUrlAnswer> {
  validateUrl(url);
  const providers = getOrderedProviders(config);
  if (!request.url || providers.length === 0) return executeBuiltinFetch(url, signal);
  const fetchThrough = (provider: SearchProviderConfig) => executeSingleFetch(provider, url, request);
  const named = providers.find(({ id }) => id === providerId);
  return named ? fetchThrough(named) : runFallback(providers, request.url, 'Fetch', fetchThrough);
}

/** SSRF protection: `validateUrl` also checks redirects, because a page may redirect to an internal address. */
async function executeBuiltinFetch(url: string, signal?: AbortSignal): Promise<FetchUrlAnswer> {
  logger.debug(`Builtin fetch: ${url}`);
  const { title, markdown, rest, wordCount } = await loadArticle(url, { guard: validateUrl, signal });
  const content = rest
    ? `${markdown}\n\n---\n\nElsewhere on the page:\n\n${leaveOutMiddle(rest, LONGEST_REST)}`
    : markdown;
  return { tool: 'fetch_url', provider: 'builtin', url, title, content, wordCount };
}

async function executeSingleFetch(
  provider: SearchProviderConfig,
  url: string,
  request: ProviderRequest,
): Promise<FetchUrlAnswer> {
  if (typeof request.url !== 'string') {
    throw new Error(
      `fetch_url requires request.url for provider ${provider.id}. Load the provider Skill to learn the correct fetch endpoint.`,
    );
  }
  const { text, contentType } = await askProvider('fetch', provider, request.url, request);
  const page = contentType.includes('application/json') ? readJsonPage(text) : readTextPage(text);
  const title = page.title ?? new URL(url).hostname;
  const wordCount = page.content.split(/\s+/).length;
  return { tool: 'fetch_url', provider: provider.id, url, title, content: page.content, wordCount };
}

interface Page {
  title?: string;
  content: string;
}

function readJsonPage(text: string): Page {
  const answer: unknown = JSON.parse(text);
  const page = isRecord(answer) ? answer : {};
  const title = page.title ?? page.name;
  return {
    title: title === undefined || title === null ? undefined : asText(title),
    content: asText(page.content ?? page.text ?? page.markdown ?? answer),
  };
}

const readTextPage = (text: string): Page => ({
  title: /^#[^\S\n]+(\S.*)$/m.exec(text)?.[1]?.trim(),
  content: text,
});
