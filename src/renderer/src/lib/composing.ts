import type { KeyboardEvent } from 'react';

/** True while an input method (IME) composes a word: its Enter and Escape must not submit or close anything. */
export const isComposing = ({ nativeEvent }: KeyboardEvent): boolean =>
  nativeEvent.isComposing || nativeEvent.keyCode === 229;
