/*
 * Lists skills as cards whose button hands the id and its own `li` to `onSocket`. The sheet starts
 * the spark at that `li` and later looks for a button in the element next to it to move the focus,
 * so the cards have to stay siblings that each contain a button.
 */
import { Plus } from 'lucide-react';

import type { SkillListItem } from '../../../../../shared/types/skills';
import { useText } from '../../../lib/language';
import { Button } from '../../ui/Button';
import { TEXT } from './sheet-texts';

interface SkillCodexProps {
  skills: SkillListItem[];
  /** Text that is shown when there are no skills. */
  placeholder: string;
  /** `card` is the start of the spark animation. */
  onSocket: (id: string, card: HTMLElement | null) => void;
}

/** The skills that are not incubating in the project yet. */
export function SkillCodex({ skills, placeholder, onSocket }: SkillCodexProps) {
  const text = useText(TEXT);
  // The sheet also passes an empty list while it loads, so `placeholder` has to cover loading, no
  // skills and no match; these cases look the same from here.
  if (skills.length === 0) return <p className="py-8 text-center text-xs text-faint">{placeholder}</p>;
  return (
    <ul className="grid grid-cols-2 gap-2">
      {skills.map(({ id, name, description }) => (
        <li
          key={id}
          className="flex min-w-0 flex-col items-start rounded-lg border bg-panel p-2.5 transition-colors hover:border-border-strong"
        >
          <span className="max-w-full truncate text-sm font-medium">{name}</span>
          {description && <span className="max-w-full truncate text-xs text-faint">{description}</span>}
          <Button
            variant="secondary"
            size="sm"
            className="mt-2"
            aria-label={`${text.socket} ${name}`}
            onClick={({ currentTarget }) => onSocket(id, currentTarget.closest('li'))}
          >
            <Plus aria-hidden />
            {text.socket}
          </Button>
        </li>
      ))}
    </ul>
  );
}
