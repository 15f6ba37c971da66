import { toast } from 'sonner';

import { startOf } from '../../../../shared/cut-text';
import type { MemoryItem } from '../../../../shared/types/memory';
import { getLanguage } from '../../lib/language';
import { reportUnsaved } from '../../lib/report-unsaved';
import { MEMORY_TEXT } from './memory-texts';

const UNDO_TIME_MS = 10_000;
const SHOWN_CHARS = 80;

/** Shows that a memory was deleted, which nothing asks before. The main process brings it back whole by its id. */
export function offerUndo(memory: MemoryItem, onRestored: () => Promise<void>): void {
  const { deleted, undo } = MEMORY_TEXT[getLanguage()];
  const restore = () => window.api.memoryCreate(memory).then(onRestored).catch(reportUnsaved);
  toast.success(deleted, {
    description: startOf(memory.content, SHOWN_CHARS),
    action: { label: undo, onClick: () => void restore() },
    duration: UNDO_TIME_MS,
  });
}
