import { create as createStore } from 'zustand';

import { useSingleRun } from './useSingleRun';

const CLOSED = { isOpen: false, content: '' };

/** Kept outside React: the view is unmounted without a question when the person looks something up elsewhere. */
const useDraft = createStore(() => ({ ...CLOSED, category: 'general' }));

/** The form for a new memory. Its category stays as it was chosen last. */
export function useMemoryDraft(create: (content: string, category: string, source: string) => Promise<void>) {
  const draft = useDraft();
  const { content, category } = draft;
  const [isSaving, runOnce] = useSingleRun();

  const close = () => useDraft.setState(CLOSED);
  /** The form stays open with its text when the memory could not be saved. */
  const save = async () => {
    if (!content.trim()) return;
    await runOnce(async () => {
      await create(content.trim(), category, 'user');
      close();
    });
  };
  return {
    ...draft,
    open: () => useDraft.setState({ isOpen: true }),
    close,
    setContent: (typed: string) => useDraft.setState({ content: typed }),
    setCategory: (chosen: string) => useDraft.setState({ category: chosen }),
    isSaving,
    save,
  };
}
