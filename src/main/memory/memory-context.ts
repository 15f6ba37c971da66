import { withMemoryStore } from './memory-system';
import { groupByCategory } from './store/memory-entry-utils';
import { memoryThread } from './store/memory-thread';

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

/** All enabled memories as text for a prompt. */
export async function describeMemories(): Promise<string> {
  const items = await withMemoryStore((db) => (db ? memoryThread(db)('listItems') : []));
  const groups = groupByCategory(items.filter(({ enabled }) => enabled));
  if (groups.size === 0) return '';
  const sections = [...groups].map(
    ([category, items]) =>
      `\n### ${LABELS[category] ?? category}\n${items.map(({ content }) => `- ${content}`).join('\n')}`,
  );
  return ['\n\n## Your Memory', 'Use the following knowledge about the user naturally:', ...sections].join(
    '\n',
  );
}
