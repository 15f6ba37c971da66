/*
 * Edits one prompt section. It loads the stored text through window.api, keeps the typed text in a
 * draft named after the section, and writes it back from the button, from the keyboard or when the
 * field reports that it is finished. The stored text is undefined until the load succeeds, and
 * each successful save or reset replaces it. Both then hand the new text to the parent, and both
 * use the same busy value, which disables the buttons.
 */
import { RotateCcw } from 'lucide-react';
import { type KeyboardEvent, useEffect, useState } from 'react';
import { toast } from 'sonner';

import { useDraft } from '../../hooks/useDraft';
import { getLanguage, useText } from '../../lib/language';
import { createLogger } from '../../lib/logger';
import { askConfirm } from '../ui/ask';
import { Button } from '../ui/Button';
import { EmptyState } from '../ui/EmptyState';
import { Textarea } from '../ui/Input';
import { EDITOR_TEXT } from './agent-texts';
import { sectionDraft } from './section-draft';

const logger = createLogger('PromptSectionEditor');

interface PromptSectionEditorProps {
  /** Give each section its own React key. */
  sectionId: string;
  sectionTitle: string;
  /** Called with the text that is now stored. */
  onStored: (sectionId: string, text: string) => void;
}

export function PromptSectionEditor({ sectionId, sectionTitle, onStored }: PromptSectionEditorProps) {
  const text = useText(EDITOR_TEXT);
  /** The stored text; undefined while it is not known. */
  const [originalContent, setOriginalContent] = useState<string>();
  // An empty string takes the place of a stored text that is not loaded yet. That is why isDirty
  // also asks for undefined: a draft that differs from the empty string must not count as an edit
  // before the real text is known.
  const draft = useDraft(sectionDraft(sectionId), originalContent ?? '');
  const [hasFailed, setHasFailed] = useState(false);
  const [busy, setBusy] = useState<'saving' | 'resetting'>();
  const isDirty = originalContent !== undefined && draft.isChanged;

  useEffect(() => {
    let isCurrent = true;
    // An answer that arrives after the section has changed or the editor is gone is dropped, so a
    // slow load cannot show one section's text under another.
    const show = (stored: string) => isCurrent && setOriginalContent(stored);
    const fail = (error: unknown) => {
      logger.error('Failed to load section:', error);
      if (!isCurrent) return;
      setHasFailed(true);
      // The language is looked up at the moment of the failure. Using the text of the render would
      // make it a dependency of the effect, and a change of language would load the section again.
      toast.error(EDITOR_TEXT[getLanguage()].failedToLoadSection);
    };
    readSection(sectionId).then(show).catch(fail);
    return () => {
      isCurrent = false;
    };
  }, [sectionId]);

  const save = async () => {
    // The key handler and onFinish call this without regard to the disabled button, so the check
    // has to be made here too.
    if (!isDirty || busy) return;
    setBusy('saving');
    try {
      await draft.save(async (content) => {
        await window.api.systemPromptSaveSection(sectionId, content);
        // A rejected write skips this line and the next, so neither the editor nor the parent
        // takes the text for stored.
        setOriginalContent(content);
        onStored(sectionId, content);
      });
      toast.success(text.saved);
    } catch (error) {
      logger.error('Failed to save section:', error);
      toast.error(text.failedToSave);
    }
    setBusy(undefined);
  };
  const reset = async () => {
    const isSure = await askConfirm((language) => ({
      title: EDITOR_TEXT[language].resetToDefaultConfirm,
      confirmLabel: EDITOR_TEXT[language].resetToDefault,
      variant: 'warning',
    }));
    if (!isSure) return;
    setBusy('resetting');
    try {
      await window.api.systemPromptResetSection(sectionId);
      // The default text is read back, because the editor and the parent need it. The draft is
      // dropped only after both calls have succeeded; a failure before that leaves the typed text
      // alone.
      const stored = await readSection(sectionId);
      draft.drop();
      setOriginalContent(stored);
      onStored(sectionId, stored);
      toast.success(text.resetToDefault);
    } catch (error) {
      logger.error('Failed to reset section:', error);
      toast.error(text.failedToReset);
    }
    setBusy(undefined);
  };

  // Without the stored text there is no field: whatever was saved from it would replace a text that nobody has seen.
  if (hasFailed) return <EmptyState className="h-full flex-1" title={text.failedToLoadSection} />;
  const saveByKey = (event: KeyboardEvent) => {
    // Ctrl+S, or Cmd+S on a Mac. With Shift held the key is normally 'S' and passes through.
    // Preventing the default stops the browser's own save command.
    if (event.key !== 's' || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    void save();
  };
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-3 overflow-y-auto p-5 max-sm:p-3" onKeyDown={saveByKey}>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h3 className="text-lg font-semibold">{sectionTitle}</h3>
        <div className="flex gap-2">
          <Button variant="outline" size="sm" disabled={!!busy} onClick={() => void reset()}>
            <RotateCcw />
            {text.resetToDefault}
          </Button>
          <Button
            size="sm"
            busy={busy === 'saving'}
            disabled={!isDirty || !!busy}
            onClick={() => void save()}
          >
            {busy === 'saving' ? text.saving : text.save}
          </Button>
        </div>
      </div>
      {originalContent === undefined ? (
        <p className="text-sm text-muted-foreground">{text.loading}</p>
      ) : (
        <Textarea
          aria-label={sectionTitle}
          spellCheck={false}
          readOnly={busy === 'resetting'}
          stored={originalContent}
          value={draft.value}
          placeholder={text.enterCustomContent}
          onChange={(event) => draft.change(event.target.value)}
          onFinish={() => void save()}
          className="min-h-60 flex-1 font-mono"
        />
      )}
    </div>
  );
}

/** An empty section is answered as null. */
const readSection = async (id: string): Promise<string> =>
  (await window.api.systemPromptGetSection(id)) ?? '';
