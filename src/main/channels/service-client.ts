import { failureMessage, hideSecrets, sendRequest } from '../../platform/http';
import { NEVER, startAgeing } from '../../shared/stopwatch';
import { parseRecord } from '../../shared/values';

const TIMEOUT_MS = 20_000;
/** Tokens are renewed this long before they lapse. */
const RENEW_EARLY_S = 300;
const DEFAULT_LIFETIME_S = 7200;

export interface ServiceRequest {
  method?: string;
  headers?: Record<string, string>;
  /** Sent as JSON. */
  body?: object;
}

export interface ServiceAnswer {
  status: number;
  /** Empty when the answer is no JSON record. */
  json: Record<string, unknown>;
}

export type ServiceClient = (address: string, request?: ServiceRequest) => Promise<ServiceAnswer>;

/** Sends requests to a platform's API. Errors never quote the secrets, which may be a part of the address. */
export function createServiceClient(secrets: string[]): ServiceClient {
  return async (address, { method = 'GET', headers, body } = {}) => {
    try {
      const answer = await sendRequest(address, {
        method,
        headers: { ...(body && { 'Content-Type': 'application/json' }), ...headers },
        body: body && JSON.stringify(body),
        timeoutMs: TIMEOUT_MS,
      });
      return { status: answer.status, json: parseRecord(hideSecrets(answer.text(), secrets)) ?? {} };
    } catch (error) {
      throw new Error(hideSecrets(failureMessage(error), secrets));
    }
  };
}

/** Caches an access token until shortly before it lapses. One that was refused is replaced at once. */
export function createTokenCache(
  request: () => Promise<{ token: unknown; lifetimeS: unknown; problem: string }>,
): (refused?: string) => Promise<string> {
  let cached = { token: '', age: NEVER, maxAgeMs: 0 };
  return async (refused = '') => {
    if (cached.token !== refused && cached.age() < cached.maxAgeMs) return cached.token;
    const { token, lifetimeS, problem } = await request();
    if (typeof token !== 'string' || !token) throw new Error(problem);
    const lifetime = typeof lifetimeS === 'number' ? lifetimeS : DEFAULT_LIFETIME_S;
    cached = { token, age: startAgeing(), maxAgeMs: (lifetime - RENEW_EARLY_S) * 1000 };
    return token;
  };
}

/** Requests a token to check the credentials. The result does not contain the cause of a failure. */
export async function checkToken(
  getToken: () => Promise<string>,
  problem: string,
): Promise<{ success: boolean; message: string }> {
  try {
    await getToken();
    return { success: true, message: 'ok' };
  } catch {
    return { success: false, message: problem };
  }
}
