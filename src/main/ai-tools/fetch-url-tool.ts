/*
 * Lets the model fetch a web page as markdown, and leaves the work to executeFetchUrl. The search
 * settings are read anew for each call, so a change in them applies to the next one.
 */
import { Type } from 'typebox';

import { FAILURES } from '../../shared/failures';
import { getSearchConfig } from '../settings/config-store';
import { executeFetchUrl } from '../web-search/fetch-service';
import { defineTool } from './define-tool';
import { isNamed } from './is-named';
import { providerRequest } from './provider-request';

export const fetchUrlTool = defineTool({
  name: 'fetch_url',
  label: 'Fetch URL',
  description:
    'Fetch a URL and extract its content as markdown. Works out of the box using built-in extraction (no provider needed). For enhanced extraction (e.g. Jina smart reader), load the provider Skill first and pass the request parameter.',
  parameters: Type.Object({
    url: Type.String({ description: 'The URL to fetch' }),
    provider: Type.Optional(
      Type.String({
        description: 'Provider id (e.g. jina, bocha). Uses built-in extraction when omitted.',
      }),
    ),
    request: Type.Optional(
      providerRequest(
        "The HTTP request from the provider Skill: { url, method, headers }. When given, the provider's fetch endpoint is used instead of built-in extraction.",
      ),
    ),
  }),
  parallel: true,
  // A request with a url is never harmless, whatever the question says. One without a url, such as
  // {}, counts like none, and then isNamed decides by the address and the question.
  isHarmless: ({ url, request }, question) => !request?.url && isNamed(url, question), // small models send an empty one
  failure: FAILURES.fetchFailed,
  // The default makes sure that the service gets an object even when no request was sent.
  run: ({ url, provider, request = {} }, signal) =>
    executeFetchUrl(url, provider, request, getSearchConfig(), signal),
});
