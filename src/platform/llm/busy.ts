import { setTimeout as delay } from 'node:timers/promises';

import { ageOf } from '../../shared/stopwatch';
import { isConnectionLost, type Watchdog } from './connection';

/** Some local servers refuse a request with it that they will always refuse, so it is sent only once more. */
const INTERNAL_ERROR = 500;
/**
 * "Too many requests", an overload, a gateway whose server is restarting or too slow, and codes of single vendors for an
 * overload and two limits per minute.
 */
const BUSY = [429, INTERNAL_ERROR, 502, 503, 504, 520, 521, 522, 523, 524, 529, 1002, 1039];
/** Waits before each retry, where the endpoint names no time. */
const WAITS_MS = [2000, 8000, 20_000];
const MAX_TOTAL_MS = 60_000;

/** The endpoint refuses a request only for now, so the same request may succeed later. */
export class EndpointBusy extends Error {
  constructor(
    message: string,
    /** When the endpoint wants to be asked again, if it says so. */
    readonly retryAfterMs?: number,
    readonly isRepeatedOnce = false,
  ) {
    super(message);
  }
}

/** The error for a refused request; `refusal` is what the endpoint answered. */
export function refusalError(message: string, status: unknown, refusal: string, headers?: Headers): Error {
  if (!BUSY.includes(Number(status))) return new Error(message);
  const retryAfterMs = timeInHeader(headers) ?? timeInText(refusal);
  const isOutOfCredit = /insufficient|billing|credit|balance|余额|欠费/i.test(refusal); // waiting does not help
  return isOutOfCredit && retryAfterMs === undefined
    ? new Error(message)
    : new EndpointBusy(message, retryAfterMs, Number(status) === INTERNAL_ERROR);
}

function timeInHeader(headers?: Headers): number | undefined {
  const value = headers?.get('retry-after');
  if (!value) return undefined;
  const seconds = Number(value);
  const time = Number.isNaN(seconds) ? -ageOf(Date.parse(value)) : seconds * 1000;
  return Number.isNaN(time) ? undefined : Math.max(time, 0);
}

const NAMED_TIME =
  /(?:retryDelay"?\s*:\s*"|(?:retry|again) (?:in|after) )((?:[\d.]+\s*(?:ms|[hms])[a-z]*\s*)+)/i;
const UNIT_MS: Record<string, number> = { ms: 1, s: 1000, m: 60_000, h: 3_600_000 };

/** Some endpoints name the time only in their message, e.g. "try again in 7.5s", "in 1m12s" or "retry after 5 minutes". */
function timeInText(refusal: string): number | undefined {
  const [, named] = NAMED_TIME.exec(refusal) ?? [];
  if (named === undefined) return undefined;
  const parts = named.matchAll(/([\d.]+)\s*(ms|[hms])/gi);
  return Array.from(
    parts,
    ([, number, unit = '']) => Number(number) * (UNIT_MS[unit.toLowerCase()] ?? 0),
  ).reduce((sum, part) => sum + part, 0);
}

/** Retries of one model call whose endpoint is busy or whose connection was lost: at most three, with a minute of waiting. */
export class Patience {
  readonly #waits: number[];
  #waitedMs = 0;
  #hasBroken = false;

  constructor(waitsMs: readonly number[] = WAITS_MS) {
    this.#waits = [...waitsMs];
  }

  /** Waits as long as the endpoint asks for. Returns false when the error is final. Rejects when the call is aborted. */
  async waitAfter(error: unknown, watchdog: Watchdog): Promise<boolean> {
    const reason: unknown = watchdog.signal.aborted ? watchdog.signal.reason : error;
    const busy = reason instanceof EndpointBusy ? reason : undefined;
    const wait = this.#waits.shift();
    if (wait === undefined || !(busy || isConnectionLost(reason))) return false;
    if (busy?.isRepeatedOnce && this.#hasBroken) return false;
    this.#hasBroken ||= busy?.isRepeatedOnce === true;
    const waitMs = busy?.retryAfterMs ?? wait;
    this.#waitedMs += waitMs; // without the time of the request: a gateway gives up after minutes
    if (this.#waitedMs > MAX_TOTAL_MS) return false;
    watchdog.renew();
    await delay(waitMs, undefined, { signal: watchdog.signal });
    return true;
  }
}
