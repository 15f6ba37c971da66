import { type ComponentProps, type UIEvent, useMemo, useState } from 'react';

/** Pieces of a text that divide no emoji. */
const PIECES = /[^]{1,8000}(?![\uDC00-\uDFFF])/g;
/** So much of what is not on screen yet is drawn ahead. */
const AHEAD_PX = 1000;

interface LongTextProps extends Omit<ComponentProps<'pre'>, 'children' | 'onScroll'> {
  children: string;
}

/** A text in a box that scrolls. However long it is, it is laid out only as far as the person has come. */
export function LongText({ children: text, ...rest }: LongTextProps) {
  const pieces = useMemo(() => text.match(PIECES) ?? [], [text]);
  const [count, setCount] = useState(1);
  const drawMore = ({ currentTarget: box }: UIEvent<HTMLPreElement>) => {
    const isNearEnd =
      box.scrollTop + box.clientHeight + AHEAD_PX > box.scrollHeight &&
      box.scrollLeft + box.clientWidth + AHEAD_PX > box.scrollWidth;
    if (isNearEnd && count < pieces.length) setCount(count + 1);
  };
  return (
    <pre onScroll={drawMore} {...rest}>
      {pieces.slice(0, count)}
    </pre>
  );
}
