import { useEffect, useRef, useState } from 'react';

import { errorOf, FAILURES } from '../../../../shared/failures';
import { useChartTheme } from '../../hooks/useChartTheme';
import { makeChartStyle } from '../../lib/chart-style';
import type { ChartTheme } from '../../lib/chart-theme';
import type { ECharts } from '../../lib/echarts';
import { localeOf, useLanguage } from '../../lib/language';
import { prefersReducedMotion } from '../../lib/prefers-reduced-motion';

interface EChartProps {
  /** The ECharts option. Pass the same object until something changes, because a new one redraws the chart. */
  option: object;
  /** Colors other than those of the window. */
  theme?: ChartTheme;
  /** Gives the chart its height; the width is that of its place. */
  className?: string;
  /** What it shows, for those who cannot see it. */
  label?: string;
}

/** Four digits may be a year, and have no comma. */
const AXIS_NUMBERS: Intl.NumberFormatOptions = { useGrouping: 'min2', maximumFractionDigits: 20 };

/**
 * A chart in the colours of the theme, unless its option sets others. An invalid option throws while rendering, so put
 * an error boundary around charts from models and notes.
 */
export function EChart({ option, theme: ownTheme, className, label }: EChartProps) {
  const place = useRef<HTMLDivElement>(null);
  const [chart, setChart] = useState<ECharts | null>(null);
  const [isDrawn, setIsDrawn] = useState(false);
  const language = useLanguage();
  const windowTheme = useChartTheme();
  const theme = ownTheme ?? windowTheme;

  useEffect(() => {
    let made: ECharts | undefined;
    let left = false;
    const make = ({ init }: typeof import('../../lib/echarts')) => {
      if (left || !place.current) return;
      const { valueAxis, ...style } = makeChartStyle(theme, language);
      // Not in the style itself, which also goes to the worker that tries charts, and no function can.
      const formatter = (value: number) => value.toLocaleString(localeOf(language), AXIS_NUMBERS);
      const look = {
        ...style,
        valueAxis: { ...valueAxis, axisLabel: { ...valueAxis.axisLabel, formatter } },
        animation: !prefersReducedMotion(),
      };
      made = init(place.current, look, { locale: language.toUpperCase() }); // of months, days and its buttons
      setChart(made);
    };
    // Rethrown in a state update, because error boundaries do not catch rejected promises.
    const fail = (error: unknown) =>
      setChart(() => {
        throw error;
      });
    void import('../../lib/echarts').then(make).catch(fail);
    const resizing = new ResizeObserver(([entry]) => {
      // The first call comes right after the chart has been made, and resizing draws it anew even in the same size.
      const { clientWidth, clientHeight } = entry!.target;
      if (made?.getWidth() !== clientWidth || made.getHeight() !== clientHeight) made?.resize();
    });
    if (place.current) resizing.observe(place.current);
    return () => {
      left = true;
      resizing.disconnect();
      // A heat map may still be painting, frame by frame, which fails on a disposed chart; a new painting ends it.
      made?.clear();
      made?.getZr().refreshImmediately();
      made?.dispose();
    };
  }, [theme, language]);

  useEffect(() => {
    chart?.on('finished', () => setIsDrawn(true)); // when its animation has ended, or at once without one
  }, [chart]);

  useEffect(() => {
    if (!chart || chart.isDisposed()) return; // a new one is on its way
    chart.setOption({ ...option }, true);
    // The library silently drops series of unknown types.
    const { series } = chart.getOption();
    if (Array.isArray(series) && series.length === 0) throw errorOf(FAILURES.chartUnknownSeries);
  }, [chart, option]);

  return <div ref={place} role="img" aria-label={label} aria-busy={!isDrawn} className={className} />;
}
