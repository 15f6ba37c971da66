import { useState } from 'react';

import { useDraft } from '../../hooks/useDraft';
import { useStoredSetting } from '../../hooks/useStoredSetting';
import { useSingleRun } from './useSingleRun';

/** The form for a new memory. Its category stays as it was chosen last. */
export function useMemoryDraft(create: (content: string, category: string, source: string) => Promise<void>) {
  const draft = useDraft('new-memory', '');
  /** Does not outlast the screen, as a text does that was typed. */
  const [isOpened, setIsOpened] = useState(false);
  const [category, setCategory] = useStoredSetting('memory-category', (stored) => stored ?? 'general');
  const [isSaving, runOnce] = useSingleRun();

  /** The form stays open with its text when the memory could not be saved. */
  const save = async () => {
    if (!draft.value.trim()) return;
    await runOnce(async () => {
      await draft.save((content) => create(content.trim(), category, 'user'));
      setIsOpened(false);
    });
  };
  return {
    isOpen: isOpened || draft.value !== '',
    content: draft.value,
    category,
    open: () => setIsOpened(true),
    close: () => {
      setIsOpened(false);
      draft.drop();
    },
    setContent: (typed: string) => {
      setIsOpened(true); // also when the form was open because of an earlier text, which may be cleared now
      draft.change(typed);
    },
    setCategory,
    isSaving,
    save,
  };
}
