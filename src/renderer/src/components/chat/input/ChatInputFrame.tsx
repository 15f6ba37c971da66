import { type MouseEvent, type ReactNode, useState } from 'react';

import { useChatInputDragDrop } from './useChatInputDragDrop';

interface ChatInputFrameProps {
  onDropFiles: (paths: string[]) => void;
  /** Focuses the editor after a click on the frame around it. */
  onFocusText: () => void;
  /** There is nothing to send. */
  isEmpty: boolean;
  children: ReactNode;
}

/** The box of the composer: files can be dropped anywhere on it. */
export function ChatInputFrame({ onDropFiles, onFocusText, isEmpty, children }: ChatInputFrameProps) {
  const { isDragOver, dropProps } = useChatInputDragDrop(onDropFiles);
  const [isPressed, setIsPressed] = useState(false);
  if (isPressed && !isEmpty) setIsPressed(false); // after the message has been sent, it takes another press

  const handleMouseDown = (event: MouseEvent<HTMLElement>) => {
    if (event.defaultPrevented) return; // a button that leaves the focus where it is
    const target = event.target as Element;
    setIsPressed(isEmpty);
    const isControl = target.closest('button, [contenteditable], [tabindex]');
    // React events bubble through portals, so clicks in the popovers of the toolbar arrive here, too.
    if (isControl || !event.currentTarget.contains(target)) return;
    event.preventDefault();
    onFocusText();
  };

  return (
    <div
      className="relative cursor-text rounded-xl border bg-popover shadow-card transition-[border-color] has-[[role=textbox]:focus]:border-ring/60"
      data-in-use={isPressed || !isEmpty || undefined}
      onMouseDown={handleMouseDown}
      onBlur={() => setIsPressed(false)}
      {...dropProps}
    >
      {children}
      {isDragOver && (
        <div className="pointer-events-none absolute -inset-px rounded-xl border border-dashed border-primary bg-primary/8" />
      )}
    </div>
  );
}
