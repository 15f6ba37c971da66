import { toStylePixels } from '../../../../lib/style-pixels';

export interface PopoverPosition {
  /** From the bottom of the composer up to the bottom of the pop-over, in pixels. */
  top: number;
  /** From the left edge of the composer, in pixels. */
  left: number;
  /** What there is for its height before it would reach the title bar, in pixels. */
  room: number;
}

const GAP = 6;
const LEAST_TOP = 48;
const LEAST_LEFT = 16;
const ROOM_AT_RIGHT = 330;
const TITLE_BAR = 40;
const LEAST_ROOM = 96;

/** Just above the line of the caret. */
export function findPopoverPosition(composer: Element): PopoverPosition {
  const frame = composer.getBoundingClientRect();
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  // A caret between two nodes has no rectangle of its own.
  const caret = [range?.getClientRects()[0], range?.getBoundingClientRect()].find((rect) => rect?.top);
  const top = caret ? Math.max(LEAST_TOP, toStylePixels(frame.bottom - caret.top) + GAP) : LEAST_TOP;
  const left = caret
    ? Math.min(toStylePixels(caret.left - frame.left), toStylePixels(frame.width) - ROOM_AT_RIGHT)
    : LEAST_LEFT;
  return {
    top,
    left: Math.max(LEAST_LEFT, left),
    room: Math.max(LEAST_ROOM, toStylePixels(frame.bottom) - top - TITLE_BAR),
  };
}
