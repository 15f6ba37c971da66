/*
 * Builds one button for both states of the rail. The label moves between FadingText and data-tip
 * with isExpanded, while aria-label carries it in both, so a collapsed button still has a name for
 * screen readers. The active state shows in the colours, the bar at the left edge, the larger icon
 * and aria-current together.
 */
import type { ComponentProps, ReactNode } from 'react';

import { classNames } from '../../../lib/class-names';
import { FadingText } from './FadingText';

interface RailButtonProps extends ComponentProps<'button'> {
  label: string;
  isExpanded: boolean;
  isActive?: boolean;
  /** Shown after the label. */
  extra?: ReactNode;
}

/** A row of the rail: an icon with its label beside it, or in a tooltip when the rail is collapsed. */
export function RailButton({
  label,
  isExpanded,
  isActive = false,
  extra,
  children,
  ...rest
}: RailButtonProps) {
  // The remaining props are spread last, so a className or aria-label given by the caller replaces
  // the one built here instead of joining it.
  return (
    <button
      type="button"
      aria-label={label}
      aria-current={isActive ? 'page' : undefined}
      data-tip={isExpanded ? undefined : label}
      data-tip-side="right"
      className={classNames(
        'relative flex h-9 low:h-8 w-full shrink-0 items-center overflow-hidden rounded-md text-sm transition-colors focus-visible:-outline-offset-2',
        isActive
          ? 'bg-primary/10 font-semibold text-primary'
          : 'text-muted-foreground hover:bg-accent hover:text-accent-foreground',
      )}
      {...rest}
    >
      {isActive && <span className="absolute inset-y-2 left-0 w-[3px] rounded-full bg-primary" />}
      <span
        className={classNames(
          'grid size-9 low:h-8 shrink-0 place-items-center transition-transform duration-base ease-calm',
          isActive && 'scale-110',
        )}
      >
        {children}
      </span>
      <FadingText shown={isExpanded} className="flex-1 pl-1 text-left">
        {label}
      </FadingText>
      {isExpanded && extra}
    </button>
  );
}
