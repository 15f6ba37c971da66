import type { Language } from '../../../../../../shared/types/settings';
import { isRecord } from '../../../../../../shared/values';
import { listOf, type Part } from './chart-parts';

/** Days of a time axis with their months; alone, "5, 17, 2" could be any. */
const DAYS = { en: '{MMM} {d}', zh: '{M}月{d}日' };
const RISING = '#2FA36B';
const FALLING = '#E5534B';

/** Writes dates as the reader does, and colors prices: what rises is green in the West and red in China. */
export function writeForReader(option: object, language: Language): object {
  const chart = option as Part;
  const [rising, falling] = language === 'zh' ? [FALLING, RISING] : [RISING, FALLING];
  const itemStyle = { color: rising, borderColor: rising, color0: falling, borderColor0: falling };
  const writeAxis = (axis: Part): Part =>
    axis.type === 'time'
      ? { ...axis, axisLabel: { formatter: { day: DAYS[language] }, ...(axis.axisLabel as Part) } }
      : axis;
  return {
    ...chart,
    ...(isRecord(chart.xAxis) && { xAxis: writeAxis(chart.xAxis) }),
    ...(Array.isArray(chart.xAxis) && { xAxis: listOf(chart.xAxis).map(writeAxis) }),
    ...(Array.isArray(chart.series) && {
      series: listOf(chart.series).map((one) =>
        one.type === 'candlestick'
          ? { ...one, itemStyle: { ...itemStyle, ...(one.itemStyle as Part) } }
          : one,
      ),
    }),
  };
}
