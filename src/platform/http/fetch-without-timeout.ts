import { followWithinSite } from './follow-within-site';
import { watchNetworkChange } from './network-change';

interface Pool {
  agent: import('undici').Agent;
  /** Since the pool was last used. */
  hasNetworkChanged: () => boolean;
}

let pool: Pool | undefined;

/**
 * `fetch` without its timeout of five minutes, because a model may think longer and a server may be silent for hours. A
 * redirect is followed within the site only, because headers and body may hold a key or a whole conversation.
 */
export async function fetchWithoutTimeout(url: string | URL, init?: RequestInit): Promise<Response> {
  const { Agent } = await import('undici'); // lazy import: it would slow down the start of the program
  const newAgent = () => new Agent({ headersTimeout: 0, bodyTimeout: 0 });
  return followWithinSite(String(url), (address) => {
    const request: RequestInit = { ...init, redirect: 'manual' };
    return fetch(address, Object.assign(request, { dispatcher: currentAgent(newAgent) }));
  });
}

/**
 * The connection pool, a new one after the computer has changed its network or was suspended. Connections from before may
 * be dead without a sign of it, and a request would wait for its answer until its caller gives up.
 */
function currentAgent(newAgent: () => import('undici').Agent): import('undici').Agent {
  const isStale = pool?.hasNetworkChanged();
  if (isStale) void pool?.agent.close(); // lets the requests end that are under way
  const agent = pool && !isStale ? pool.agent : newAgent();
  pool = { agent, hasNetworkChanged: watchNetworkChange() };
  return agent;
}
