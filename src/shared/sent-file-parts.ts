import type { ImagePart, ImageRef } from './types/messages';

/** The type of a sent file that is no picture. A message shows its name alone. */
const OTHER_FILE = 'application/octet-stream';

interface SentFiles {
  images?: readonly ImageRef[];
  /** Paths. */
  files?: readonly string[];
}

/** The files that a person has sent with a message, as parts of it. */
export const partsOfSentFiles = ({ images = [], files = [] }: SentFiles): ImagePart[] => [
  ...images.map(({ path, mimeType }) => ({ type: 'image' as const, path, mimeType })),
  ...files.map((path) => ({ type: 'image' as const, path, mimeType: OTHER_FILE })),
];

export const isPicture = ({ mimeType }: ImageRef): boolean => mimeType !== OTHER_FILE;
