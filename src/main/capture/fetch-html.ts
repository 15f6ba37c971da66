import { loadHiddenPage, refuseMissingPage } from '../../platform/desktop/system';
import { AddressRefused, type HttpAnswer, sendRequest } from '../../platform/http';
import { FAILURES, errorOf } from '../../shared/failures';
import { messageOf } from '../../shared/values';
import { inWindowLanguage } from '../settings/window-language';
import { isFeed } from './is-feed';

export const DEFAULT_USER_AGENT =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36';

const headers = () => ({
  'User-Agent': DEFAULT_USER_AGENT,
  Accept: 'text/html,application/xhtml+xml,application/xml;q=0.9,*/*;q=0.8',
  'Accept-Language': inWindowLanguage({
    en: 'en,zh-CN;q=0.8,zh;q=0.7',
    zh: 'zh-CN,zh;q=0.9,en;q=0.8',
  }),
});
const SETTLE_MS = 2000;

export interface PageOptions {
  timeoutMs?: number;
  /** Throws `AddressRefused` for a forbidden address. Called before every request, also those of the page's scripts. */
  guard?: (address: string) => void;
  signal?: AbortSignal;
}

export interface LoadedPage {
  html: string;
  /** Where redirects have led; the links of the page are relative to it. */
  url: string;
  /** The scripts of the page have run, or it has none. */
  isFilled: boolean;
}

/** The errors of a missing connection, which a browser does not have either. */
const UNREACHABLE = /ENOTFOUND|EAI_AGAIN|ENETDOWN|ENETUNREACH|EHOSTUNREACH|ECONNREFUSED/;

/** Fetches the HTML of a web page. Falls back to a hidden browser window, because some sites refuse other clients. */
export const fetchHtml = async (url: string, options?: PageOptions): Promise<string> =>
  (await fetchPage(url, options)).html;

export async function fetchPage(url: string, options: PageOptions = {}): Promise<LoadedPage> {
  const { timeoutMs = 15_000, guard, signal } = options;
  const answer = await sendRequest(url, { headers: headers(), timeoutMs, guard, signal }).catch((error) => {
    signal?.throwIfAborted();
    if (error instanceof AddressRefused || UNREACHABLE.test(messageOf(error))) throw error;
  });
  if (answer?.ok) return asPage(answer);
  if (answer?.status === 404 || answer?.status === 410) refuseMissingPage(answer.status);
  return { html: await fetchHtmlWithHiddenWindow(url, { timeoutMs, guard, signal }), url, isFilled: true };
}

export const fetchHtmlWithHiddenWindow = (
  url: string,
  { timeoutMs = 20_000, guard, signal }: PageOptions = {},
): Promise<string> =>
  loadHiddenPage(url, {
    userAgent: DEFAULT_USER_AGENT,
    languages: inWindowLanguage({ en: 'en,zh-CN,zh', zh: 'zh-CN,zh,en' }),
    width: 1280,
    height: 800,
    timeoutMs,
    settleMs: SETTLE_MS,
    guard,
    signal,
  });

/** Wraps plain text in a <pre> element, as browsers do, so that its line breaks are kept. */
function asPage(answer: HttpAnswer): LoadedPage {
  const { url } = answer;
  const [type = ''] = answer.contentType.toLowerCase().split(';');
  if (/^$|html|xml/.test(type)) {
    const html = answer.text();
    return { html, url, isFilled: isFeed(html) };
  }
  if (!/^text\/|json|javascript|yaml/.test(type)) throw errorOf(FAILURES.notAPage, { type: type.trim() });
  const text = answer.text().replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  return { html: `<html><body><pre><code>${text}</code></pre></body></html>`, url, isFilled: true };
}
