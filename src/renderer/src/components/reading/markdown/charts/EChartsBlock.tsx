import { useEffect, useMemo, useState } from 'react';

import { classNames } from '../../../../lib/class-names';
import { useLanguage } from '../../../../lib/language';
import { EChart } from '../../../ui/EChart';
import { FailureBox, PartErrorBoundary } from '../../../ui/PartErrorBoundary';
import { useIsGrowing } from '../growing';
import { nameChart } from './chart-names';
import { LoadingBlock } from './LoadingBlock';
import { quickValidateEcharts } from './quick-validate-echarts';
import { rendersInTime } from './try-chart';
import { withoutMarkup } from './without-markup';

interface EChartsBlockProps {
  /** A chart option as JSON text. */
  jsonString: string;
  /** Smaller margins. */
  compact?: boolean;
  /** The parent already has the inset of the message column. */
  embedded?: boolean;
}

export function EChartsBlock({ jsonString, compact = false, embedded = false }: EChartsBlockProps) {
  const drawn = useMemo(() => {
    const check = quickValidateEcharts(jsonString);
    if ('error' in check) return <InvalidChart error={check.error} />;
    const option = withoutMarkup(check.option);
    return (
      <PartErrorBoundary resetOn={option} fallback={(message) => <InvalidChart error={message} />}>
        <div className="content-card p-3">
          <TestedChart option={option} />
        </div>
      </PartErrorBoundary>
    );
  }, [jsonString]);
  return <div className={classNames(compact ? 'my-2' : 'my-4', !embedded && 'reading-inset')}>{drawn}</div>;
}

function TestedChart({ option }: { option: object }) {
  const isChinese = useLanguage() === 'zh';
  const [trial, setTrial] = useState<{ option: object; isInTime: boolean }>();
  useEffect(() => {
    let current = true;
    const finish = (isInTime: boolean) => current && setTrial({ option, isInTime });
    rendersInTime(option).then(finish, () => finish(true)); // without a test it renders all the same
    import('../../../../lib/echarts').catch(() => {}); // preloads; an error shows when it is needed
    return () => {
      current = false;
    };
  }, [option]);
  if (trial?.option !== option) return <div className="h-75" />;
  if (!trial.isInTime) {
    throw new Error(isChinese ? '图表过于复杂，无法绘制' : 'This chart is too complex to be drawn');
  }
  return <EChart option={option} className="relative h-75" label={nameChart(option, isChinese)} />;
}

/** A chart in a text. While the text is streaming, an incomplete option shows a loading state instead of an error. */
export function EChartsStreamBlock({ jsonString }: { jsonString: string }) {
  const isGrowing = useIsGrowing();
  if (isGrowing && !holdsValue(jsonString)) return <LoadingBlock text="图表加载中..." />;
  return <EChartsBlock jsonString={jsonString} embedded />;
}

function holdsValue(json: string): boolean {
  try {
    return Boolean(JSON.parse(json));
  } catch {
    return false;
  }
}

const InvalidChart = ({ error }: { error: string }) => (
  <FailureBox
    title="图表配置无效"
    message={error || '未知错误'}
    hint="请让 AI 通过 render_chart 工具验证后重新生成"
  />
);
