import { Maximize2 } from 'lucide-react';
import { useState } from 'react';

import { useText } from '../../../../lib/language';
import { Spinner } from '../../../ui/EmptyState';
import { isEmbedAddress, readEmbedAddress } from '../../obsidian-embed';
import { FailedImage } from './FailedImage';
import { readImageSize } from './image-size';
import { ImageLightbox } from './ImageLightbox';
import { readPictureAddress } from './picture-address';
import { isLocalImage, useImageData } from './use-image-data';

const TEXT = {
  en: { image: 'Image', loading: 'Loading the image...' },
  zh: { image: '图片', loading: '加载图片...' },
};

interface ImageInMarkdownProps {
  src: string;
  /** A description, or the size of the image. */
  alt?: string;
  /** The note that contains the image, which may be in the same folder. */
  activeFilePath?: string;
}

/** Loaded this far from the visible area, in pixels, so that images are there when they are scrolled into view. */
const NEAR = '1000px';

/** Lazy loading: a note may hold dozens of photos. Returns how to stop watching. */
function watchNearness(element: Element | null, report: (isNear: boolean) => void): (() => void) | undefined {
  if (!element) return undefined;
  const observer = new IntersectionObserver((entries) => report(entries.at(-1)!.isIntersecting), {
    scrollMargin: NEAR,
  });
  const loadForPrint = () => report(true);
  observer.observe(element);
  window.addEventListener('beforeprint', loadForPrint);
  return () => {
    observer.disconnect();
    window.removeEventListener('beforeprint', loadForPrint);
  };
}

export function ImageInMarkdown({ src, alt = '', activeFilePath }: ImageInMarkdownProps) {
  const text = useText(TEXT);
  const [isNear, setIsNear] = useState(false);
  const { data, error } = useImageData(readPictureAddress(src), activeFilePath, isNear);
  const [isOpen, setIsOpen] = useState(false);
  const [isBroken, setIsBroken] = useState(false);
  const size = readImageSize(alt);
  const caption = size ? '' : alt;

  if (!src) return null;
  if (error !== undefined) {
    return <FailedImage name={alt || (isEmbedAddress(src) ? readEmbedAddress(src) : src)} />;
  }
  if (!data) {
    return (
      <span aria-busy className="image-note" ref={(line) => watchNearness(line, setIsNear)}>
        <Spinner />
        {text.loading}
      </span>
    );
  }
  return (
    <>
      <button
        type="button"
        className="image-frame"
        hidden={isBroken}
        aria-label={caption || text.image}
        onClick={({ currentTarget }) => setIsOpen(!currentTarget.closest('a'))} // a linked image opens its link instead
      >
        <img
          src={data}
          alt={caption}
          loading="lazy"
          style={size ?? undefined}
          data-sized={size?.height !== undefined || undefined}
          onError={() => setIsBroken(!isLocalImage(src))}
        />
        <span aria-hidden>
          <Maximize2 />
        </span>
      </button>
      {isOpen && <ImageLightbox src={data} alt={alt} caption={caption} onClose={() => setIsOpen(false)} />}
    </>
  );
}
