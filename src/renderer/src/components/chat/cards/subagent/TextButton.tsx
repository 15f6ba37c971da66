import type { ReactNode } from 'react';

/** A link within a card; the card around it does not hear of the click. */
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
