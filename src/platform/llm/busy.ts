import { ageOf, startStopwatch, type Stopwatch } from '../../shared/stopwatch';
import { messageOf } from '../../shared/values';
import { isConnectionLost, isUnreachable } from './connection';

/** Some local servers refuse a request with it that they will always refuse, so it is sent only once more. */
const INTERNAL_ERROR = 500;
/**
 * "Too many requests", an overload, a gateway whose server is restarting or too slow, and codes of single vendors for an
 * overload and two limits per minute.
 */
const BUSY = [429, INTERNAL_ERROR, 502, 503, 504, 520, 521, 522, 523, 524, 529, 1002, 1039];
/** For somebody who has just asked, and wants to know what is wrong. */
const PATIENCE_MS = 90_000;
const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 60_000;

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

/**
 * The pauses before the retries of one model call. They double, and each is shortened at random: calls that were refused
 * together would be refused together again. The time that an endpoint names comes on top. The last retry begins within the
 * limit, counted from the first failure: a gateway may take minutes to give up, and is asked again all the same.
 */
export class Patience {
  #longestMs = FIRST_PAUSE_MS;
  #sinceFailure?: Stopwatch;
  #hasBroken = false;

  constructor(private readonly limitMs?: number) {}

  /** Undefined when the failure is final, or the time is used up. */
  pauseAfter(failure: unknown): number | undefined {
    const busy = failure instanceof EndpointBusy ? failure : undefined;
    const isOffline = this.limitMs !== undefined && isUnreachable(messageOf(failure));
    if (!busy && !isOffline && !isConnectionLost(failure)) return undefined;
    if (busy?.isRepeatedOnce && this.#hasBroken) return undefined;
    this.#hasBroken ||= busy?.isRepeatedOnce === true;
    const pauseMs = (busy?.retryAfterMs ?? 0) + this.#longestMs * Math.random();
    this.#longestMs = Math.min(this.#longestMs * 2, LONGEST_PAUSE_MS);
    this.#sinceFailure ??= startStopwatch();
    return this.#sinceFailure() + pauseMs < (this.limitMs ?? PATIENCE_MS) ? pauseMs : undefined;
  }
}
