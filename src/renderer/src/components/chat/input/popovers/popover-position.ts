import { toStylePixels } from '../../../../lib/style-pixels';

export interface PopoverPosition {
  /** From the bottom of the composer up to the bottom of the pop-over, in pixels. */
  top: number;
  /** From the left edge of the composer, in pixels. */
  left: number;
  /** Maximum height before it would reach the title bar, in pixels. */
  room: number;
}

const GAP = 6;
const MIN_TOP = 48;
const MIN_LEFT = 16;
const ROOM_AT_RIGHT = 330;
const TITLE_BAR = 40;
const MIN_ROOM = 96;

/** Just above the line of the caret. */
export function findPopoverPosition(composer: Element): PopoverPosition {
  const frame = composer.getBoundingClientRect();
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  // A caret between two nodes has no rectangle of its own.
  const caret = [range?.getClientRects()[0], range?.getBoundingClientRect()].find((rect) => rect?.top);
  const top = caret ? Math.max(MIN_TOP, toStylePixels(frame.bottom - caret.top) + GAP) : MIN_TOP;
  const left = caret
    ? Math.min(toStylePixels(caret.left - frame.left), toStylePixels(frame.width) - ROOM_AT_RIGHT)
    : MIN_LEFT;
  return {
    top,
    left: Math.max(MIN_LEFT, left),
    room: Math.max(MIN_ROOM, toStylePixels(frame.bottom) - top - TITLE_BAR),
  };
}
