/*
 * Draws one built-in tool as a list item, in the first of four forms that applies: a core tool has
 * a badge, a tool governed by another setting has a note, an unavailable one is greyed, and the
 * rest have a switch. The switch keeps no state; it shows `toggledOff` and reports clicks to the
 * parent. All forms share one layout component, whose `li` root needs a list around it.
 */
import { Power, PowerOff, Shield } from 'lucide-react';
import type { ReactNode } from 'react';

import { findTool } from '../../../../shared/built-in-tools';
import type { ToolCatalogEntry } from '../../../../shared/types/chat';
import { classNames } from '../../lib/class-names';
import { useLanguage } from '../../lib/language';
import { Badge } from '../ui/Badge';
import { getInfraNote } from './infra-note';
import { TEXT } from './tool-texts';

interface ToolRowProps {
  tool: ToolCatalogEntry;
  toggledOff: boolean;
  /**
   * `enable` is the state wanted after the click. The switch passes `toggledOff` for it: true for
   * a tool that is off, which asks to turn it on.
   */
  onToggle: (name: string, enable: boolean) => void;
}

/** One tool. It has a switch only where its state is decided here, and not by the program or by other settings. */
export function ToolRow({ tool, toggledOff, onToggle }: ToolRowProps) {
  const { name, label, description, isAvailable } = tool;
  const language = useLanguage();
  const text = TEXT[language];
  const StateIcon = isAvailable ? Power : PowerOff;

  // Tested first, so a core tool shows neither a note nor a switch, whatever `isAvailable` and
  // `toggledOff` say.
  if (findTool(name)?.isCore) {
    return (
      <Row icon={<Shield />} label={label} description={description} isMono>
        <Badge tone="primary">{text.protectedBadge}</Badge>
      </Row>
    );
  }
  const note = getInfraNote(name, isAvailable, language);
  // An empty note means that no other setting governs the tool. Otherwise the note takes the place
  // of the description, also while the tool is unavailable.
  if (note) {
    return <Row icon={<StateIcon />} label={label} note={note} className="text-muted-foreground" />;
  }
  if (!isAvailable) {
    return (
      <Row icon={<PowerOff />} label={label} description={description} className="text-muted-foreground" />
    );
  }
  return (
    <Row
      icon={
        <button
          type="button"
          role="switch"
          aria-checked={!toggledOff}
          aria-label={label}
          onClick={() => onToggle(name, toggledOff)}
          className="grid size-7 place-items-center rounded-md text-faint transition-colors hover:bg-accent aria-checked:bg-primary/10 aria-checked:text-primary aria-checked:hover:bg-primary/20"
        >
          {toggledOff ? <PowerOff /> : <Power />}
        </button>
      }
      label={label}
      description={description}
      className={classNames(toggledOff && 'text-muted-foreground')}
    />
  );
}

interface RowProps {
  icon: ReactNode;
  label: string;
  description?: string;
  note?: string;
  isMono?: boolean;
  className?: string;
  children?: ReactNode;
}

const Row = ({ icon, label, description, note, isMono, className, children }: RowProps) => (
  <li className={classNames('flex min-h-11 items-start gap-3 px-2 py-1.5', className)}>
    <span className="mt-1 grid size-7 shrink-0 place-items-center text-faint [&_svg]:size-4">{icon}</span>
    <div className="min-w-0 flex-1">
      <p className={classNames('text-sm font-medium', isMono && 'font-mono')}>{label}</p>
      {description && <p className="text-xs text-muted-foreground">{description}</p>}
      {note && <p className="text-xs text-muted-foreground">{note}</p>}
    </div>
    {children}
  </li>
);
