/*
 * Runs a web search for the model: it picks the provider, sends the request that the model
 * composed and turns the JSON answer into a short list of hits. A named provider is asked alone;
 * otherwise runFallback calls the same search function for one provider after the other.
 */
import type { SearchConfig, SearchProviderConfig } from '../../shared/types/settings';
import { askProvider, type ProviderRequest } from './ask-provider';
import { getOrderedProviders, runFallback } from './provider-fallback';
import { readSearchResults, type SearchResultItem } from './search-results';

export interface WebSearchAnswer {
  tool: 'web_search';
  provider: string;
  query: string;
  results: SearchResultItem[];
}

/**
 * A missing config and one with only disabled providers both count as not ready.
 */
export const isSearchReady = (config: SearchConfig | undefined): boolean =>
  config?.providers.some(({ enabled }) => enabled) ?? false;

/** Sends the request through the named provider, or else through those of its site until one answers. */
export async function executeWebSearch(
  query: string,
  providerId: string | undefined,
  request: ProviderRequest,
  config: SearchConfig,
): Promise<WebSearchAnswer> {
  const providers = getOrderedProviders(config);
  if (providers.length === 0) {
    throw new Error('No search providers configured. Add a provider in Settings.');
  }
  const search = async (provider: SearchProviderConfig): Promise<WebSearchAnswer> => {
    // Text that is not JSON and a refused search both throw in here, so runFallback treats them
    // like a failed request and goes on.
    const results = readSearchResults(await searchThrough(provider, request));
    return { tool: 'web_search', provider: provider.id, query, results };
  };
  // Only enabled providers are searched, so an unknown or disabled name leads to the fallback, not
  // to an error.
  const named = providers.find(({ id }) => id === providerId);
  return named ? search(named) : runFallback(providers, request.url, 'Search', search);
}

async function searchThrough(provider: SearchProviderConfig, request: ProviderRequest): Promise<unknown> {
  const { url } = request;
  if (typeof url !== 'string' || !url) {
    throw new Error(
      'No request.url provided. Load the provider Skill first to learn the correct API endpoint.',
    );
  }
  const { text } = await askProvider('search', provider, url, request);
  return JSON.parse(text);
}
