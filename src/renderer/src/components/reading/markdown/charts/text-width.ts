const WIDE = /[\u2e80-\uffdc]/g;

/** Roughly how wide a text will be in pixels: ideographs are as wide as they are high, other letters a little over half. */
export function estimateTextWidth(text: string, fontSize: number): number {
  const wide = text.match(WIDE)?.length ?? 0;
  return (wide + (text.length - wide) * 0.6) * fontSize;
}

/** Lines end at words, so they need more room than their letters. */
export const countLines = (textWidth: number, width: number): number =>
  textWidth * 1.1 <= width ? 1 : Math.ceil((1.3 * textWidth) / width);
