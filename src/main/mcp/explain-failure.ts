import { failureMessage, hideSecrets, shortReason } from '../../platform/http';
import { FAILURES, textOf } from '../../shared/failures';
import { isRecord } from '../../shared/values';

/** What the protocol library puts in front of the cause. */
const PREFIXES = /^(?:(?:Streamable HTTP error|SSE error|TypeError|fetch failed): )+/;
const REFUSAL = /^(?:Error POSTing to endpoint(?: \(HTTP (\d+)\))?: ([^]*)|Non-200 status code \((\d+)\))$/;

/** Why a server cannot be reached, or refuses: in its own words, but without JSON, markup and secrets. */
export function explainFailure(error: unknown, secrets: string[]): string {
  const message = hideSecrets(failureMessage(error), secrets).replace(PREFIXES, '');
  const refusal = REFUSAL.exec(message);
  const [, ofPost, answer = '', ofStream] = refusal ?? [];
  const status = ofPost ?? ofStream ?? String(isRecord(error) ? error.code : '');
  if (/content type/i.test(message) || (refusal && ['404', '405'].includes(status))) {
    return textOf(FAILURES.noServerAtAddress);
  }
  if (!refusal) return message;
  const reason = shortReason(answer);
  if (reason.startsWith(status)) return `HTTP ${reason}`; // as the title of an error page: "502 Bad Gateway"
  return `HTTP ${status}${reason && `: ${reason}`}`;
}
