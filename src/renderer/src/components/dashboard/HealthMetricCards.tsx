import { Clock, Unlink, Unplug } from 'lucide-react';

import type { VaultMetrics } from '../../services/analytics/metrics';
import { HealthScoreCard } from './charts/HealthScoreCard';
import { FigureCard, type FigureCardProps } from './FigureCard';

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
  const { orphanRate, brokenLinkCount, staleRate } = metrics;
  return (
    <div className="grid grid-cols-3 gap-4 @4xl:grid-cols-5">
      <div className="col-span-3 @4xl:col-span-2">
        <HealthScoreCard score={healthScore} />
      </div>
      <MiniCard icon={<Unplug />} label="Orphan Rate" value={`${orphanRate}%`} warn={orphanRate > 30} />
      <MiniCard
        icon={<Unlink />}
        label="Broken Links"
        value={brokenLinkCount.toLocaleString()}
        warn={brokenLinkCount > 10}
      />
      <MiniCard icon={<Clock />} label="Stale Rate" value={`${staleRate}%`} warn={staleRate > 50} />
    </div>
  );
}
