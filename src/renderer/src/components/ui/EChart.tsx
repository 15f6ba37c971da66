import { useEffect, useRef, useState } from 'react';

import { errorOf, FAILURES } from '../../../../shared/failures';
import { useChartTheme } from '../../hooks/useChartTheme';
import { withChartDefaults } from '../../lib/chart-theme';
import type { ECharts } from '../../lib/echarts';
import { useLanguage } from '../../lib/language';
import { prefersReducedMotion } from '../../lib/prefers-reduced-motion';
import { beginDrawing } from '../../lib/stopped-window';

interface EChartProps {
  /** The ECharts option. Pass the same object until something changes, because a new one redraws the chart. */
  option: object;
  /** Lays out the option for the width of the chart, and again when the width changes. */
  arrange?: (option: object, width: number) => object;
  /** Gives the chart its height; the width is that of its place. */
  className?: string;
  /** What it shows, for those who cannot see it. */
  label?: string;
}

/** In pixels; an arrangement holds for widths that differ by less. */
const WIDTH_STEP = 20;

/**
 * A chart in the colours of the theme, unless its option sets others. An invalid option throws while rendering, so put
 * an error boundary around charts from models and notes.
 */
export function EChart({ option, arrange, className, label }: EChartProps) {
  const place = useRef<HTMLDivElement>(null);
  const [chart, setChart] = useState<ECharts | null>(null);
  const [widthStep, setWidthStep] = useState(0);
  const [isDrawn, setIsDrawn] = useState(false);
  const theme = useChartTheme();
  const { isDark } = theme;
  const locale = useLanguage().toUpperCase(); // of months, days and the names of its buttons

  useEffect(() => {
    let made: ECharts | undefined;
    let left = false;
    const make = ({ init }: typeof import('../../lib/echarts')) => {
      if (left || !place.current) return;
      made = init(place.current, isDark ? 'dark' : null, { locale });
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
      if (made?.getWidth() === clientWidth && made.getHeight() === clientHeight) return;
      made?.resize();
      setWidthStep(Math.round(clientWidth / WIDTH_STEP));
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
  }, [isDark, locale]);

  useEffect(() => {
    if (!chart || isDrawn) return;
    chart.on('finished', () => setIsDrawn(true)); // when its animation has ended, or at once without one
    return beginDrawing(); // until then, because painting may take longest
  }, [chart, isDrawn]);

  useEffect(() => {
    if (!chart || chart.isDisposed()) return; // a new one is on its way
    const arranged = arrange?.(option, chart.getWidth()) ?? option;
    chart.setOption(withChartDefaults(arranged, theme, windowStyle()), true);
    // The library silently drops series of unknown types.
    const { series } = chart.getOption();
    if (Array.isArray(series) && series.length === 0) throw errorOf(FAILURES.chartUnknownSeries);
  }, [chart, theme, option, arrange]);

  useEffect(() => {
    // Merged, so that what a person has zoomed or hidden stays so.
    if (arrange && widthStep && chart && !chart.isDisposed())
      chart.setOption({ ...arrange(option, chart.getWidth()), animation: false });
  }, [widthStep]); // eslint-disable-line react/exhaustive-deps -- the effect above draws whatever else changes

  return <div ref={place} role="img" aria-label={label} aria-busy={!isDrawn} className={className} />;
}

const windowStyle = () => ({
  backgroundColor: 'transparent',
  textStyle: { fontFamily: getComputedStyle(document.documentElement).getPropertyValue('--font-sans') },
  animation: !prefersReducedMotion(),
});
