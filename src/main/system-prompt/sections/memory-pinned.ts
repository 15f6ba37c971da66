import { log } from '../../logging/logger';
import { deletionsOf, loadStore } from '../../memory/memory-list';
import { getMemorySystemConfig } from '../../memory/memory-settings';
import {
  buildPinnedFromEntries,
  formatPinnedSnapshot,
  NEWEST_COUNTS,
} from '../../memory/search/pinned-snapshot';
import { getMemoryDb, listPromptMemories } from '../../memory/store/memory-db';
import { inWindowLanguage } from '../../settings/window-language';
import { builtSection } from '../section';

const logger = log.scope('memory');

export const memoryPinnedSection = builtSection(
  { id: 'memory-pinned', title: 'Memory (Pinned)', editMode: 'fixed', cacheable: true },
  () => {
    try {
      return [describeMissingMemory(), describePinnedMemories()].filter(Boolean).join('\n\n');
    } catch (error) {
      logger.warn('Pinned memories left out of the system prompt:', error);
      return '';
    }
  },
);

/** Otherwise the model promises to remember, and the next conversation knows nothing. */
const describeMissingMemory = (): string =>
  getMemorySystemConfig().enabled
    ? ''
    : `# Memory\nMemory is off: you cannot remember anything beyond this conversation. The user can switch it on under ${inWindowLanguage({ en: 'Settings > Memory', zh: '设置 > 记忆' })}.`;

function describePinnedMemories(): string {
  const db = getMemoryDb();
  if (!db) return '';
  const deletions = deletionsOf(loadStore()); // another computer may have deleted some a moment ago
  const pinned = buildPinnedFromEntries(listPromptMemories(db).filter(({ id }) => !deletions.has(id)));
  const { memory, user } = formatPinnedSnapshot(pinned.memory, pinned.user);
  if (!memory && !user) return '';
  return [
    memory && `## 核心记忆（Pinned Memory）\n${memory}`,
    user && `## 用户画像（User Profile）\n${user}`,
    NEWEST_COUNTS,
  ]
    .filter(Boolean)
    .join('\n\n');
}
