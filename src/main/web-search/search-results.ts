import { messageIn, shortReason } from '../../platform/http';
import { startOf } from '../../shared/cut-text';
import { isRecord } from '../../shared/values';

export interface SearchResultItem {
  title: string;
  url: string;
  snippet: string;
  summary?: string;
  publishedDate?: string;
}

const MAX_RESULTS = 10;
const SNIPPET_LENGTH = 500;

/** Paths to the list of hits in the responses of the different search services. */
const HIT_LISTS = [
  'results',
  'items',
  'data',
  'web.results',
  'data.webPages.value',
  // One service names the list after what was searched.
  'webpages',
  'scholars',
  'documents',
  'podcasts',
];

export function readSearchResults(answer: unknown): SearchResultItem[] {
  const lists = isRecord(answer) ? HIT_LISTS.map((path) => valueAt(answer, path)) : [];
  const hits: unknown[] | undefined = lists.find(Array.isArray);
  if (!hits) refuse(answer);
  return (hits ?? []).slice(0, MAX_RESULTS).map(readHit);
}

/** Some services answer a refused search with a success, which must not look like "nothing found". */
function refuse(answer: unknown): void {
  const reason = messageIn(answer);
  if (reason && !/^(?:ok|success\w*)$/i.test(reason))
    throw new Error(`The search was refused: ${shortReason(reason)}`);
}

function readHit(value: unknown): SearchResultItem {
  const hit = isRecord(value) ? value : {};
  const summary = asText(hit.summary);
  const publishedDate = asText(hit.publishedDate) || asText(hit.age);
  return {
    title: asText(hit.title ?? hit.name),
    url: asText(hit.url ?? hit.link),
    snippet: startOf(asText(hit.snippet ?? hit.description ?? hit.text ?? hit.content), SNIPPET_LENGTH),
    ...(summary && { summary }),
    ...(publishedDate && { publishedDate }),
  };
}

const valueAt = (value: unknown, path: string): unknown =>
  path.split('.').reduce((inner: unknown, key) => (isRecord(inner) ? inner[key] : undefined), value);

export function asText(value: unknown): string {
  if (typeof value === 'string') return value;
  return value === undefined || value === null ? '' : JSON.stringify(value);
}
