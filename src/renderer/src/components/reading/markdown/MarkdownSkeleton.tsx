/*
 * Draws a pulsing outline of a note from grey bars: a bordered box with two rows, then a heading,
 * text lines, a rule, a smaller heading and a list. It has no props or state, and aria-hidden
 * keeps it from screen readers.
 */
import { classNames } from '../../../lib/class-names';

const bar = (className: string) => <div className={classNames('h-3.5 rounded-xs bg-secondary', className)} />;

/** Loading placeholder (skeleton) of a note. */
export function MarkdownSkeleton() {
  // The widths double as React keys, so they must differ within one list; separate lists may
  // repeat one.
  return (
    <div className="flex animate-pulse flex-col gap-3" aria-hidden>
      <div className="mb-3 flex flex-col gap-3 rounded-lg border p-3">
        {['w-24', 'w-32'].map((width) => (
          <div key={width} className="flex items-center gap-2">
            <div className="size-3.5 rounded-xs bg-secondary" />
            {bar('w-16')}
            {bar(`ml-auto ${width}`)}
          </div>
        ))}
      </div>
      {bar('mb-2 h-6 w-[70%]')}
      {['w-full', 'w-[94%]', 'w-[88%]', 'w-[45%]'].map((width) => (
        <div key={width}>{bar(width)}</div>
      ))}
      <div className="my-3 border-t" />
      {bar('mb-1 h-5 w-[45%]')}
      {['w-3/4', 'w-[60%]', 'w-[45%]'].map((width) => (
        <div key={width} className="flex items-center gap-2 pl-2">
          <div className="size-1.5 rounded-full bg-secondary" />
          {bar(width)}
        </div>
      ))}
    </div>
  );
}
