/*
 * Shows an image in a modal dialog that is open for as long as the component is mounted. The close
 * button has no handler of its own: its click bubbles up to the content, which closes, while the
 * image stops its clicks from getting there.
 */
import { X } from 'lucide-react';
import { Dialog } from 'radix-ui';
import { useState } from 'react';

import { useText } from '../../../../lib/language';
import { returnFocus } from '../../../../lib/return-focus';

const TEXT = {
  en: { image: 'Image', close: 'Close preview' },
  zh: { image: '图片', close: '关闭预览' },
};

interface ImageLightboxProps {
  src: string;
  alt?: string;
  caption?: string;
  /**
   * Must unmount the component, because `open` is fixed to true.
   */
  onClose: () => void;
}

/** Lightbox: an image over the whole window; a click anywhere outside the image closes it. */
export function ImageLightbox({ src, alt = '', caption, onClose }: ImageLightboxProps) {
  const text = useText(TEXT);
  // Read during the first render, before the dialog moves the focus, and kept so that closing can
  // give the focus back.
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
          <Dialog.Title className="sr-only">{caption || text.image}</Dialog.Title>
          <img src={src} alt={alt} draggable={false} onClick={(event) => event.stopPropagation()} />
          <button type="button" aria-label={text.close}>
            <X />
          </button>
          {caption && <p>{caption}</p>}
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
