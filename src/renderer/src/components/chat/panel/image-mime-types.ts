/** Extensions without their dot. */
export const IMAGE_MIME_MAP: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  svg: 'image/svg+xml',
  ico: 'image/x-icon',
};

/**
 * Ignores case, so "PNG" gives image/png; an extension that is missing from the map falls back to
 * image/png, too.
 */
export const getImageMimeType = (extension: string): string =>
  IMAGE_MIME_MAP[extension.toLowerCase()] ?? 'image/png';
