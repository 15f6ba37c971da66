import type { ImageRef } from '../../../../../shared/types/messages';
import type { ChatAttachment } from '../input/attachments/create-attachment';
import { getImageMimeType } from './image-mime-types';

/** Splits attachments into the document and image references of a message; undefined where there are none. */
export function splitAttachments(attachments: ChatAttachment[]): {
  docRefs?: string[];
  imageRefs?: ImageRef[];
} {
  const isImage = ({ type }: ChatAttachment) => type === 'image';
  const docRefs = attachments.filter((one) => !isImage(one)).map(({ path }) => path);
  const imageRefs = attachments
    .filter(isImage)
    .map(({ fullPath, extension }) => ({ path: fullPath, mimeType: getImageMimeType(extension) }));
  return {
    docRefs: docRefs.length > 0 ? docRefs : undefined,
    imageRefs: imageRefs.length > 0 ? imageRefs : undefined,
  };
}
