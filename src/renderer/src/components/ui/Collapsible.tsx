/*
 * Puts a clickable header with a chevron above content that folds away, using the Radix
 * collapsible. Radix tracks whether it is open and writes that to `data-state`, from which the
 * styles turn the chevron and choose the animation.
 */
import { ChevronRight } from 'lucide-react';
import { Collapsible as Radix } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';

import { classNames } from '../../lib/class-names';

/**
 * With `open` the parent holds the state and must update it in `onOpenChange`; with `defaultOpen`
 * Radix holds it.
 */
interface CollapsibleProps extends Pick<
  ComponentProps<typeof Radix.Root>,
  'open' | 'defaultOpen' | 'onOpenChange' | 'disabled' | 'className'
> {
  /** The header; a click anywhere on it expands and collapses. */
  title: ReactNode;
  /** Mounted only while it is expanded. */
  children: ReactNode;
}

export function Collapsible({ title, children, className, ...rest }: CollapsibleProps) {
  return (
    <Radix.Root className={classNames('group/fold', className)} {...rest}>
      <Radix.Trigger className="flex w-full items-center gap-1.5 rounded-sm py-1 text-left text-sm select-none">
        <ChevronRight
          className="size-3.5 shrink-0 text-faint transition-transform duration-base group-data-[state=open]/fold:rotate-90"
          aria-hidden
        />
        <span className="min-w-0 flex-1">{title}</span>
      </Radix.Trigger>
      <Radix.Content className="overflow-hidden data-[state=closed]:animate-fold data-[state=open]:animate-unfold">
        {children}
      </Radix.Content>
    </Radix.Root>
  );
}
