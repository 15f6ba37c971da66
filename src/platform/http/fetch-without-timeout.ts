import type { Agent } from 'undici';

import { followWithinSite } from './follow-within-site';

let agent: Promise<Agent> | undefined;

/**
 * `fetch` without its timeout of five minutes, because a model may think longer and a server may be silent for hours. A
 * redirect is followed within the site only, because headers and body may hold a key or a whole conversation.
 */
export async function fetchWithoutTimeout(url: string | URL, init?: RequestInit): Promise<Response> {
  // Lazy import: it would slow down the start of the program.
  agent ??= import('undici').then(({ Agent }) => new Agent({ headersTimeout: 0, bodyTimeout: 0 }));
  const request: RequestInit = { ...init, redirect: 'manual' };
  Object.assign(request, { dispatcher: await agent });
  return followWithinSite(String(url), (address) => fetch(address, request));
}
