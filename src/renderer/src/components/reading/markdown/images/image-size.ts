/** Parses an image size, "300" or "300x200", which notes write in place of the alt text. */
export function readImageSize(alt: string): { width: number; height?: number } | null {
  const [, width, height] = /^(\d+)(?:x(\d+))?$/.exec(alt) ?? [];
  return width ? { width: Number(width), ...(height && { height: Number(height) }) } : null;
}
