/*
 * Draws the column of prompt sections, marks the selected one and puts a dot on those with a
 * custom text. It keeps no selection itself: a click on another section first waits for
 * onDirtyCheck, and only a yes reaches the parent through onSelect.
 */
import { Languages, type LucideIcon, Sparkles, Type } from 'lucide-react';

import { useOneTabStop } from '../../hooks/useOneTabStop';
import { useText } from '../../lib/language';
import { LIST_TEXT } from './agent-texts';

export interface SectionItem {
  id: string;
  title: string;
  /** Whether the text differs from the default. */
  isCustom: boolean;
}

/**
 * Partial, because an id need not have an icon of its own: 'principles' has no entry and is drawn
 * with the fallback, Sparkles.
 */
const SECTION_ICONS: Partial<Record<string, LucideIcon>> = {
  identity: Sparkles,
  'output-style': Type,
  language: Languages,
};

interface PromptSectionListProps {
  sections: SectionItem[];
  selectedId?: string;
  onSelect: (id: string) => void;
  /** Whether the current section may be left; asks the person when it has unsaved changes. */
  onDirtyCheck: () => Promise<boolean>;
}

export function PromptSectionList({ sections, selectedId, onSelect, onDirtyCheck }: PromptSectionListProps) {
  const text = useText(LIST_TEXT);
  const { column, tabIndexOf } = useOneTabStop();
  const choose = async (id: string) => {
    // The comparison comes first, so a click on the section that is already open neither asks
    // about unsaved changes nor selects it again.
    if (id !== selectedId && (await onDirtyCheck())) onSelect(id);
  };
  return (
    <nav
      aria-label={text.systemPrompt}
      {...column}
      className="flex w-48 shrink-0 flex-col gap-0.5 overflow-y-auto border-r bg-rail p-2"
    >
      <h2 className="px-2.5 pt-2 pb-1.5 text-2xs font-semibold tracking-wider text-faint uppercase">
        {text.systemPrompt}
      </h2>
      {sections.map(({ id, title, isCustom }) => {
        const Icon = SECTION_ICONS[id] ?? Sparkles;
        return (
          <button
            key={id}
            type="button"
            tabIndex={tabIndexOf(id === selectedId)}
            aria-current={id === selectedId || undefined}
            onClick={() => void choose(id)}
            className="ui-entry"
          >
            <Icon className="size-4 shrink-0" aria-hidden />
            <span className="min-w-0 flex-1 truncate">{title}</span>
            {isCustom && (
              <span
                role="img"
                aria-label={text.customized}
                data-tip={text.customized}
                className="size-1.5 shrink-0 rounded-full bg-primary"
              />
            )}
          </button>
        );
      })}
    </nav>
  );
}
