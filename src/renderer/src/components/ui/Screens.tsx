import { Activity, type ReactNode, useState } from 'react';

interface ScreensProps<Id extends string> {
  shown: Id;
  /** Screens with forms of the settings. They are only hidden while another one is shown, and keep what was typed. */
  kept: readonly Id[];
  children: (id: Id) => ReactNode;
}

/** Shows one of several screens. */
export function Screens<Id extends string>({ shown, kept, children }: ScreensProps<Id>) {
  const [opened, setOpened] = useState<readonly Id[]>([]);
  if (kept.includes(shown) && !opened.includes(shown)) setOpened([...opened, shown]);
  return [...new Set([...opened, shown])].map((id) => (
    <Activity key={id} mode={id === shown ? 'visible' : 'hidden'}>
      {children(id)}
    </Activity>
  ));
}
