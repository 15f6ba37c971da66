import { Minimize2, RotateCcw, X, ZoomIn, ZoomOut } from 'lucide-react';
import { Dialog } from 'radix-ui';
import { type PointerEvent, useState } from 'react';

import { IconButton } from '../../../ui/Button';
import { SCALE_STEP, zoomBy } from './zoom';

const ORIGIN = { x: 0, y: 0 };

/** A diagram over the whole window, to look at closely. */
export function DiagramViewer({ svg, onClose }: { svg: string; onClose: () => void }) {
  const [scale, setScale] = useState(1);
  const [pan, setPan] = useState(ORIGIN);
  /** Where the diagram would lie if the pointer were at the window's corner; null when nothing is dragged. */
  const [grip, setGrip] = useState<typeof ORIGIN | null>(null);

  const startDrag = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    setGrip({ x: pan.x - event.clientX, y: pan.y - event.clientY });
  };
  const drag = (event: PointerEvent) =>
    grip && setPan({ x: grip.x + event.clientX, y: grip.y + event.clientY });
  const stopDrag = () => setGrip(null);
  const reset = () => {
    setScale(1);
    setPan(ORIGIN);
  };

  return (
    <Dialog.Root open onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Overlay className="diagram-backdrop" />
        <Dialog.Content className="diagram-viewer" aria-describedby={undefined}>
          <Dialog.Title className="sr-only">Mermaid</Dialog.Title>
          <IconButton
            label="关闭最大化视图"
            className="absolute right-0 bottom-full mb-2 bg-popover"
            onClick={onClose}
          >
            <X />
          </IconButton>
          <div className="absolute top-3 right-3 z-sticky flex gap-0.5 rounded-lg border bg-popover p-0.5 shadow-popover">
            <IconButton label="缩小" onClick={() => setScale(zoomBy(scale, -SCALE_STEP))}>
              <ZoomOut />
            </IconButton>
            <IconButton label="放大" onClick={() => setScale(zoomBy(scale, SCALE_STEP))}>
              <ZoomIn />
            </IconButton>
            <IconButton label="重置缩放与位置" onClick={reset}>
              <RotateCcw />
            </IconButton>
            <IconButton label="还原" onClick={onClose}>
              <Minimize2 />
            </IconButton>
          </div>
          <div
            className="size-full overflow-hidden p-6 select-none"
            style={{ cursor: grip ? 'grabbing' : 'grab' }}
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
