import { failureMessage, hideSecrets, shortReason } from '../../platform/http';
import { isRecord } from '../../shared/values';
import { inWindowLanguage } from '../settings/window-language';

/** What the protocol library puts in front of the cause. */
const PREFIXES = /^(?:(?:Streamable HTTP error|SSE error|TypeError|fetch failed): )+/;
const REFUSAL = /^(?:Error POSTing to endpoint(?: \(HTTP (\d+)\))?: ([^]*)|Non-200 status code \((\d+)\))$/;
const NO_SERVER = {
  en: 'There is no MCP server at this address. Check it, and the kind of connection.',
  zh: '此地址没有 MCP 服务器。请检查地址和连接方式。',
};

/** Why a server cannot be reached, or refuses: in its own words, but without JSON, markup and secrets. */
export function explainFailure(error: unknown, secrets: string[]): string {
  const message = hideSecrets(failureMessage(error), secrets).replace(PREFIXES, '');
  const refusal = REFUSAL.exec(message);
  const [, ofPost, answer = '', ofStream] = refusal ?? [];
  const status = ofPost ?? ofStream ?? String(isRecord(error) ? error.code : '');
  if (/content type/i.test(message) || (refusal && ['404', '405'].includes(status))) {
    return inWindowLanguage(NO_SERVER);
  }
  if (!refusal) return message;
  const reason = shortReason(answer);
  if (reason.startsWith(status)) return `HTTP ${reason}`; // as the title of an error page: "502 Bad Gateway"
  return `HTTP ${status}${reason && `: ${reason}`}`;
}
