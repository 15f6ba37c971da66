/*
 * Puts the pinned memories into the system prompt, along with a notice when memory is switched
 * off. The memories are read from the database, split into those about the work and those about
 * the user, and joined under a heading for each. The description of a sub-agent's surroundings
 * uses the same text, without the notice.
 */
import { log } from '../../logging/logger';
import { getMemorySystemConfig } from '../../memory/memory-settings';
import { listPinnedLines, NEWEST_COUNTS, SECTION_SEP } from '../../memory/search/pinned-snapshot';
import { getMemoryDb, listPromptMemories } from '../../memory/store/memory-db';
import { inWindowLanguage } from '../../settings/window-language';
import { builtSection } from '../section';

const logger = log.scope('memory');

export const memoryPinnedSection = builtSection(
  { id: 'memory-pinned', title: 'Memory (Pinned)', editMode: 'fixed', cacheable: true },
  () => [describeMissingMemory(), describePinnedMemories()].filter(Boolean).join('\n\n'),
);

/** Otherwise the model promises to remember, and the next conversation knows nothing. */
const describeMissingMemory = (): string =>
  getMemorySystemConfig().enabled
    ? ''
    : `# Memory\nMemory is off: later conversations will know of this one only what they find with \`grep\`. The user can switch it on under ${inWindowLanguage({ en: 'Settings > Memory', zh: '设置 > 记忆' })}.`;

/** The memories in the system prompt, as lines of text, newest first. */
export function readPinnedMemories(): { memory: string[]; user: string[] } {
  // A failure to read memories costs the prompt these lines only: it is logged, and the caller
  // gets empty lists as if nothing were pinned.
  try {
    const db = getMemoryDb();
    if (!db) return { memory: [], user: [] };
    return listPinnedLines(listPromptMemories(db));
  } catch (error) {
    logger.warn('Pinned memories left out of the system prompt:', error);
    return { memory: [], user: [] };
  }
}

export function describePinnedMemories(): string {
  const { memory, user } = readPinnedMemories();
  // Without this check, NEWEST_COUNTS would stand alone in the prompt, with no memories above it.
  if (memory.length + user.length === 0) return '';
  return [
    memory.length > 0 && `## 核心记忆（Pinned Memory）\n${memory.join(SECTION_SEP)}`,
    user.length > 0 && `## 用户画像（User Profile）\n${user.join(SECTION_SEP)}`,
    NEWEST_COUNTS,
  ]
    .filter(Boolean)
    .join('\n\n');
}
