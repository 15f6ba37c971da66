/*
 * Shows one memory, either to read with its badges and buttons or in an editor in the same place.
 * The parent chooses between them with isEditing and carries out the changes through actions.
 * Typed text is kept under a key made from the memory's id, and that key links the editor with the
 * badge that tells of an unsaved text. Buttons and keys go through actInRow, which settles the
 * focus once the action is over.
 */
import { ArrowRight, Check, Pause, Pencil, Play, Sparkles, Trash2, X } from 'lucide-react';
import { type KeyboardEvent, memo, useSyncExternalStore } from 'react';

import type { MemoryItem } from '../../../../shared/types/memory';
import { useDraft } from '../../hooks/useDraft';
import { classNames } from '../../lib/class-names';
import { isComposing } from '../../lib/composing';
import { focusEnd } from '../../lib/focus-end';
import { useLanguage, useText } from '../../lib/language';
import { readDraft, subscribeToDrafts } from '../../services/drafts';
import { Badge } from '../ui/Badge';
import { NOT_SAVED, Textarea } from '../ui/Input';
import { actInRow, CardButton } from './CardButton';
import { getCategoryLabel } from './category-labels';
import { MEMORY_TEXT } from './memory-texts';
import { SourceBadge } from './SourceBadge';
import { isDreamMemoryEntry, parseProvenanceConversationId } from './vector-memory-utils';

/**
 * The promises matter to the card: actInRow waits for them before it looks where the focus is. If
 * one rejects, that step is not reached.
 */
export interface MemoryActions {
  edit: (memory: MemoryItem) => void;
  /** Closes the editor when the text is stored, and resolves with whether it is. */
  save: (memory: MemoryItem, text: string) => Promise<boolean>;
  /**
   * Called by the cancel button and by Escape alike. Whether the typed text is dropped is settled
   * before, in the Editor.
   */
  cancel: (memory: MemoryItem) => void;
  remove: (memory: MemoryItem) => Promise<void>;
  toggle: (memory: MemoryItem) => Promise<void>;
  openConversation: (id: string) => void;
}

interface MemoryCardProps {
  memory: MemoryItem;
  /**
   * Replaces the text, the badges and the buttons by the editor; the link to the conversation
   * stays.
   */
  isEditing: boolean;
  /** The title of a conversation, or its id. */
  titleOf: (conversationId: string) => string;
  /**
   * Should be the same object from render to render, or memo has no effect.
   */
  actions: MemoryActions;
}

/**
 * memo compares each prop by identity. A card is skipped when its neighbour changes, provided that
 * memory, titleOf and actions are still the same objects.
 */
export const MemoryCard = memo(function MemoryCard(props: MemoryCardProps) {
  const { memory, isEditing, titleOf, actions } = props;
  const language = useLanguage();
  const text = MEMORY_TEXT[language];
  // A missing recallCount counts as 0, and 0 shows no badge. An updatedAt of 0 shows no date,
  // since it would read as one around the start of 1970.
  const { id, content, category, source, enabled, recallCount = 0, updatedAt } = memory;
  // Without a conversation id the link at the foot of the card is left out.
  const conversationId = parseProvenanceConversationId(memory.provenance);
  return (
    <div className="flex flex-col gap-2 rounded-lg border bg-panel px-4 pt-3 pb-2">
      {isEditing ? (
        <Editor {...props} />
      ) : (
        <>
          <p
            className={classNames(
              'max-h-96 overflow-y-auto text-base wrap-anywhere whitespace-pre-wrap',
              !enabled && 'text-faint',
            )}
          >
            {content}
          </p>
          <div className="flex items-center gap-2">
            <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2 gap-y-1 text-xs text-faint tabular-nums">
              <SourceBadge source={source} />
              {category && <Badge>{getCategoryLabel(category, language)}</Badge>}
              {isDreamMemoryEntry(id) && (
                <Badge tone="purple">
                  <Sparkles aria-hidden />
                  {text.dreamLabel}
                </Badge>
              )}
              {recallCount > 0 && <span>{text.recalled(recallCount)}</span>}
              <UnsavedBadge id={id} />
              {updatedAt > 0 && <time>{new Date(updatedAt).toLocaleDateString(text.locale)}</time>}
            </div>
            <CardButton label={text.editTitle} onClick={() => actions.edit(memory)}>
              <Pencil />
            </CardButton>
            <CardButton label={text.deleteTitle} onClick={() => actions.remove(memory)}>
              <Trash2 />
            </CardButton>
            <CardButton label={enabled ? text.disable : text.enable} onClick={() => actions.toggle(memory)}>
              {enabled ? <Pause /> : <Play />}
            </CardButton>
          </div>
        </>
      )}
      {conversationId && (
        <button
          type="button"
          onClick={() => actions.openConversation(conversationId)}
          className="flex w-fit max-w-full items-center gap-1 pb-1 text-xs text-primary hover:underline"
        >
          <span className="truncate">{text.fromConversation(titleOf(conversationId))}</span>
          <ArrowRight className="size-3 shrink-0" aria-hidden />
        </button>
      )}
    </div>
  );
});

/** An edited text waits for the next time that the editor is opened. */
function UnsavedBadge({ id }: { id: string }) {
  const text = useText(NOT_SAVED);
  // The snapshot is a boolean, so going from one typed text to another does not render the badge
  // again. A draft that is an empty string still counts as unsaved, because just undefined means
  // that there is none.
  const isUnsaved = useSyncExternalStore(subscribeToDrafts, () => readDraft(`memory:${id}`) !== undefined);
  return isUnsaved && <Badge tone="warning">{text}</Badge>;
}

/** A text that is neither saved nor cancelled is there again when the editor is opened again. */
function Editor({ memory, actions }: MemoryCardProps) {
  const text = useText(MEMORY_TEXT);
  // The key must be spelled as in UnsavedBadge, or the badge would look for a draft that is never
  // there.
  const draft = useDraft(`memory:${memory.id}`, memory.content);
  const cancel = () => {
    // Dropped before the editor closes, so that the card does not come back with the unsaved
    // badge.
    draft.drop();
    actions.cancel(memory);
  };
  // Hands back the result of draft.save, so that actInRow can wait for it, whether the button or
  // the text field started it.
  const save = () => draft.save((typed) => actions.save(memory, typed));
  // Stands on the element around the field and its buttons, so Escape works from any of the three.
  const takeKey = (event: KeyboardEvent) => {
    // During a composition Escape belongs to the input method and must not close the editor.
    if (event.key !== 'Escape' || isComposing(event)) return;
    // currentTarget has to be read now, as it is valid just while the event is handled. actInRow
    // also looks up the row before it waits, since this element goes away with the editor.
    void actInRow(event.currentTarget, () => actions.cancel(memory)); // the typed text is kept
  };
  return (
    <div className="flex items-end gap-2" onKeyDown={takeKey}>
      <Textarea
        ref={focusEnd}
        rows={2}
        className="field-sizing-content max-h-80 min-h-15"
        aria-label={text.editTitle}
        stored={memory.content}
        value={draft.value}
        onChange={({ target }) => draft.change(target.value)}
        onFinish={(field) => void actInRow(field, save)}
      />
      <CardButton label={text.save} onClick={save}>
        <Check />
      </CardButton>
      <CardButton label={text.cancel} onClick={cancel}>
        <X />
      </CardButton>
    </div>
  );
}
