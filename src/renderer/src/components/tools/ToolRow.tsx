import { Power, PowerOff, Shield } from 'lucide-react';
import type { ReactNode } from 'react';

import type { ToolCatalogEntry } from '../../../../shared/types/chat';
import { classNames } from '../../lib/class-names';
import { INFRA_DEPENDENT_TOOLS, PROTECTED_TOOLS } from '../chat/input/toolbar/tool-categories';
import { Badge } from '../ui/Badge';
import { getInfraNote } from './infra-note';
import { TEXT } from './tool-texts';

interface ToolRowProps {
  tool: ToolCatalogEntry;
  toggledOff: boolean;
  onToggle: (name: string, enable: boolean) => void;
  isZh: boolean;
}

/** One tool. It has a switch only where its state is decided here, and not by the program or by other settings. */
export function ToolRow({ tool, toggledOff, onToggle, isZh }: ToolRowProps) {
  const { name, label, description, isAvailable } = tool;
  const text = TEXT[isZh ? 'zh' : 'en'];
  const StateIcon = isAvailable ? Power : PowerOff;

  if (PROTECTED_TOOLS.has(name)) {
    return (
      <Row icon={<Shield />} label={label} description={description} isMono>
        <Badge tone="primary">{text.protectedBadge}</Badge>
      </Row>
    );
  }
  if (INFRA_DEPENDENT_TOOLS.has(name)) {
    const note = getInfraNote(name, isAvailable, isZh);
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
  /** In Chinese, as the label is, whatever the language of the window. */
  description?: string;
  note?: string;
  isMono?: boolean;
  className?: string;
  children?: ReactNode;
}

const Row = ({ icon, label, description, note, isMono, className, children }: RowProps) => (
  <li className={classNames('flex min-h-11 items-center gap-3 px-2 py-1.5', className)}>
    <span className="grid size-7 shrink-0 place-items-center text-faint [&_svg]:size-4">{icon}</span>
    <div className="min-w-0 flex-1">
      <p lang="zh-CN" className={classNames('text-sm font-medium', isMono && 'font-mono')}>
        {label}
      </p>
      {description && (
        <p lang="zh-CN" className="text-xs text-muted-foreground">
          {description}
        </p>
      )}
      {note && <p className="text-xs text-muted-foreground">{note}</p>}
    </div>
    {children}
  </li>
);
