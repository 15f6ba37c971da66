import type { MemoryEntry } from '../../../shared/types/memory';
import { computeContentHash, newMemoryEntry } from './memory-entry-utils';

/** A new memory of the agent. Its id is derived from the text, so that the same statement is saved only once. */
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
