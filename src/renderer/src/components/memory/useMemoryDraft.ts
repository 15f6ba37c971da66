import { useDraft } from '../../hooks/useDraft';
import { useStoredSetting } from '../../hooks/useStoredSetting';
import { OF_VAULT } from '../../services/drafts';
import { useSingleRun } from './useSingleRun';

/** The form for a new memory. Its category stays as it was chosen last. */
export function useMemoryDraft(create: (content: string, category: string, source: string) => Promise<void>) {
  /** Null while the form is closed. */
  const draft = useDraft<string | null>('new-memory', null, OF_VAULT);
  const [category, setCategory] = useStoredSetting('memory-category', (stored) => stored ?? 'general');
  const [isSaving, runOnce] = useSingleRun();

  /** The form stays open with its text when the memory could not be saved. */
  const save = async () => {
    if (!draft.value?.trim()) return;
    await runOnce(() => draft.save((content) => create(content?.trim() ?? '', category, 'user')));
  };
  return {
    isOpen: draft.value !== null,
    content: draft.value ?? '',
    category,
    open: () => draft.change((latest) => latest ?? ''),
    close: draft.drop,
    setContent: (typed: string) => draft.change(typed),
    setCategory,
    isSaving,
    save,
  };
}
