/*
 * Shows the messages waiting to be sent as a numbered list and hands each click back to the parent
 * through `onSendNow` or `onRemove`. The panel keeps no copy of the queue: a row goes once the
 * parent passes `items` without it. `isPaused` decides between the count and the request to send
 * by hand, while `isAnswering` changes only the label of the send button, not its callback.
 */
import { CornerRightUp, X } from 'lucide-react';

import type { QueuedSend, WaitingSends } from '../../../../../shared/internal-channels';
import { useText } from '../../../lib/language';
import { IconButton } from '../../ui/Button';

const TEXT = {
  en: {
    count: (count: number) => `${count} queued`,
    waiting: 'Waiting for you: send each with its arrow',
    empty: 'Empty message',
    sendNow: 'Send now',
    stopAndSend: 'Stop the answer and send now',
    remove: 'Remove',
  },
  zh: {
    count: (count: number) => `待发送 ${count} 条`,
    waiting: '等待你发送：请逐条点击箭头',
    empty: '空消息',
    sendNow: '立即发送',
    stopAndSend: '停止当前回答并立即发送',
    remove: '删除',
  },
};

interface QueuedSendPanelProps extends WaitingSends {
  /** An answer is under way, which sending a message now would stop. */
  isAnswering: boolean;
  onRemove: (item: QueuedSend) => void;
  onSendNow: (item: QueuedSend) => void;
}

/** Moves the focus to the next row's remove button, so that pressing the key again removes the next message. */
function focusNeighbour(button: Element): void {
  // After a mouse click the focus is still in the editor, since the panel cancels mousedown. The
  // button is then not the active element, and the focus must stay where it is.
  if (button !== document.activeElement) return;
  const row = button.closest('li');
  // The last row falls back to the one above: of rows 1, 2 and 3, removing 2 focuses 3, and
  // removing 3 focuses 2. A sole row has neither, so no focus is moved.
  const neighbour = row?.nextElementSibling ?? row?.previousElementSibling;
  // Relies on the remove button being the last one in its row.
  neighbour?.querySelector<HTMLElement>('button:last-of-type')?.focus();
}

/** Queued messages, on the upper edge of the composer. */
export function QueuedSendPanel({ items, isPaused, isAnswering, onRemove, onSendNow }: QueuedSendPanelProps) {
  const text = useText(TEXT);
  if (items.length === 0) return null;
  return (
    <section
      onMouseDown={(event) => event.preventDefault()} // keeps the focus and the caret in the editor
      className="mx-3 animate-rise-in rounded-t-lg border border-b-0 bg-popover px-2 pt-1.5 pb-1 text-sm"
    >
      <h2 className="px-1 text-2xs font-medium text-faint">
        {isPaused ? text.waiting : text.count(items.length)}
      </h2>
      <ol className="max-h-36 overflow-y-auto">
        {items.map((item, place) => (
          <li key={item.id} className="flex h-8 items-center gap-2 rounded-sm px-1 hover:bg-accent">
            <span className="grid size-4.5 shrink-0 place-items-center rounded-full bg-secondary text-2xs text-muted-foreground tabular-nums">
              {place + 1}
            </span>
            <span className={`min-w-0 flex-1 truncate ${item.text ? '' : 'text-faint'}`}>
              {item.text || text.empty}
            </span>
            <IconButton
              label={isAnswering ? text.stopAndSend : text.sendNow}
              className="size-6"
              onClick={() => onSendNow(item)}
            >
              <CornerRightUp className="size-3.5" />
            </IconButton>
            <IconButton
              label={text.remove}
              className="size-6"
              onClick={({ currentTarget }) => {
                // Has to run before `onRemove`: a row that has left the list has no siblings
                // through which to find the neighbour.
                focusNeighbour(currentTarget);
                onRemove(item);
              }}
            >
              <X className="size-3.5" />
            </IconButton>
          </li>
        ))}
      </ol>
    </section>
  );
}
