import type { KeyboardEvent } from 'react';

/** True while an input method still composes a word: its Enter and Escape are not meant for us. */
export const isComposing = ({ nativeEvent }: KeyboardEvent): boolean =>
  nativeEvent.isComposing || nativeEvent.keyCode === 229;
