import { useEffect, useMemo, useState } from 'react';

import { validateChartOption } from '../../../../../../shared/chart-option';
import { describeFailure } from '../../../../../../shared/describe-failure';
import { errorOf, FAILURES } from '../../../../../../shared/failures';
import { useChartTheme } from '../../../../hooks/useChartTheme';
import { classNames } from '../../../../lib/class-names';
import { useLanguage, useText } from '../../../../lib/language';
import { EChart } from '../../../ui/EChart';
import { FailureBox, PartErrorBoundary } from '../../../ui/PartErrorBoundary';
import { useIsGrowing } from '../growing';
import { arrangeChart } from './arrange-chart';
import { nameChart } from './chart-names';
import { writeForReader } from './for-reader';
import { LoadingBlock } from './LoadingBlock';
import { paintForWindow } from './paint-for-window';
import { sanitizeOption } from './sanitize-option';
import { rendersInTime } from './try-chart';

const TEXT = {
  en: {
    loading: 'Loading the chart...',
    invalid: 'This chart is not valid',
    unknown: 'Unknown error',
    hint: 'Ask the AI to check the chart with its render_chart tool and write it again.',
  },
  zh: {
    loading: '图表加载中...',
    invalid: '图表配置无效',
    unknown: '未知错误',
    hint: '请让 AI 通过 render_chart 工具验证后重新生成',
  },
};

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
    const check = validateChartOption(jsonString);
    if (!check.valid) return <InvalidChart error={check.errors[0] ?? ''} />;
    const option = sanitizeOption(check.option);
    return (
      <PartErrorBoundary resetOn={option} fallback={(message) => <InvalidChart error={message} />}>
        <div className="content-card overflow-x-auto p-3">
          <TestedChart option={option} />
        </div>
      </PartErrorBoundary>
    );
  }, [jsonString]);
  return <div className={classNames(compact ? 'my-2' : 'my-4', !embedded && 'reading-inset')}>{drawn}</div>;
}

function TestedChart({ option }: { option: object }) {
  const language = useLanguage();
  const theme = useChartTheme();
  const painted = useMemo(
    () => paintForWindow(writeForReader(option, language), theme),
    [option, theme, language],
  );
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
  if (trial?.option !== option) return <div aria-busy className="h-75" />;
  if (!trial.isInTime) throw errorOf(FAILURES.chartTooComplex);
  const label = nameChart(option, language);
  return <EChart option={painted} arrange={arrangeChart} className="relative h-75 min-w-90" label={label} />;
}

/** A chart in a text. While the text is streaming, an incomplete option shows a loading state instead of an error. */
export function EChartsStreamBlock({ jsonString }: { jsonString: string }) {
  const isGrowing = useIsGrowing();
  const { loading } = useText(TEXT);
  if (isGrowing && !holdsValue(jsonString)) return <LoadingBlock text={loading} />;
  return <EChartsBlock jsonString={jsonString} embedded />;
}

function holdsValue(json: string): boolean {
  try {
    return Boolean(JSON.parse(json));
  } catch {
    return false;
  }
}

function InvalidChart({ error }: { error: string }) {
  const language = useLanguage();
  const { invalid, unknown, hint } = TEXT[language];
  return <FailureBox title={invalid} message={describeFailure(error, language) || unknown} hint={hint} />;
}
