/** Reads "300" or "300x200", which a note writes in the place of a picture's description. */
export function readImageSize(alt: string): { width: number; height?: number } | null {
  const [, width, height] = /^(\d+)(?:x(\d+))?$/.exec(alt) ?? [];
  return width ? { width: Number(width), ...(height && { height: Number(height) }) } : null;
}
