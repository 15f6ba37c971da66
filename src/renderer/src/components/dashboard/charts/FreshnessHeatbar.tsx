/*
 * Shows how long ago notes were last changed, as one bar divided into coloured bands with a list
 * of counts below. It is plain markup in the common card frame, without a chart. Bar and list are
 * drawn from the same segments, so they agree in order, colour and in which bands they leave out.
 */
import type { Language } from '../../../../../shared/types/settings';
import { useLanguage } from '../../../lib/language';
import { roundHalfUp } from '../../../lib/round';
import type { AgeBandCount } from '../../../services/analytics/overview';
import { CHART_TEXT } from './chart-texts';
import { CardFrame } from './ChartCard';

/**
 * Gives the order from left to right. The keys are also compared with the `band` of each count and
 * used to look up label and colour, so all three places must spell them alike.
 */
export const BAND_ORDER = ['< 1w', '1w-1m', '1m-3m', '3m-6m', '> 6m'] as const;

/** By the time since the last change, from fresh to stale. */
export const BAND_COLORS: Record<
  (typeof BAND_ORDER)[number],
  { label: Record<Language, string>; color: string }
> = {
  '< 1w': { label: { en: '< 1 week', zh: '不到 1 周' }, color: '#22c55e' },
  '1w-1m': { label: { en: '1w – 1m', zh: '1 周至 1 个月' }, color: '#5ed3a8' },
  '1m-3m': { label: { en: '1m – 3m', zh: '1 至 3 个月' }, color: '#eab308' },
  '3m-6m': { label: { en: '3m – 6m', zh: '3 至 6 个月' }, color: '#f97316' },
  '> 6m': { label: { en: '> 6 months', zh: '超过 6 个月' }, color: '#ef4444' },
};

export function FreshnessHeatbar({ data }: { data: AgeBandCount[] }) {
  const language = useLanguage();
  const text = CHART_TEXT[language];
  const total = data.reduce((sum, { count }) => sum + count, 0);
  // Without notes there is no card at all, and the shares below never divide by zero.
  if (total === 0) return null;
  // Returning an empty array makes `flatMap` drop the band, so an empty one appears neither in the
  // bar nor in the list. Counts of 30, 0 and 10 leave two segments with shares of 0.75 and 0.25.
  const segments = BAND_ORDER.flatMap((key) => {
    // Looked up by key, so the order of the data does not matter and an absent band counts as 0.
    const count = data.find(({ band }) => band === key)?.count ?? 0;
    const { label, color } = BAND_COLORS[key];
    const age = label[language];
    return count > 0 ? { age, color, count: count.toLocaleString(text.locale), share: count / total } : [];
  });
  return (
    <CardFrame title={text.contentFreshness}>
      <div className="flex h-7 overflow-hidden rounded-full">
        {segments.map(({ age, color, count, share }) => (
          <div
            key={age}
            style={{ width: `${share * 100}%`, background: color }}
            data-tip={text.bandShare(age, count, roundHalfUp(share * 100, 1).toFixed(1))}
          />
        ))}
      </div>
      <ul className="mt-3 flex flex-wrap gap-x-4 gap-y-1 text-xs text-muted-foreground">
        {segments.map(({ age, color, count }) => (
          <li key={age} className="flex items-center gap-1.5">
            <span className="size-2.5 rounded-xs" style={{ background: color }} />
            {text.bandCount(age, count)}
          </li>
        ))}
      </ul>
    </CardFrame>
  );
}
