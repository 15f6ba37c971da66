/*
 * Shows the size of the vault in six cards: notes, words, links, tags, bytes and new notes per
 * week. Numbers are turned into text here, because a card takes finished strings, and the word
 * count gets a comparison with books as its third line.
 */
import { CalendarPlus, FileText, HardDrive, Link, Tag, Type } from 'lucide-react';

import { localeOf, useLanguage } from '../../lib/language';
import type { VaultMetrics } from '../../services/analytics/metrics';
import { DASHBOARD_TEXT } from './dashboard-texts';
import { FigureCard, type FigureCardProps } from './FigureCard';
import { booksAnalogy, formatBytes } from './figures';

/**
 * Leaves the highlight out of the properties, so these cards cannot be given a warning colour.
 */
const MetricCard = (props: Omit<FigureCardProps, 'highlighted'>) => <FigureCard {...props} />;

export function MetricCards({ metrics }: { metrics: VaultMetrics }) {
  const { totalNotes, totalWords, totalLinks, totalUniqueTags, totalFileSize, updateFrequency } = metrics;
  const language = useLanguage();
  const text = DASHBOARD_TEXT[language];
  // Separates thousands in the way of the chosen language; in English 12345 reads 12,345.
  const grouped = (count: number) => count.toLocaleString(localeOf(language));
  // Six cards fill two rows of three, or a single row in a wide container, so another card would
  // leave a gap.
  return (
    <div className="grid grid-cols-3 gap-4 @4xl:grid-cols-6">
      <MetricCard icon={<FileText />} label={text.notes} value={grouped(totalNotes)} />
      <MetricCard
        icon={<Type />}
        label={text.words}
        value={grouped(totalWords)}
        sub={booksAnalogy(totalWords, language)}
      />
      <MetricCard icon={<Link />} label={text.links} value={grouped(totalLinks)} />
      <MetricCard icon={<Tag />} label={text.tags} value={grouped(totalUniqueTags)} />
      <MetricCard icon={<HardDrive />} label={text.noteSize} value={formatBytes(totalFileSize)} />
      <MetricCard icon={<CalendarPlus />} label={text.notesPerWeek} value={String(updateFrequency)} />
    </div>
  );
}
