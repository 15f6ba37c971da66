import { Check } from 'lucide-react';

/**
 * A short confirmation that floats over the lower edge of its section, or of the window while that edge is out of
 * sight. It takes up no room, so nothing moves when it comes and goes.
 */
export function SavedNotice({ children }: { children: string }) {
  return (
    <div className="pointer-events-none sticky bottom-8 z-sticky -mt-4 flex h-0 translate-y-4 items-center justify-center">
      <p
        role="status"
        className="flex animate-pop-in items-center gap-1.5 rounded-full border bg-popover px-3 py-1 text-xs font-medium text-success shadow-popover [&>svg]:size-3.5"
      >
        <Check aria-hidden />
        {children}
      </p>
    </div>
  );
}
