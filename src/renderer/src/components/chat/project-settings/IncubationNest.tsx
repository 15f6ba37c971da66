/*
 * Lays out a row of sockets, one for each id in `incubating`, and ends it with a button for
 * adding. The parent owns the list and the focus: clicks go up through the callbacks, and the row
 * changes when new props come down. Two web animations accompany this: the row pops in when its
 * length changes, and a ring expands around the focused socket.
 */
import { Egg, Plus, X } from 'lucide-react';
import { type MouseEvent, useLayoutEffect, useRef } from 'react';

import type { SkillListItem } from '../../../../../shared/types/skills';
import { classNames } from '../../../lib/class-names';
import { useText } from '../../../lib/language';
import { prefersReducedMotion } from '../../../lib/prefers-reduced-motion';
import { outBack } from './sheet-motion';
import { TEXT } from './sheet-texts';

/**
 * Read once, when the module loads; a later change of the system setting has no effect on the
 * entrances until the window is reloaded.
 */
const REDUCED = prefersReducedMotion();

interface IncubationNestProps {
  incubating: string[];
  /**
   * Used for the names; an id without an entry is shown as it is.
   */
  skillMap: ReadonlyMap<string, SkillListItem>;
  focusedId: string | null;
  onFocus: (id: string) => void;
  onRemove: (id: string) => void;
  onAddClick: () => void;
}

/** One socket for each incubating skill of the project, and an empty one to add another. */
export function IncubationNest({ incubating, skillMap, focusedId, ...on }: IncubationNestProps) {
  const text = useText(TEXT);
  const row = useRef<HTMLUListElement>(null);
  const count = incubating.length;
  // Depends on the count, so a new array of the same length replays nothing, while adding or
  // removing a skill replays the whole row. Three skills make four sockets with the empty one,
  // starting after 0, 60, 120 and 180 ms. `backwards` keeps those that wait small and transparent
  // until their turn.
  useLayoutEffect(() => {
    if (REDUCED || !row.current) return;
    const entrances = [...row.current.children].map((socket, place) =>
      socket.animate([{ transform: 'scale(0.5)', opacity: 0 }, {}], {
        duration: 300,
        delay: 60 * place,
        easing: outBack(1.8),
        fill: 'backwards',
      }),
    );
    // Ends entrances that are still running before the next ones start on the same elements.
    return () => entrances.forEach((entrance) => entrance.cancel());
  }, [count]);

  return (
    <ul ref={row} className="flex flex-wrap gap-x-2 gap-y-3">
      {incubating.map((id) => (
        <FilledSocket
          key={id}
          name={skillMap.get(id)?.name ?? id}
          isFocused={id === focusedId}
          onFocus={() => on.onFocus(id)}
          onRemove={() => on.onRemove(id)}
        />
      ))}
      <li className="flex w-17 flex-col items-center gap-1">
        <button
          type="button"
          className="grid size-12 place-items-center rounded-full border border-dashed border-border-strong text-faint transition-colors hover:border-primary hover:bg-primary/10 hover:text-primary"
          aria-label={text.putIn}
          data-tip={text.putIn}
          data-empty-socket
          onClick={on.onAddClick}
        >
          <Plus />
        </button>
        <span className="text-center text-2xs text-faint">{text.emptySocket}</span>
      </li>
    </ul>
  );
}

interface FilledSocketProps {
  name: string;
  isFocused: boolean;
  onFocus: () => void;
  onRemove: () => void;
}

/**
 * The skill's own button must stay the first one in the item, because `remove` looks for the first
 * button of the next socket. Otherwise the focus would land on a remove button, and pressing Enter
 * again would take out another skill.
 */
function FilledSocket({ name, isFocused, onFocus, onRemove }: FilledSocketProps) {
  const text = useText(TEXT);
  // The focus moves before `onRemove`, while the pressed button is still in the page; afterwards
  // `closest` and the sibling could lead nowhere. From the last skill it goes to the button for
  // adding.
  const remove = ({ currentTarget }: MouseEvent) => {
    // Moves the focus to the next socket, for keyboard users; there always is one.
    currentTarget.closest('li')?.nextElementSibling?.querySelector('button')?.focus();
    onRemove();
  };
  return (
    <li className="flex w-17 flex-col items-center gap-1">
      <div className="relative">
        {isFocused && (
          <span ref={keepExpanding} className="absolute inset-0 rounded-full border border-primary" />
        )}
        <button
          type="button"
          className={classNames(
            'relative grid size-12 place-items-center rounded-full border bg-muted text-muted-foreground transition hover:border-border-strong hover:text-foreground',
            isFocused &&
              'hatchery-focused scale-105 border-primary text-primary hover:border-primary hover:text-primary',
          )}
          aria-label={name}
          aria-pressed={isFocused}
          data-tip={name}
          onClick={onFocus}
        >
          <Egg className={classNames('size-5 transition-transform', isFocused && 'scale-110')} />
        </button>
        <button
          type="button"
          className="hatchery-remove absolute -top-1 -right-1 grid size-4.5 place-items-center after:absolute after:-inset-1 rounded-full border bg-popover text-muted-foreground shadow-raised transition hover:border-destructive hover:text-destructive"
          aria-label={`${text.remove} ${name}`}
          data-tip={text.remove}
          onClick={remove}
        >
          <X className="size-3" />
        </button>
      </div>
      <span
        className={classNames(
          'max-w-17 truncate text-2xs text-muted-foreground',
          isFocused && 'font-semibold text-primary',
        )}
      >
        {name}
      </span>
    </li>
  );
}

/**
 * Web animation instead of CSS: the style sheets stop animations for prefers-reduced-motion, but this one marks the
 * selection. It comes to rest after half a minute, and is cancelled together with the ring: the browser would go on to
 * compute an animation of an element that is no longer in the page.
 */
function keepExpanding(ring: HTMLElement | null): () => void {
  // Twenty rounds of 1.6 s make 32 s. The function stands outside the component, so re-rendering
  // does not restart the ring. React calls the returned function when the ring goes away, instead
  // of calling the ref with null.
  const keyframes = { transform: ['scale(1.05)', 'scale(1.4)'], opacity: [0.8, 0] };
  const expansion = ring?.animate(keyframes, { duration: 1600, iterations: 20, easing: 'ease-out' });
  return () => expansion?.cancel();
}
