/*
 * Draws a tab row and one panel on top of the Radix tabs. The parent owns the chosen value: a
 * click only reports the new one through `onValueChange`, and the parent then passes both the
 * value and the matching children.
 */
import { Tabs as Radix } from 'radix-ui';
import type { ReactNode } from 'react';

import { classNames } from '../../lib/class-names';

/**
 * `SegmentedControl` takes its options in this shape too, and allows numbers there; `Tabs` narrows
 * the value to strings.
 */
export interface Choice<Value extends string | number> {
  value: Value;
  label: string;
  icon?: ReactNode;
}

interface TabsProps<Value extends string> {
  value: Value;
  onValueChange: (value: Value) => void;
  tabs: Choice<Value>[];
  /** The panel of the chosen tab. */
  children?: ReactNode;
  className?: string;
}

/** A row of underlined tabs with one panel below it. */
export function Tabs<Value extends string>({
  value,
  onValueChange,
  tabs,
  children,
  className,
}: TabsProps<Value>) {
  // The one `Radix.Content` carries the current value, so it is active whichever tab is chosen,
  // and only its children change.
  return (
    <Radix.Root
      value={value}
      onValueChange={(next) => onValueChange(next as Value)}
      className={classNames('flex min-h-0 flex-col', className)}
    >
      <Radix.List className="flex shrink-0 gap-4 overflow-x-auto overflow-y-hidden border-b">
        {tabs.map((tab) => (
          <Radix.Trigger
            key={tab.value}
            value={tab.value}
            className="-mb-px flex h-9 shrink-0 items-center gap-1.5 border-b-2 border-transparent text-sm whitespace-nowrap text-muted-foreground transition-colors -outline-offset-2 select-none hover:text-foreground data-[state=active]:border-primary data-[state=active]:font-medium data-[state=active]:text-foreground"
          >
            {tab.icon}
            {tab.label}
          </Radix.Trigger>
        ))}
      </Radix.List>
      <Radix.Content value={value} className="min-h-0 flex-1 pt-4 outline-none">
        {children}
      </Radix.Content>
    </Radix.Root>
  );
}
