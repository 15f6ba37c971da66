/** Four Latin letters make about one token; one ideograph costs more than a token by itself. */
export function estimateTokens(text: string): number {
  let cjk = 0;
  for (let index = 0; index < text.length; index += 1) {
    if (isCjk(text.charCodeAt(index))) cjk += 1;
  }
  return Math.ceil(cjk * 1.5 + (text.length - cjk) / 4);
}

/** How many characters make up that many tokens, counted from the beginning or from the end of the text. */
export function lengthOfTokens(text: string, tokens: number, { fromEnd = false } = {}): number {
  let used = 0;
  for (let length = 0; length < text.length; length += 1) {
    used += isCjk(text.charCodeAt(fromEnd ? text.length - 1 - length : length)) ? 1.5 : 0.25;
    if (used > tokens) return length;
  }
  return text.length;
}

const isCjk = (unit: number): boolean =>
  (unit >= 0x4e00 && unit <= 0x9fff) || // ideographs
  (unit >= 0x3040 && unit <= 0x30ff) || // kana
  (unit >= 0xac00 && unit <= 0xd7af) || // hangul
  (unit >= 0x3400 && unit <= 0x4dbf); // rare ideographs
