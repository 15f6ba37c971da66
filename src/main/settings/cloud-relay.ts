import { failureMessage, followWithinSite } from '../../platform/http';
import { CLOUD_BASE_URL } from '../../shared/cloud';
import type { CloudFetchRequest, CloudFetchResponse } from '../../shared/types/settings';

/**
 * Proxy for the requests of the windows to the cloud service. Other addresses are refused, because the requests contain
 * the token of the account.
 */
export async function relayToCloud(
  { url, method, headers, body }: CloudFetchRequest,
  baseUrl = CLOUD_BASE_URL,
): Promise<CloudFetchResponse> {
  if (!isBelow(baseUrl, url)) return failedResponse('This address does not belong to the cloud service');
  try {
    const request: RequestInit = {
      method,
      headers,
      body: body === undefined ? undefined : JSON.stringify(body),
      redirect: 'manual',
    };
    const response = await followWithinSite(url, (address) => fetch(address, request));
    const text = await response.text();
    const isJson = response.headers.get('content-type')?.includes('application/json');
    return { ok: response.ok, status: response.status, data: isJson ? parsedOr(text) : text };
  } catch (error) {
    return failedResponse(failureMessage(error));
  }
}

const failedResponse = (error: string): CloudFetchResponse => ({ ok: false, status: 0, data: null, error });

/**
 * Whether an address is below the base URL. Compares the parsed parts, because "https://cloud.test.evil.org" begins
 * with "https://cloud.test" as well.
 */
export function isBelow(baseUrl: string, address: string): boolean {
  if (!URL.canParse(baseUrl) || !URL.canParse(address)) return false;
  const base = new URL(baseUrl);
  const url = new URL(address);
  return (
    (url.protocol === 'https:' || url.protocol === 'http:') &&
    url.protocol === base.protocol &&
    url.host === base.host &&
    !url.username &&
    !url.password &&
    `${url.pathname}/`.startsWith(base.pathname.replace(/\/*$/, '/'))
  );
}

function parsedOr(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
