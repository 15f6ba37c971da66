import { loadStore } from './memory-list';
import { groupByCategory } from './store/memory-entry-utils';
import { isEmptied } from './store/memory-item';

const LABELS: Partial<Record<string, string>> = {
  project: 'Project',
  todo: 'Todo',
  fleeting: 'Fleeting Notes',
  daily: 'Daily Notes',
  news: 'News',
  books: 'Books',
  general: 'General',
  preference: 'User Preferences',
};

/** The memories of the memory screen as text for a prompt. */
export function describeMemories(): string {
  const groups = groupByCategory(loadStore().memories.filter((item) => item.enabled && !isEmptied(item)));
  if (groups.size === 0) return '';
  const sections = [...groups].map(
    ([category, items]) =>
      `\n### ${LABELS[category] ?? category}\n${items.map(({ content }) => `- ${content}`).join('\n')}`,
  );
  return ['\n\n## Your Memory', 'Use the following knowledge about the user naturally:', ...sections].join(
    '\n',
  );
}
