import { CalendarPlus, FileText, HardDrive, Link, Tag, Type } from 'lucide-react';

import type { VaultMetrics } from '../../services/analytics/metrics';
import { FigureCard, type FigureCardProps } from './FigureCard';
import { booksAnalogy, formatBytes } from './figures';

const MetricCard = (props: Omit<FigureCardProps, 'highlighted'>) => <FigureCard {...props} />;

export function MetricCards({ metrics }: { metrics: VaultMetrics }) {
  const { totalNotes, totalWords, totalLinks, totalUniqueTags, totalFileSize, updateFrequency } = metrics;
  return (
    <div className="grid grid-cols-3 gap-4 @4xl:grid-cols-6">
      <MetricCard icon={<FileText />} label="Notes" value={totalNotes.toLocaleString()} />
      <MetricCard
        icon={<Type />}
        label="Words"
        value={totalWords.toLocaleString()}
        sub={booksAnalogy(totalWords)}
      />
      <MetricCard icon={<Link />} label="Links" value={totalLinks.toLocaleString()} />
      <MetricCard icon={<Tag />} label="Tags" value={totalUniqueTags.toLocaleString()} />
      <MetricCard icon={<HardDrive />} label="Vault Size" value={formatBytes(totalFileSize)} />
      <MetricCard icon={<CalendarPlus />} label="Notes/Week" value={String(updateFrequency)} />
    </div>
  );
}
