/*
 * Shows a fetched web page as a title with its word count, a link and a preview of the text. The
 * result is parsed once per string and then goes through the checks in order: still loading,
 * unreadable, failed, and only then the page. Long text can be unfolded with a button, whose state
 * belongs to this component.
 */
import { Globe } from 'lucide-react';
import { memo, useMemo, useState } from 'react';

import { shorten } from '../../../../../../shared/cut-text';
import { describeFailure } from '../../../../../../shared/describe-failure';
import { useLanguage } from '../../../../lib/language';
import { shownText } from '../../../../lib/read-result';
import { Button } from '../../../ui/Button';
import { FailedLine, RawText, RunningLine } from '../ResultLines';
import type { ToolCardStatus } from '../tool-status';
import { TOOL_TEXT } from '../tool-texts';
import { getHostname, parseFetchUrlResult } from './web-results';
import { WebLink } from './WebLink';

/**
 * Serves both as the length of the preview and as the limit for the button: 500 characters get no
 * button, 501 do.
 */
const PREVIEW_CHARS = 500;

interface FetchUrlResultProps {
  result?: string;
  status: ToolCardStatus;
}

export const FetchUrlResult = memo(function FetchUrlResult({ result, status }: FetchUrlResultProps) {
  const language = useLanguage();
  const text = TOOL_TEXT[language];
  const answer = useMemo(() => parseFetchUrlResult(result), [result]);
  const [isExpanded, setIsExpanded] = useState(false);
  // An empty result counts as loading too, even after the call has ended. The check follows the
  // hooks, which must run in each render.
  if (status === 'calling' || !result) return <RunningLine>{text.loadingPage}</RunningLine>;
  if (!answer) return <RawText>{result}</RawText>;
  // A set error hides the page, even if the answer also has content.
  if (answer.error)
    return <FailedLine title={text.pageFailed} detail={describeFailure(shownText(answer.error), language)} />;

  const url = shownText(answer.url);
  const content = shownText(answer.content);
  const isLong = content.length > PREVIEW_CHARS;
  return (
    <>
      <p className="flex items-center gap-2">
        <Globe className="text-muted-foreground" />
        <strong className="min-w-0 flex-1 truncate font-medium">{shownText(answer.title)}</strong>
        <span className="shrink-0 text-xs text-faint">{text.words(shownText(answer.wordCount))}</span>
      </p>
      <WebLink url={url} text={getHostname(url)} className="mt-0.5 pl-6 text-xs" />
      <RawText className="mt-2 max-h-75 font-sans text-sm text-muted-foreground">
        {isExpanded ? content : shorten(content, PREVIEW_CHARS)}
      </RawText>
      {isLong && (
        <Button variant="ghost" size="sm" className="mt-1.5" onClick={() => setIsExpanded(!isExpanded)}>
          {isExpanded ? text.showLess : text.showAll}
        </Button>
      )}
    </>
  );
});
