import { type ComponentProps, type UIEvent, useMemo, useState } from 'react';

/** Chunks of a text that split no surrogate pair (emoji). */
const CHUNKS = /[^]{1,8000}(?![\uDC00-\uDFFF])/g;
/** How far below the visible part text is rendered in advance. */
const AHEAD_PX = 1000;

interface LongTextProps extends Omit<ComponentProps<'pre'>, 'children' | 'onScroll'> {
  children: string;
}

/** A scrollable text with lazy rendering: more chunks are laid out only as the person scrolls towards them. */
export function LongText({ children: text, ...rest }: LongTextProps) {
  const pieces = useMemo(() => text.match(CHUNKS) ?? [], [text]);
  const [count, setCount] = useState(1);
  const drawMore = ({ currentTarget: box }: UIEvent<HTMLPreElement>) => {
    const isNearEnd =
      box.scrollTop + box.clientHeight + AHEAD_PX > box.scrollHeight &&
      box.scrollLeft + box.clientWidth + AHEAD_PX > box.scrollWidth;
    if (isNearEnd && count < pieces.length) setCount(count + 1);
  };
  return (
    <pre tabIndex={0} onScroll={drawMore} {...rest}>
      {pieces.slice(0, count)}
    </pre>
  );
}
