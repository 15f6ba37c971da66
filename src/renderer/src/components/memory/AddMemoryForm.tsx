/*
 * Lets the user write a new memory and choose its category. Text, category and saving state live
 * in the draft that is passed in, so the form itself holds no state. It takes the focus when it
 * appears, hands it back to the opener when it goes, and saves from the button or from the text
 * field through the same function.
 */
import { type RefObject, useEffect } from 'react';

import { focusEnd } from '../../lib/focus-end';
import { useLanguage } from '../../lib/language';
import { reportUnsaved } from '../../lib/report-unsaved';
import { returnFocus } from '../../lib/return-focus';
import { Button } from '../ui/Button';
import { Select, Textarea } from '../ui/Input';
import { getCategoryLabel } from './category-labels';
import { MEMORY_TEXT } from './memory-texts';
import type { useMemoryDraft } from './useMemoryDraft';

/**
 * These values are what the draft receives, and getCategoryLabel turns them into words. The order
 * is that of the menu.
 */
const CATEGORIES = ['general', 'project', 'todo', 'fleeting', 'daily', 'preference'];

/** The one whose memories the model is told while Vector Memory is off. */
const ALWAYS_TOLD = 'preference';

interface AddMemoryFormProps {
  draft: ReturnType<typeof useMemoryDraft>;
  /**
   * Decides just whether the warning about the chosen category can appear; saving is possible
   * either way.
   */
  isMemoryOn: boolean;
  textRef: RefObject<HTMLTextAreaElement | null>;
  /** Gets the focus when the form closes. */
  opener: RefObject<HTMLElement | null>;
}

export function AddMemoryForm({ draft, isMemoryOn, textRef, opener }: AddMemoryFormProps) {
  const language = useLanguage();
  const text = MEMORY_TEXT[language];
  useEffect(() => focusEnd(textRef.current), [textRef]);
  // The effect does nothing but return its cleanup, so the focus moves when the form is removed.
  // The ref is read at that moment, not when the form opened.
  useEffect(() => () => returnFocus(opener.current), [opener]);
  const save = () => {
    // The text field's onFinish does not pass through the button, so its disabled state does not
    // help here. Text of nothing but spaces is refused, and so is a second save while one is
    // running.
    if (draft.content.trim() && !draft.isSaving) void draft.save().catch(reportUnsaved);
  };
  // Escape closes the form while the field is empty, and here a single space already counts as
  // text, unlike in save. Cancel closes it whatever was typed.
  return (
    <section
      aria-label={text.addMemory}
      onKeyDown={({ key }) => key === 'Escape' && !draft.content && draft.close()}
      className="flex animate-rise-in flex-col gap-3 rounded-lg border border-primary/40 bg-panel p-4 shadow-card"
    >
      <Textarea
        ref={textRef}
        rows={2}
        className="field-sizing-content max-h-80 min-h-15"
        aria-label={text.enterMemoryPlaceholder}
        placeholder={text.enterMemoryPlaceholder}
        readOnly={draft.isSaving}
        value={draft.content}
        onChange={({ target }) => draft.setContent(target.value)}
        onFinish={save}
      />
      <div className="flex flex-wrap items-center gap-2">
        <Select
          className="mr-auto w-40"
          aria-label={text.category}
          value={draft.category}
          onChange={({ target }) => draft.setCategory(target.value)}
        >
          {CATEGORIES.map((category) => (
            <option key={category} value={category}>
              {getCategoryLabel(category, language)}
            </option>
          ))}
        </Select>
        <Button variant="outline" onClick={draft.close}>
          {text.cancel}
        </Button>
        <Button disabled={!draft.content.trim()} busy={draft.isSaving} onClick={save}>
          {text.save}
        </Button>
      </div>
      {!isMemoryOn && draft.category !== ALWAYS_TOLD && (
        <p role="status" className="text-xs text-warning">
          {text.notTold}
        </p>
      )}
    </section>
  );
}
