import { X } from 'lucide-react';
import { useRef, useState } from 'react';

import { bareTag } from '../../../../shared/tags';
import { classNames } from '../../lib/class-names';
import { isComposing } from '../../lib/composing';

interface TagsEditorProps {
  tags: string[];
  onChange: (tags: string[]) => void;
  /** Tags that no other note has. */
  highlightTags: string[];
  removeLabel: string;
}

export function TagsEditor({ tags, onChange, highlightTags, removeLabel }: TagsEditorProps) {
  const field = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState('');
  const newTags = new Set(highlightTags.map(bareTag));

  const add = () => {
    const tag = bareTag(typed);
    if (tag && !tags.some((other) => bareTag(other) === tag)) onChange([...tags, `#${tag}`]);
    setTyped('');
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
            {isNew && <span className="font-semibold">NEW</span>}
            <button
              type="button"
              aria-label={`${removeLabel} #${name}`}
              className="-my-1 -ml-1 grid size-6 shrink-0 place-items-center rounded-sm hover:text-foreground"
              onClick={() => {
                onChange(tags.toSpliced(place, 1));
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
        aria-label="+ Add tag"
        placeholder="+ Add tag"
        spellCheck={false}
        className="h-5 w-18 flex-1 rounded-xs bg-transparent px-1 text-xs outline-offset-0"
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={add} // or "Accept" would drop a tag that was typed without Enter
        onKeyDown={(event) => {
          if (event.key === 'Enter' && !isComposing(event)) add();
        }}
      />
    </div>
  );
}
