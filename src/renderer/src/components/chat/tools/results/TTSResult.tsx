import { memo, useMemo } from 'react';

import { parseMaybeDoubleEncodedObject, shownText } from '../../../../lib/read-result';
import { DoneLine, FailedLine, RawText } from '../ResultLines';

export const TTSResult = memo(function TTSResult({ result }: { result: string }) {
  const answer = useMemo(() => parseMaybeDoubleEncodedObject(result), [result]);
  if (!answer) return <RawText>{result}</RawText>;
  const { success, error, message, textLength } = answer;
  if (!success || error) {
    return <FailedLine title="合成失败" detail={shownText(error) || shownText(message) || '语音合成失败'} />;
  }
  return (
    <DoneLine>
      合成成功
      {Boolean(textLength) && (
        <span className="text-muted-foreground">{`(${shownText(textLength)} 字)`}</span>
      )}
    </DoneLine>
  );
});
