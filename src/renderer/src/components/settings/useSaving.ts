import { useState } from 'react';

/** Runs one save at a time, and none once the dialog is closed: who clicks twice means it once. */
export function useSaving(open: boolean) {
  const [isSaving, setIsSaving] = useState(false);
  const save = async (work: () => Promise<void>) => {
    if (!open || isSaving) return;
    setIsSaving(true);
    await work();
    setIsSaving(false);
  };
  return { isSaving, save };
}
