import { ArrowRight, Check, Pause, Pencil, Play, Sparkles, Trash2, X } from 'lucide-react';
import { memo, useState } from 'react';

import type { MemoryItem } from '../../../../shared/types/memory';
import type { Language } from '../../../../shared/types/settings';
import { MEMORY_CATEGORY_LABELS } from '../../lib/chat-constants';
import { classNames } from '../../lib/class-names';
import { isDreamMemoryEntry, parseProvenanceConversationId } from '../settings/vector-memory-utils';
import { Badge } from '../ui/Badge';
import { Textarea } from '../ui/Input';
import { CardButton } from './CardButton';
import { MEMORY_TEXT } from './memory-texts';
import { SourceBadge } from './SourceBadge';

export interface MemoryActions {
  edit: (memory: MemoryItem) => void;
  /** Keeps the text of an open editor, so that it outlasts the editor itself. */
  keepDraft: (memory: MemoryItem, text: string) => void;
  save: (memory: MemoryItem, text: string) => Promise<void>;
  cancel: (memory: MemoryItem) => void;
  remove: (memory: MemoryItem) => Promise<void>;
  toggle: (memory: MemoryItem) => Promise<void>;
  openConversation: (id: string) => void;
}

interface MemoryCardProps {
  memory: MemoryItem;
  /** The text that its editor opens with; undefined while it is not being edited. */
  draft: string | undefined;
  /** The title of a conversation, or its id. */
  titleOf: (conversationId: string) => string;
  actions: MemoryActions;
  language: Language;
}

export const MemoryCard = memo(function MemoryCard(props: MemoryCardProps) {
  const { memory, draft, titleOf, actions, language } = props;
  const text = MEMORY_TEXT[language];
  const { id, content, category, source, enabled, recallCount = 0, updatedAt } = memory;
  const conversationId = parseProvenanceConversationId(memory.provenance);
  return (
    <div className="flex flex-col gap-2 rounded-lg border bg-panel px-4 pt-3 pb-2">
      {draft !== undefined ? (
        <Editor {...props} draft={draft} />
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
              {category && <Badge>{MEMORY_CATEGORY_LABELS[category] ?? category}</Badge>}
              {isDreamMemoryEntry(id) && (
                <Badge tone="purple">
                  <Sparkles aria-hidden />
                  {text.dreamLabel}
                </Badge>
              )}
              {recallCount > 0 && <span>{`${text.recallTimes} ${recallCount} ${text.times}`}</span>}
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
          <span className="truncate">{`${text.fromConversation}「${titleOf(conversationId)}」`}</span>
          <ArrowRight className="size-3 shrink-0" aria-hidden />
        </button>
      )}
    </div>
  );
});

function Editor({ memory, draft, actions, language }: MemoryCardProps & { draft: string }) {
  const text = MEMORY_TEXT[language];
  const [content, setContent] = useState(draft);
  return (
    <div className="flex items-end gap-2">
      <Textarea
        ref={focusEnd}
        rows={2}
        className="field-sizing-content max-h-80 min-h-15"
        aria-label={text.editTitle}
        value={content}
        onChange={({ target }) => {
          setContent(target.value);
          actions.keepDraft(memory, target.value);
        }}
      />
      <CardButton label={text.save} onClick={() => actions.save(memory, content)}>
        <Check />
      </CardButton>
      <CardButton label={text.cancel} onClick={() => actions.cancel(memory)}>
        <X />
      </CardButton>
    </div>
  );
}

function focusEnd(field: HTMLTextAreaElement | null): void {
  field?.focus();
  field?.setSelectionRange(field.value.length, field.value.length);
}
