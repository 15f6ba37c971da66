import { useEffect, useMemo, useRef, useState } from 'react';

import { validateChartOption } from '../../../../../../shared/chart-option';
import { describeFailure } from '../../../../../../shared/describe-failure';
import { useChartTheme } from '../../../../hooks/useChartTheme';
import { classNames } from '../../../../lib/class-names';
import { useLanguage, useText } from '../../../../lib/language';
import { EChart } from '../../../ui/EChart';
import { FailureBox, PartErrorBoundary } from '../../../ui/PartErrorBoundary';
import { useIsGrowing } from '../growing';
import { arrangeChart } from './arrange-chart';
import { nameChart } from './chart-names';
import { dressChart } from './dress-chart';
import { LoadingBlock } from './LoadingBlock';
import { sanitizeOption } from './sanitize-option';
import { tryChart } from './try-chart';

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

const CHART_SIZE = 'relative h-75 min-w-90';

function TestedChart({ option }: { option: object }) {
  const language = useLanguage();
  const theme = useChartTheme();
  const place = useRef<HTMLDivElement>(null);
  const [trial, setTrial] = useState<{ option: object; failure?: Error }>();
  useEffect(() => {
    let current = true;
    const width = place.current?.clientWidth ?? 0;
    void tryChart({ option, width, language, theme }).then(
      (failure) => current && setTrial({ option, failure }),
    );
    import('../../../../lib/echarts').catch(() => {}); // preloads; an error shows when it is needed
    return () => {
      current = false;
    };
  }, [option]); // eslint-disable-line react/exhaustive-deps -- other colors and words change nothing in how it is drawn
  if (trial?.option !== option) return <div ref={place} aria-busy className={CHART_SIZE} />;
  if (trial.failure) throw trial.failure;
  return <DressedChart option={option} />;
}

function DressedChart({ option }: { option: object }) {
  const language = useLanguage();
  const theme = useChartTheme();
  const dressed = useMemo(() => dressChart(option, language, theme), [option, theme, language]);
  const label = nameChart(option, language);
  return <EChart option={dressed} arrange={arrangeChart} className={CHART_SIZE} label={label} />;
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
