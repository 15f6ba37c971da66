import { Image, Maximize2 } from 'lucide-react';
import { useState } from 'react';

import { Spinner } from '../../../ui/EmptyState';
import { isEmbedAddress, readEmbedAddress } from '../../obsidian-embed';
import { readImageSize } from './image-size';
import { ImageLightbox } from './ImageLightbox';
import { readPictureAddress } from './picture-address';
import { isLocalImage, useImageData } from './use-image-data';

interface ImageInMarkdownProps {
  src: string;
  /** A description, or the size of the image. */
  alt?: string;
  /** The note that contains the image, which may be in the same folder. */
  activeFilePath?: string;
}

export function ImageInMarkdown({ src, alt = '', activeFilePath }: ImageInMarkdownProps) {
  const { data, error } = useImageData(readPictureAddress(src), activeFilePath);
  const [isOpen, setIsOpen] = useState(false);
  const [isBroken, setIsBroken] = useState(false);
  const size = readImageSize(alt);
  const caption = size ? '' : alt;

  if (!src) return null;
  if (error !== undefined) {
    return (
      <span className="image-note" data-failed>
        <Image />
        图片加载失败: {alt || (isEmbedAddress(src) ? readEmbedAddress(src) : src)}
      </span>
    );
  }
  if (!data) {
    return (
      <span className="image-note">
        <Spinner />
        加载图片...
      </span>
    );
  }
  return (
    <>
      <button
        type="button"
        className="image-frame"
        aria-label={caption || '图片'}
        onClick={({ currentTarget }) => setIsOpen(!currentTarget.closest('a'))} // a linked image opens its link instead
      >
        <img
          src={data}
          alt={caption}
          loading="lazy"
          style={size ?? undefined}
          data-sized={size?.height !== undefined || undefined}
          hidden={isBroken}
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
