import { type FocusEvent, useState } from 'react';

import { moveFocusWithArrows } from '../lib/arrow-focus';

/**
 * Roving tab index for a column of buttons: Tab reaches the current one and leaves the column again, the arrow keys
 * reach the others.
 */
export function useOneTabStop() {
  const [hasFocus, setHasFocus] = useState(false);
  return {
    column: {
      onKeyDown: moveFocusWithArrows,
      onFocus: () => setHasFocus(true),
      onBlur: ({ currentTarget, relatedTarget }: FocusEvent) =>
        setHasFocus(currentTarget.contains(relatedTarget)),
    },
    tabIndexOf: (isCurrent: boolean) => (isCurrent && !hasFocus ? 0 : -1),
  };
}
