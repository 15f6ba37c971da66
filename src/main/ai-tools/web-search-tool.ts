/*
 * Defines the tool through which the model searches the web. Each call reads the search settings
 * afresh, then either passes the query, provider and request on to the search service or returns a
 * fixed error object, so a provider added in the settings counts from the next call on.
 */
import { Type } from 'typebox';

import { FAILURES } from '../../shared/failures';
import { getSearchConfig } from '../settings/config-store';
import { executeWebSearch, isSearchReady } from '../web-search/web-search-service';
import { defineTool } from './define-tool';
import { providerRequest } from './provider-request';

export const webSearchTool = defineTool({
  name: 'web_search',
  label: 'Web Search',
  description:
    'Generic HTTP proxy for web search. You MUST load the provider Skill first to get the API endpoint URL. Requires request.url (from Skill) to work. Returns normalized search results.',
  parameters: Type.Object({
    query: Type.String({ description: 'Search query' }),
    provider: Type.Optional(
      Type.String({
        description: 'Provider id (e.g. bocha, exa, brave). Uses the default provider when omitted.',
      }),
    ),
    request: providerRequest(
      'REQUIRED: the HTTP request from the provider Skill, exactly as described there: { url, method, body } and, where needed, headers. The API key is added for you.',
    ),
  }),
  parallel: true,
  failure: FAILURES.searchFailed,
  async run({ query, provider, request }) {
    const config = getSearchConfig();
    // A missing setup is an ordinary result and not an exception, so the model gets a message that
    // it can pass on to the user. The constant stands further down, which works because it is read
    // when run is called.
    return isSearchReady(config) ? executeWebSearch(query, provider, request, config) : NOT_CONFIGURED;
  },
});

const NOT_CONFIGURED = {
  error: 'NOT_CONFIGURED',
  message:
    'Web search not configured. Please guide the user to Settings → Search to add a provider and API Key.',
};
