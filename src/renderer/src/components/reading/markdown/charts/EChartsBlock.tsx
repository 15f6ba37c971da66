/*
 * Turns a chart option in JSON into a drawn chart or a failure box. EChartsBlock validates and
 * sanitizes the text, ChartCard chooses the colours and caption, and TestedChart draws the chart
 * only after a trial has passed. Errors thrown on the way down are caught by the boundary in
 * EChartsBlock and end in the same InvalidChart as failed validation. EChartsStreamBlock stands
 * before all this and holds back text that is still incomplete.
 */
import { useEffect, useMemo, useRef, useState } from 'react';

import { validateChartOption } from '../../../../../../shared/chart-option';
import { describeFailure } from '../../../../../../shared/describe-failure';
import { detectColorTheme, useChartTheme } from '../../../../hooks/useChartTheme';
import { makeChartStyle } from '../../../../lib/chart-style';
import { buildTheme, type ChartTheme } from '../../../../lib/chart-theme';
import { classNames } from '../../../../lib/class-names';
import { useLanguage, useText } from '../../../../lib/language';
import { EChart } from '../../../ui/EChart';
import { FailureBox, PartErrorBoundary } from '../../../ui/PartErrorBoundary';
import { useIsGrowing } from '../growing';
import { arrangeChart } from './arrange-chart';
import { nameChart } from './chart-names';
import { hasDarkGround } from './dark-ground';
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
  // The memo keeps the option object the same until the text changes. The boundary resets on that
  // object and the trial depends on it, so a new one for each render would test the chart again
  // and again.
  const drawn = useMemo(() => {
    const check = validateChartOption(jsonString);
    if (!check.valid) return <InvalidChart error={check.errors[0] ?? ''} />;
    const option = sanitizeOption(check.option);
    return (
      <PartErrorBoundary resetOn={option} fallback={(message) => <InvalidChart error={message} />}>
        <ChartCard option={option} />
      </PartErrorBoundary>
    );
  }, [jsonString]);
  return <div className={classNames(compact ? 'my-2' : 'my-4', !embedded && 'reading-inset')}>{drawn}</div>;
}

function ChartCard({ option }: { option: object }) {
  const language = useLanguage();
  const chart = useMemo(() => arrangeChart(option), [option]);
  const windowTheme = useChartTheme();
  // Describes the ground of the chart, which may differ from the window. A dark chart in a light
  // window brings its own background and text colour; a light chart in a dark window gets
  // "on-paper"; otherwise neither applies.
  const isDark = hasDarkGround(option, windowTheme);
  const theme = buildTheme(isDark, detectColorTheme());
  const ownGround = isDark && !windowTheme.isDark && { background: theme.cardBg, color: theme.textColor };
  return (
    <figure
      className={classNames('content-card overflow-x-auto p-3', windowTheme.isDark && !isDark && 'on-paper')}
      style={ownGround || undefined}
    >
      {(chart.title || chart.subtitle) && (
        <figcaption className="mb-2 text-center">
          <div className="font-semibold">{chart.title}</div>
          <small>{chart.subtitle}</small>
        </figcaption>
      )}
      <TestedChart option={chart.option} theme={theme} label={nameChart(option, language)} />
    </figure>
  );
}

interface ChartProps {
  option: object;
  theme: ChartTheme;
  label: string;
}

/**
 * Shared by the placeholder and the chart, so the text below does not move when the chart appears,
 * and the trial measures the width of the same box.
 */
const CHART_SIZE = 'relative h-75 min-w-90';

function TestedChart({ option, theme, label }: ChartProps) {
  const language = useLanguage();
  const place = useRef<HTMLDivElement>(null);
  // Kept together with the option it belongs to: after a change, the old result no longer matches
  // and the placeholder returns until the new trial is done.
  const [trial, setTrial] = useState<{ option: object; failure?: Error }>();
  useEffect(() => {
    // Cleared on cleanup, so that a slow trial of an earlier option cannot replace the result of a
    // newer one.
    let current = true;
    const style = makeChartStyle(theme, language);
    const width = place.current?.clientWidth || 600; // none where it is hidden
    void tryChart({
      option,
      style,
      locale: language.toUpperCase(),
      width,
      pixelRatio: devicePixelRatio,
    }).then((failure) => current && setTrial({ option, failure }));
    import('../../../../lib/echarts').catch(() => {}); // preloads; an error shows when it is needed
    return () => {
      current = false;
    };
  }, [option]); // eslint-disable-line react/exhaustive-deps -- other colors and words change nothing in how it is drawn
  if (trial?.option !== option) return <div ref={place} aria-busy className={CHART_SIZE} />;
  // Thrown while rendering, because an error boundary does not catch what fails in a promise.
  if (trial.failure) throw trial.failure;
  return <EChart option={option} theme={theme} className={CHART_SIZE} label={label} />;
}

/** A chart in a text. While the text is streaming, an incomplete option shows a loading state instead of an error. */
export function EChartsStreamBlock({ jsonString }: { jsonString: string }) {
  // Only incomplete text waits: a complete option that is invalid shows its error even while the
  // text grows, and an incomplete one does so once growing ends.
  const isGrowing = useIsGrowing();
  const { loading } = useText(TEXT);
  if (isGrowing && !holdsValue(jsonString)) return <LoadingBlock text={loading} />;
  return <EChartsBlock jsonString={jsonString} embedded />;
}

function holdsValue(json: string): boolean {
  try {
    // '{"series":' throws and "null" is falsy, so both count as not ready, while "{}" passes and
    // is left to the validation.
    return Boolean(JSON.parse(json));
  } catch {
    return false;
  }
}

function InvalidChart({ error }: { error: string }) {
  const language = useLanguage();
  // Picked by language directly, since describeFailure needs the language as well.
  const { invalid, unknown, hint } = TEXT[language];
  return <FailureBox title={invalid} message={describeFailure(error, language) || unknown} hint={hint} />;
}
