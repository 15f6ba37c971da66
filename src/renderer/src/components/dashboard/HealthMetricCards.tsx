/*
 * Shows the health score beside three figures that turn orange when they pass a limit: orphaned
 * notes, broken links and stale notes. The limits are set here, while the figures arrive ready
 * from the analytics.
 */
import { Clock, Unlink, Unplug } from 'lucide-react';

import { localeOf, useLanguage } from '../../lib/language';
import type { VaultMetrics } from '../../services/analytics/metrics';
import { HealthScoreCard } from './charts/HealthScoreCard';
import { DASHBOARD_TEXT } from './dashboard-texts';
import { FigureCard, type FigureCardProps } from './FigureCard';

/**
 * Makes the warning a required property, so a card in this row cannot leave out the decision.
 */
const MiniCard = ({
  warn,
  ...card
}: Pick<FigureCardProps, 'icon' | 'label' | 'value'> & { warn: boolean }) => (
  <FigureCard {...card} highlighted={warn} />
);

interface HealthMetricCardsProps {
  metrics: VaultMetrics;
  healthScore: number;
}

export function HealthMetricCards({ metrics, healthScore }: HealthMetricCardsProps) {
  const language = useLanguage();
  const text = DASHBOARD_TEXT[language];
  const { orphanRate, brokenLinkCount, staleRate } = metrics;
  // The limits themselves do not warn yet: 30% orphans stay plain and 31% are highlighted,
  // likewise 10 and 11 broken links. In the narrow grid the score fills a row of its own; in the
  // wide one it takes two of five columns.
  return (
    <div className="grid grid-cols-3 gap-4 @4xl:grid-cols-5">
      <div className="col-span-3 @4xl:col-span-2">
        <HealthScoreCard score={healthScore} />
      </div>
      <MiniCard icon={<Unplug />} label={text.orphanRate} value={`${orphanRate}%`} warn={orphanRate > 30} />
      <MiniCard
        icon={<Unlink />}
        label={text.brokenLinks}
        value={brokenLinkCount.toLocaleString(localeOf(language))}
        warn={brokenLinkCount > 10}
      />
      <MiniCard icon={<Clock />} label={text.staleRate} value={`${staleRate}%`} warn={staleRate > 50} />
    </div>
  );
}
