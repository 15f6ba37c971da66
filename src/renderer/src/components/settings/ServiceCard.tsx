import { Star } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';

import { classNames } from '../../lib/class-names';
import { Badge } from '../ui/Badge';
import { IconButton } from '../ui/Button';
import { usePassingFocus } from '../ui/ListRow';

interface ServiceCardProps {
  name: string;
  /** The kind of service. */
  badge: string;
  description?: string;
  isDefault: boolean;
  setDefaultLabel: string;
  onSetDefault: () => void;
  /** Buttons at the right end of the title. */
  actions?: ReactNode;
  children: ReactNode;
}

/** One provider of a service, of which one can be the default. */
export function ServiceCard({
  name,
  badge,
  description,
  isDefault,
  setDefaultLabel,
  onSetDefault,
  actions,
  children,
}: ServiceCardProps) {
  return (
    <section
      ref={usePassingFocus()}
      aria-label={name}
      className={classNames(
        'flex flex-col gap-3 rounded-lg border p-3.5 transition-colors',
        isDefault ? 'border-primary bg-primary/5' : 'bg-popover',
      )}
    >
      <header>
        <div className="-my-1 flex items-center gap-1.5">
          <IconButton
            label={setDefaultLabel}
            aria-pressed={isDefault}
            className="-ml-2 bg-transparent!"
            onClick={onSetDefault}
          >
            <Star className={isDefault ? 'fill-current text-warning' : 'text-faint'} />
          </IconButton>
          <h4 className="min-w-0 truncate text-sm font-medium">{name}</h4>
          <Badge>{badge}</Badge>
          <div className="ml-auto flex shrink-0 items-center gap-1">{actions}</div>
        </div>
        {description && <p className="mt-1 pl-7.5 text-xs text-muted-foreground">{description}</p>}
      </header>
      <div className="flex flex-col gap-3 pl-7.5 max-sm:pl-0">{children}</div>
    </section>
  );
}

/** The fields of a card. Enter in one of them saves, too; the form may go then, because the card is set up. */
export function ServiceForm({ onSave, ...rest }: { onSave: () => void } & ComponentProps<'form'>) {
  return (
    <form
      ref={usePassingFocus()}
      onSubmit={(event) => {
        event.preventDefault();
        onSave();
      }}
      {...rest}
    />
  );
}
