/*
 * Shows a note's tags as removable badges, followed by a field for a new one. The tag list and the
 * half-typed text both belong to the parent: changes go out through onChange and onType and come
 * back as props. Typed text becomes a tag on Enter or when the field loses the focus.
 */
import { X } from 'lucide-react';
import { useRef } from 'react';

import { bareTag } from '../../../../shared/tags';
import { classNames } from '../../lib/class-names';
import { isComposing } from '../../lib/composing';
import { useText } from '../../lib/language';
import { withTag } from '../../services/inbox-triage';
import { INBOX_TEXT } from './inbox-texts';

interface TagsEditorProps {
  tags: string[];
  onChange: (tags: string[]) => void;
  /** What stands in the field for a new tag. */
  typed: string;
  onType: (typed: string) => void;
  /** Tags that no other note has. */
  highlightTags: string[];
}

export function TagsEditor({ tags, onChange, typed, onType, highlightTags }: TagsEditorProps) {
  const text = useText(INBOX_TEXT);
  const field = useRef<HTMLInputElement>(null);
  // The highlighted tags and the shown ones both pass through bareTag, so that they are compared
  // in the same form.
  const newTags = new Set(highlightTags.map(bareTag));

  const add = () => {
    // Every blur arrives here, also that of an empty field, which must not change the tags.
    if (!typed) return;
    onChange(withTag(tags, typed));
    // Clearing the field keeps the blur that follows an Enter from adding the same text again.
    onType('');
  };

  return (
    <div className="mt-1 flex flex-wrap items-center gap-1">
      {tags.map((tag, place) => {
        const name = bareTag(tag);
        const isNew = newTags.has(name);
        return (
          <span key={place} className="ui-badge max-w-full pr-0" data-tone={isNew ? 'primary' : 'neutral'}>
            <span className={classNames('truncate', isNew && 'font-semibold')} data-tip={`#${name}`}>
              {isNew && '*'}#{name}
            </span>
            {isNew && <span className="font-semibold">{text.newTag}</span>}
            <button
              type="button"
              aria-label={`${text.removeTag} #${name}`}
              className="-my-1 -ml-1 grid size-6 shrink-0 place-items-center rounded-sm hover:text-foreground"
              onClick={() => {
                // Removal goes by place, so of two equal tags just the clicked one goes. toSpliced
                // copies, which leaves the parent's array as it was.
                onChange(tags.toSpliced(place, 1));
                // Badges are keyed by place: when the first of three goes, its button is reused
                // for the second tag. Without this line the focus could stay there, or be lost
                // with the last badge.
                field.current?.focus({ preventScroll: true });
              }}
            >
              <X />
            </button>
          </span>
        );
      })}
      <input
        ref={field}
        aria-label={text.addTag}
        placeholder={text.addTag}
        spellCheck={false}
        className="h-5 w-18 flex-1 rounded-xs bg-transparent px-1 text-xs outline-offset-0"
        value={typed}
        onChange={({ target }) => onType(target.value)}
        onBlur={add}
        onKeyDown={(event) => {
          // An Enter that belongs to an unfinished composition must not add half a word.
          if (event.key === 'Enter' && !isComposing(event)) add();
        }}
      />
    </div>
  );
}
