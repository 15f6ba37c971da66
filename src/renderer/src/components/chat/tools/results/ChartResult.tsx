import { useMemo } from 'react';

import { listOr, shownText } from '../../../../lib/read-result';
import { EChartsBlock } from '../../../reading/markdown/charts/EChartsBlock';
import { parseChartResult } from '../chart-result';
import { DoneLine } from '../ResultLines';

export function ChartResult({ result }: { result: string }) {
  const answer = useMemo(() => parseChartResult(result), [result]);
  const option = useMemo(() => shownText(answer?.option), [answer]);
  if (!answer) return <p className="text-muted-foreground">图表数据解析失败</p>;
  if (answer.valid !== true) {
    return (
      <ul className="text-destructive">
        {listOr(answer.errors).map((error, index) => (
          <li key={index}>{`• ${shownText(error)}`}</li>
        ))}
      </ul>
    );
  }
  return (
    <>
      <DoneLine>验证通过</DoneLine>
      {option && <EChartsBlock jsonString={option} compact embedded />}
    </>
  );
}
