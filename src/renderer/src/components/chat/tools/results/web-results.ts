import { parseRecord } from '../../../../lib/read-result';

type Answer = Record<string, unknown>;

export const parseWebSearchResult = (result: string | undefined): Answer | undefined =>
  answerOf('web_search', result);

export const parseFetchUrlResult = (result: string | undefined): Answer | undefined =>
  answerOf('fetch_url', result);

/** An error result does not name its tool. */
function answerOf(tool: string, result: string | undefined): Answer | undefined {
  const answer = parseRecord(result);
  return answer && (answer.tool === tool || answer.error) ? answer : undefined;
}

/** Host name of a URL; text that is no URL is returned unchanged. */
export const getHostname = (url: string): string => (URL.canParse(url) && new URL(url).hostname) || url;
