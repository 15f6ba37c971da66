import { loadStore } from './legacy-store';
import { groupByCategory } from './memory-entry-utils';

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

/** What a person has added on the memory screen, as a text for a model; empty when there is nothing. */
export function describeMemories(): string {
  const groups = groupByCategory(loadStore().memories.filter(({ enabled }) => enabled));
  if (groups.size === 0) return '';
  const sections = [...groups].map(
    ([category, items]) =>
      `\n### ${LABELS[category] ?? category}\n${items.map(({ content }) => `- ${content}`).join('\n')}`,
  );
  return ['\n\n## Your Memory', 'Use the following knowledge about the user naturally:', ...sections].join(
    '\n',
  );
}
