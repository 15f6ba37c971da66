/*
 * Wraps a native button in the look of a selectable card, where aria-pressed marks the chosen one.
 */
import type { ComponentProps } from 'react';

import { classNames } from '../../lib/class-names';

/** A large option button of the onboarding steps. */
export function ChoiceCard(props: ComponentProps<'button'>) {
  // The props are spread last: a className from the caller replaces the classes here instead of
  // joining them.
  return (
    <button
      type="button"
      className={classNames(
        'relative flex flex-col rounded-xl border bg-popover p-5 text-left shadow-card transition-[border-color,background-color,translate,opacity] duration-fast',
        'enabled:hover:-translate-y-0.5 enabled:hover:border-primary',
        'aria-pressed:border-primary aria-pressed:bg-[color-mix(in_oklab,var(--color-primary)_7%,var(--color-popover))]',
        'focus-visible:-outline-offset-1 disabled:opacity-55',
      )}
      {...props}
    />
  );
}
