/*
 * Turns the JSON result of a shell command into an exit code, badges and two text blocks. A result
 * that parses to no record is shown raw instead.
 */
import { memo, useMemo } from 'react';

import { useText } from '../../../../lib/language';
import { parseRecord } from '../../../../lib/read-result';
import { Badge } from '../../../ui/Badge';
import { LongText } from '../../../ui/LongText';
import { RawText } from '../ResultLines';
import { TOOL_TEXT } from '../tool-texts';

/** Exit code and output of a finished shell command. */
export const BashResultBlock = memo(function BashResultBlock({ result }: { result: string }) {
  const text = useText(TOOL_TEXT);
  // Parsed again only when the text changes, not when a switch of language renders the block anew.
  const answer = useMemo(() => parseRecord(result), [result]);
  if (!answer) return <RawText>{result}</RawText>;
  // The fields come from parsed JSON and have no known types, hence the checks below: an exit code
  // of null shows no code at all, and an empty stdout or stderr gets no block.
  const { exitCode, timedOut, stalled, backgrounded, stdout, stderr } = answer;
  return (
    <>
      <p className="flex items-center gap-2">
        {typeof exitCode === 'number' && (
          <code className={exitCode === 0 ? 'text-success' : 'text-destructive'}>{`exit ${exitCode}`}</code>
        )}
        {timedOut === true && <Badge tone="warning">{text.timedOut}</Badge>}
        {stalled === true && <Badge tone="warning">{text.stalled}</Badge>}
        {backgrounded === true && <Badge tone="info">{text.inBackground}</Badge>}
      </p>
      {typeof stdout === 'string' && stdout && <LongText className="terminal">{stdout}</LongText>}
      {typeof stderr === 'string' && stderr && (
        <LongText className="terminal terminal-error">{stderr}</LongText>
      )}
    </>
  );
});
