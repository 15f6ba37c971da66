import { loadHiddenPage } from '../../platform/desktop/system';
import { AddressRefused, type HttpAnswer, sendRequest } from '../../platform/http';

export const DEFAULT_USER_AGENT =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36';

const HEADERS = {
  'User-Agent': DEFAULT_USER_AGENT,
  Accept: 'text/html,application/xhtml+xml,application/xml;q=0.9,*/*;q=0.8',
  'Accept-Language': 'zh-CN,zh;q=0.9,en;q=0.8',
};
const SETTLE_MS = 2000;

interface FetchOptions {
  timeoutMs?: number;
  /** Throws `AddressRefused` for a forbidden address. Called before every request, also those of the page's scripts. */
  guard?: (address: string) => void;
}

/** Fetches the HTML of a web page. Falls back to a hidden browser window, because some sites refuse other clients. */
export async function fetchHtml(
  url: string,
  { timeoutMs = 15_000, guard }: FetchOptions = {},
): Promise<string> {
  const answer = await sendRequest(url, { headers: HEADERS, timeoutMs, guard }).catch((error) => {
    if (error instanceof AddressRefused) throw error; // no fallback: the browser would request the same forbidden address
  });
  return answer?.ok ? asPage(answer) : fetchHtmlWithHiddenWindow(url, { timeoutMs, guard });
}

export const fetchHtmlWithHiddenWindow = (
  url: string,
  { timeoutMs = 20_000, guard }: FetchOptions = {},
): Promise<string> =>
  loadHiddenPage(url, {
    userAgent: DEFAULT_USER_AGENT,
    width: 1280,
    height: 800,
    timeoutMs,
    settleMs: SETTLE_MS,
    guard,
  });

/** Wraps plain text in a <pre> element, as browsers do, so that its line breaks are kept. */
function asPage(answer: HttpAnswer): string {
  const [type = ''] = answer.contentType.toLowerCase().split(';');
  if (/^$|html|xml/.test(type)) return answer.text();
  if (!/^text\/|json|javascript|yaml/.test(type))
    throw new Error(`This is no page to read but ${type.trim()}`);
  const text = answer.text().replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  return `<html><body><pre><code>${text}</code></pre></body></html>`;
}
