/*
 * Reports whether speech was generated, with the length of the text if the answer gives one; a
 * result that does not parse is shown as it came.
 */
import { memo, useMemo } from 'react';

import { describeFailure } from '../../../../../../shared/describe-failure';
import { FAILURES } from '../../../../../../shared/failures';
import { useLanguage } from '../../../../lib/language';
import { parseMaybeDoubleEncodedObject, shownText } from '../../../../lib/read-result';
import { DoneLine, FailedLine, RawText } from '../ResultLines';
import { TOOL_TEXT } from '../tool-texts';

export const TTSResult = memo(function TTSResult({ result }: { result: string }) {
  const language = useLanguage();
  const text = TOOL_TEXT[language];
  const answer = useMemo(() => parseMaybeDoubleEncodedObject(result), [result]);
  if (!answer) return <RawText>{result}</RawText>;
  const { success, error, message, textLength } = answer;
  // An error beside a set success still counts as failed.
  if (!success || error) {
    // A missing setup has its own sentence. Otherwise the error comes first, then the message, and
    // text.noSpeech when both are empty, so the failure line has a reason to describe.
    const reason =
      error === 'NOT_CONFIGURED'
        ? FAILURES.speechNotSetUp[language]
        : describeFailure(shownText(error) || shownText(message) || text.noSpeech, language);
    return <FailedLine title={text.speechFailed} detail={reason} />;
  }
  return (
    <DoneLine>
      {text.speechReady}
      {Boolean(textLength) && (
        <span className="text-muted-foreground">{text.characters(shownText(textLength))}</span>
      )}
    </DoneLine>
  );
});
