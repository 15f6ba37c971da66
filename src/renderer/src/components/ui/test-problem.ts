import { type Failure, FAILURES, findFailure, isFailure } from '../../../../shared/failures';
import type { TEST_PROBLEMS } from '../settings/texts/test-problems';

/** Signs of a problem in the message of a failed connection test; the first matching row applies. */
const SIGNS: [problem: keyof typeof TEST_PROBLEMS.en, sign: RegExp, ...failures: Failure[]][] = [
  ['key', /HTTP (401|403)|Auth failed|api key not valid/i, FAILURES.impossibleKey, FAILURES.impossibleHeader],
  ['limit', /HTTP (402|429)/],
  ['server', /HTTP 5\d\d/],
  ['scheme', /unknown scheme|Invalid URL$/, FAILURES.invalidAddress],
  [
    'path',
    /HTTP (404|405|410)|bad port|Redirected/,
    FAILURES.noModelList,
    FAILURES.pageForModel,
    FAILURES.speechIsWebPage,
  ],
  ['vector', /(?!)/, FAILURES.noVector],
  ['secure', /SSL|certificate/],
  ['name', /ENOTFOUND/],
  [
    'connection',
    /ECONN|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|TIMEDOUT|Timeout|closed/,
    FAILURES.noAnswerInTime,
    FAILURES.embeddingTooSlow,
    FAILURES.embeddingUnreachable,
  ],
];

/** Undefined when the message has to speak for itself. */
export function testProblem(message: string) {
  const refusal = findFailure(message.replace(/^Error: /, ''));
  const said = refusal?.row === FAILURES.embeddingRefused ? `HTTP ${refusal.values.reason}` : message;
  return SIGNS.find(([, sign, ...failures]) => sign.test(said) || isFailure(said, ...failures))?.[0];
}
