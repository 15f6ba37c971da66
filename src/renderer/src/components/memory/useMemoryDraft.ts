import { useState } from 'react';

import { useSingleRun } from './useSingleRun';

/** The form for a new memory. Its category stays as it was chosen last. */
export function useMemoryDraft(create: (content: string, category: string, source: string) => Promise<void>) {
  const [isOpen, setIsOpen] = useState(false);
  const [content, setContent] = useState('');
  const [category, setCategory] = useState('general');
  const [isSaving, runOnce] = useSingleRun();

  const close = () => {
    setIsOpen(false);
    setContent('');
  };
  /** The form stays open with its text when the memory could not be saved. */
  const save = async () => {
    if (!content.trim()) return;
    await runOnce(async () => {
      await create(content.trim(), category, 'user');
      close();
    });
  };
  return {
    isOpen,
    open: () => setIsOpen(true),
    close,
    content,
    setContent,
    category,
    setCategory,
    isSaving,
    save,
  };
}
