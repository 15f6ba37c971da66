/*
 * Shows a chart check as a note that it is unreadable, as a list of errors, or as a success line
 * with the chart below it.
 */
import { useMemo } from 'react';

import { describeFailure } from '../../../../../../shared/describe-failure';
import { listOr } from '../../../../../../shared/values';
import { useLanguage } from '../../../../lib/language';
import { shownText } from '../../../../lib/read-result';
import { EChartsBlock } from '../../../reading/markdown/charts/EChartsBlock';
import { parseChartResult } from '../chart-result';
import { DoneLine } from '../ResultLines';
import { TOOL_TEXT } from '../tool-texts';

export function ChartResult({ result }: { result: string }) {
  const language = useLanguage();
  const text = TOOL_TEXT[language];
  const answer = useMemo(() => parseChartResult(result), [result]);
  // EChartsBlock takes the option as a JSON string, so it is turned into text first. If that text
  // is empty, the success line stands alone.
  const option = useMemo(() => shownText(answer?.option), [answer]);
  if (!answer) return <p className="text-muted-foreground">{text.unreadableChart}</p>;
  // Only the boolean true passes; a missing field or the string "true" leads to the list of
  // errors.
  if (answer.valid !== true) {
    return (
      <ul className="text-destructive">
        {listOr(answer.errors).map((error, index) => (
          <li key={index}>{`• ${describeFailure(shownText(error), language)}`}</li>
        ))}
      </ul>
    );
  }
  return (
    <>
      <DoneLine>{text.valid}</DoneLine>
      {option && <EChartsBlock jsonString={option} compact embedded />}
    </>
  );
}
