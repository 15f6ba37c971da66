import { roundHalfUp } from '../../../lib/round';
import type { AgeBandCount } from '../../../services/analytics/overview';
import { CardFrame } from './ChartCard';

export const BAND_ORDER = ['< 1w', '1w-1m', '1m-3m', '3m-6m', '> 6m'] as const;

/** By the time since the last change, from fresh to stale. */
export const BAND_COLORS: Record<(typeof BAND_ORDER)[number], { label: string; color: string }> = {
  '< 1w': { label: '< 1 week', color: '#22c55e' },
  '1w-1m': { label: '1w – 1m', color: '#5ed3a8' },
  '1m-3m': { label: '1m – 3m', color: '#eab308' },
  '3m-6m': { label: '3m – 6m', color: '#f97316' },
  '> 6m': { label: '> 6 months', color: '#ef4444' },
};

export function FreshnessHeatbar({ data }: { data: AgeBandCount[] }) {
  const total = data.reduce((sum, { count }) => sum + count, 0);
  if (total === 0) return null;
  const segments = BAND_ORDER.flatMap((key) => {
    const count = data.find(({ band }) => band === key)?.count ?? 0;
    return count > 0 ? { ...BAND_COLORS[key], count, share: (count / total) * 100 } : [];
  });
  return (
    <CardFrame title="Content Freshness">
      <div className="flex h-7 overflow-hidden rounded-full">
        {segments.map(({ label, color, count, share }) => (
          <div
            key={label}
            style={{ width: `${share}%`, background: color }}
            data-tip={`${label}: ${count.toLocaleString()} notes (${roundHalfUp(share, 1).toFixed(1)}%)`}
          />
        ))}
      </div>
      <ul className="mt-3 flex flex-wrap gap-x-4 gap-y-1 text-xs text-muted-foreground">
        {segments.map(({ label, color, count }) => (
          <li key={label} className="flex items-center gap-1.5">
            <span className="size-2.5 rounded-xs" style={{ background: color }} />
            {label}: {count.toLocaleString()}
          </li>
        ))}
      </ul>
    </CardFrame>
  );
}
