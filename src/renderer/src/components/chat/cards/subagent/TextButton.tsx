import type { ReactNode } from 'react';

/** Link inside a card. Stops the event propagation, so that the card does not get the click. */
export const TextButton = ({ onClick, children }: { onClick: () => void; children: ReactNode }) => (
  <button
    type="button"
    className="mt-1.5 rounded-xs text-xs font-medium text-primary hover:underline"
    onClick={(event) => {
      event.stopPropagation();
      onClick();
    }}
  >
    {children}
  </button>
);
