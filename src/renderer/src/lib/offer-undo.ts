import { toast } from 'sonner';

import { getLanguage } from './language';
import { reportUnsaved } from './report-unsaved';

const TEXT = { en: 'Undo', zh: '撤销' };
const UNDO_TIME_MS = 10_000;

const offers = new Set<string | number>();

/** Before another vault is opened: there the same names stand for other notes and memories. */
export function withdrawUndo(): void {
  for (const id of offers) toast.dismiss(id);
  offers.clear();
}

/** For a deletion or a move that nothing asks before: a notice with a button that brings everything back. */
export function offerUndo(
  title: string,
  description: string | undefined,
  restore: () => Promise<unknown>,
): void {
  const action = { label: TEXT[getLanguage()], onClick: () => void restore().catch(reportUnsaved) };
  const forget = () => offers.delete(id);
  const id = toast.success(title, {
    description,
    action,
    duration: UNDO_TIME_MS,
    onAutoClose: forget,
    onDismiss: forget,
  });
  offers.add(id);
}
