import { useState } from 'react';

/** Prevents a double submit: runs one save at a time, and none once the dialog is closed. */
export function useSaving(open: boolean) {
  const [isSaving, setIsSaving] = useState(false);
  const save = async (work: () => Promise<unknown>) => {
    if (!open || isSaving) return;
    setIsSaving(true);
    await work();
    setIsSaving(false);
  };
  return { isSaving, save };
}
