import { X } from 'lucide-react';
import { Dialog } from 'radix-ui';
import { useState } from 'react';

import { returnFocus } from '../../../../lib/return-focus';

interface ImageLightboxProps {
  src: string;
  alt?: string;
  caption?: string;
  onClose: () => void;
}

/** Lightbox: an image over the whole window; a click anywhere outside the image closes it. */
export function ImageLightbox({ src, alt = '', caption, onClose }: ImageLightboxProps) {
  const [opener] = useState(() => document.activeElement);
  return (
    <Dialog.Root open onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Content
          className="lightbox"
          aria-describedby={undefined}
          onClick={onClose}
          onCloseAutoFocus={() => returnFocus(opener)}
        >
          <Dialog.Title className="sr-only">{caption || '图片'}</Dialog.Title>
          <img src={src} alt={alt} draggable={false} onClick={(event) => event.stopPropagation()} />
          <button type="button" aria-label="关闭预览">
            <X />
          </button>
          {caption && <p>{caption}</p>}
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
