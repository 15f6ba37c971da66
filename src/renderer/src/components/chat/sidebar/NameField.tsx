import { useRef, useState } from 'react';

import { isRecord } from '../../../../../shared/values';
import { isComposing } from '../../../lib/composing';
import { keepDraft, readDraft } from '../../../services/drafts';

/** The draft of the one name that is being edited, with the key of its row. */
const DRAFT = 'sidebar-name';

function readNameDraft(): { rowKey: string; name: string } | undefined {
  const draft = readDraft(DRAFT);
  return isRecord(draft) ? { rowKey: String(draft.rowKey), name: String(draft.name) } : undefined;
}

/** The row whose name was being edited when the page was reloaded. */
export const readEditedRow = (): string | null => readNameDraft()?.rowKey ?? null;

interface NameFieldProps {
  rowKey: string;
  value?: string;
  label: string;
  placeholder?: string;
  /** Enter does nothing before there is a name. */
  isNew?: boolean;
  /** Called with the trimmed name, or with null after Escape. */
  onEnd: (name: string | null) => void;
}

const selectAll = (field: HTMLInputElement | null) => field?.select();

/** Inline editing of a name. Enter and blur save it, Escape cancels. */
export function NameField({ rowKey, value, label, placeholder, isNew = false, onEnd }: NameFieldProps) {
  const hasEnded = useRef(false);
  const [draft] = useState(readNameDraft);
  const end = (name: string | null) => {
    if (hasEnded.current) return; // some browsers fire blur when a focused field is removed
    hasEnded.current = true;
    keepDraft(DRAFT, undefined);
    onEnd(name);
  };
  return (
    <input
      autoFocus
      ref={selectAll}
      aria-label={label}
      defaultValue={draft?.rowKey === rowKey ? draft.name : value}
      placeholder={placeholder}
      spellCheck={false}
      className="h-6 w-full min-w-0 rounded-xs border border-ring bg-background px-1 text-sm text-foreground outline-none"
      onChange={({ target }) => keepDraft(DRAFT, { rowKey, name: target.value })}
      onKeyDown={(event) => {
        if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        event.preventDefault(); // the row gets the focus back at once, and the same key press would click it
        const name = event.currentTarget.value.trim();
        if (event.key === 'Escape') end(null);
        else if (name || !isNew) end(name);
      }}
      onBlur={(event) => end(event.target.value.trim())}
    />
  );
}
