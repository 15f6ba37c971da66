/*
 * Shows a web search as the query with its number of results, followed by a list of found pages.
 * The result is parsed once per string, then checked for a running call, unreadable text and an
 * error before the list is built. The list starts short and a button unfolds it. FoundPage draws
 * one entry and leaves the link to WebLink, which makes only http and https addresses clickable.
 */
import { Globe, Search } from 'lucide-react';
import { memo, useMemo, useState } from 'react';

import { isRecord, listOr } from '../../../../../../shared/values';
import { useText } from '../../../../lib/language';
import { shownText } from '../../../../lib/read-result';
import { Button } from '../../../ui/Button';
import { FailedLine, RawText, RunningLine } from '../ResultLines';
import type { ToolCardStatus } from '../tool-status';
import { TOOL_TEXT } from '../tool-texts';
import { getHostname, parseWebSearchResult } from './web-results';
import { WebLink } from './WebLink';

/**
 * With 5 pages, 3 are shown and the button offers all 5; with 3 pages there is no button.
 */
const FIRST_RESULTS = 3;

interface WebSearchResultProps {
  result?: string;
  status: ToolCardStatus;
}

export const WebSearchResult = memo(function WebSearchResult({ result, status }: WebSearchResultProps) {
  const text = useText(TOOL_TEXT);
  const answer = useMemo(() => parseWebSearchResult(result), [result]);
  const [isExpanded, setIsExpanded] = useState(false);
  // A call without a result text is shown as searching, even if its status has moved on.
  if (status === 'calling' || !result) return <RunningLine>{text.searching}</RunningLine>;
  if (!answer) return <RawText>{result}</RawText>;

  const { error, query, provider } = answer;
  // Only the title is shown for a failure; the error itself just selects between the two titles.
  if (error)
    return <FailedLine title={error === 'NOT_CONFIGURED' ? text.searchNotConfigured : text.searchFailed} />;
  // Entries that are not records are dropped before counting, so the heading, the button and the
  // list agree on the number.
  const pages = listOr(answer.results).filter(isRecord);
  return (
    <>
      <p className="flex items-center gap-2">
        <Search className="text-muted-foreground" />
        <span className="min-w-0 flex-1 truncate font-medium">{`“${shownText(query)}”`}</span>
        <span className="shrink-0 text-xs text-faint">{`${text.results(pages.length)} · ${shownText(provider)}`}</span>
      </p>
      <ul className="mt-2.5 grid grid-cols-1 gap-2">
        {(isExpanded ? pages : pages.slice(0, FIRST_RESULTS)).map((page, index) => (
          <FoundPage key={index} {...page} />
        ))}
      </ul>
      {pages.length > FIRST_RESULTS && (
        <Button variant="ghost" size="sm" className="mt-1.5" onClick={() => setIsExpanded(!isExpanded)}>
          {isExpanded ? text.showLess : text.showAllOf(pages.length)}
        </Button>
      )}
    </>
  );
});

/**
 * The fields are spread in unchecked from the answer, so each one passes through shownText before
 * use.
 */
function FoundPage(page: Record<string, unknown>) {
  const url = shownText(page.url);
  // The summary is preferred to the snippet, and with neither the paragraph is left out. A page
  // without a title uses its URL as the link text.
  const text = shownText(page.summary) || shownText(page.snippet);
  return (
    <li className="rounded-md border bg-background px-3 py-2">
      <div className="flex min-w-0 items-center gap-2">
        <Globe className="text-faint" />
        <WebLink url={url} text={shownText(page.title) || url} className="font-medium" />
      </div>
      <p className="truncate pl-6 text-xs text-faint">{getHostname(url)}</p>
      {text && <p className="mt-1 line-clamp-2 pl-6 text-xs text-muted-foreground">{text}</p>}
    </li>
  );
}
