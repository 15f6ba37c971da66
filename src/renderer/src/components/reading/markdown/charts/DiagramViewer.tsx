/*
 * Shows an SVG diagram in a modal dialog over the whole window. Buttons change the scale and
 * dragging changes the pan; both end up in one CSS transform around the diagram, so the SVG itself
 * is never redrawn. The state lives only as long as the component is mounted, so each opening
 * starts at scale 1 without an offset.
 */
import { Minimize2, RotateCcw, X, ZoomIn, ZoomOut } from 'lucide-react';
import { Dialog } from 'radix-ui';
import { type PointerEvent, useState } from 'react';

import { classNames } from '../../../../lib/class-names';
import { useText } from '../../../../lib/language';
import { returnFocus } from '../../../../lib/return-focus';
import { IconButton } from '../../../ui/Button';
import { SCALE_STEP, zoomBy } from './zoom';

const ORIGIN = { x: 0, y: 0 };
const TEXT = {
  en: {
    close: 'Close full view',
    zoomOut: 'Zoom out',
    zoomIn: 'Zoom in',
    reset: 'Reset zoom and position',
    restore: 'Restore',
  },
  zh: {
    close: '关闭最大化视图',
    zoomOut: '缩小',
    zoomIn: '放大',
    reset: '重置缩放与位置',
    restore: '还原',
  },
};

interface DiagramViewerProps {
  svg: string;
  className?: string;
  /**
   * The dialog is open for as long as it is mounted, so the parent must stop rendering it here.
   * Escape and a click outside arrive here too, through onOpenChange.
   */
  onClose: () => void;
}

/** Full-window viewer of a diagram, with zoom and pan. */
export function DiagramViewer({ svg, className, onClose }: DiagramViewerProps) {
  const text = useText(TEXT);
  // Read during the first render, before the dialog moves the focus into itself; afterwards the
  // opener could no longer be found this way.
  const [opener] = useState(() => document.activeElement);
  const [scale, setScale] = useState(1);
  // In screen pixels at any zoom, because the transform puts translate before scale.
  const [pan, setPan] = useState(ORIGIN);
  /** Offset from the pointer to the pan position during a drag; null when nothing is dragged. */
  const [dragOffset, setDragOffset] = useState<typeof ORIGIN | null>(null);

  // With the pan at x = 20 and a press at 300, the offset is -280; moving to 350 then gives a pan
  // of 70. The diagram follows the pointer without a jump at the start.
  const startDrag = (event: PointerEvent<HTMLElement>) => {
    // Only the main button, a touch or a pen contact drags.
    if (event.button !== 0) return;
    // Capture keeps moves and the release coming when the pointer leaves the area; without it a
    // drag could stay stuck.
    event.currentTarget.setPointerCapture(event.pointerId);
    setDragOffset({ x: pan.x - event.clientX, y: pan.y - event.clientY });
  };
  const drag = (event: PointerEvent) =>
    dragOffset && setPan({ x: dragOffset.x + event.clientX, y: dragOffset.y + event.clientY });
  // Also runs when the browser cancels the pointer; the pan reached so far stays.
  const stopDrag = () => setDragOffset(null);
  const reset = () => {
    setScale(1);
    setPan(ORIGIN);
  };

  return (
    <Dialog.Root open onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Overlay className="diagram-backdrop" />
        <Dialog.Content
          className={classNames('diagram-viewer', className)}
          aria-describedby={undefined}
          onCloseAutoFocus={() => returnFocus(opener)}
        >
          <Dialog.Title className="sr-only">Mermaid</Dialog.Title>
          <IconButton
            label={text.close}
            className="absolute right-0 bottom-full mb-2 bg-popover"
            onClick={onClose}
          >
            <X />
          </IconButton>
          <div className="absolute top-3 right-3 z-sticky flex gap-0.5 rounded-lg border bg-popover p-0.5 shadow-popover">
            <IconButton
              data-repeats
              label={text.zoomOut}
              onClick={() => setScale(zoomBy(scale, -SCALE_STEP))}
            >
              <ZoomOut />
            </IconButton>
            <IconButton data-repeats label={text.zoomIn} onClick={() => setScale(zoomBy(scale, SCALE_STEP))}>
              <ZoomIn />
            </IconButton>
            <IconButton label={text.reset} onClick={reset}>
              <RotateCcw />
            </IconButton>
            <IconButton label={text.restore} onClick={onClose}>
              <Minimize2 />
            </IconButton>
          </div>
          <div
            className="size-full overflow-hidden p-6 select-none"
            style={{ cursor: dragOffset ? 'grabbing' : 'grab' }}
            onPointerDown={startDrag}
            onPointerMove={drag}
            onPointerUp={stopDrag}
            onPointerCancel={stopDrag}
          >
            <div
              className="diagram size-full origin-top transition-transform duration-100"
              style={{ transform: `translate(${pan.x}px, ${pan.y}px) scale(${scale})` }}
              dangerouslySetInnerHTML={{ __html: svg }}
            />
          </div>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
