import type { MemoryEntry } from '../../shared/types/memory';
import { computeContentHash, newMemoryEntry } from './memory-entry-utils';

/** A memory that the agent wants to keep. Its id comes from its text, so that the same statement is kept once. */
export function buildSaveMemoryEntry(
  content: string,
  category: string | undefined,
  now: number,
): MemoryEntry {
  const statement = content.trim();
  if (!statement) throw new Error('save_memory content must not be empty');
  return newMemoryEntry({
    id: `agent-${computeContentHash(statement)}`,
    content: statement,
    category: category || 'general',
    source: 'agent',
    created_at: now,
    updated_at: now,
  });
}
