/**
 * Turns an optional width and height into pixels, a size class or a ratio for the image services.
 * Each form starts from sidesOf, which counts a missing or zero side as 1024 and lets none fall
 * below 1.
 */
export interface ImageSize {
  width?: number;
  height?: number;
}

const DEFAULT_SIZE = 1024;

const sidesOf = ({ width, height }: ImageSize): [number, number] => [sideOf(width), sideOf(height)];
const sideOf = (pixels: number | undefined): number => Math.max(1, Math.floor(pixels || DEFAULT_SIZE));

export const pixelSize = (size: ImageSize): string => sidesOf(size).join('x');

export function imageSizeLabel(size: ImageSize): '1K' | '2K' | '4K' {
  const longest = Math.max(...sidesOf(size));
  if (longest >= 3072) return '4K';
  return longest >= 1536 ? '2K' : '1K';
}

/**
 * For 1920 by 1080 the divisor is 120, which gives 16:9.
 */
export function aspectRatio(size: ImageSize): string {
  const [width, height] = sidesOf(size);
  const divisor = greatestCommonDivisor(width, height);
  return `${width / divisor}:${height / divisor}`;
}

const greatestCommonDivisor = (a: number, b: number): number =>
  b === 0 ? a : greatestCommonDivisor(b, a % b);
