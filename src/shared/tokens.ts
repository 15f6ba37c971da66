/** Four Latin letters make about one token; one ideograph costs more than a token by itself. */
export function estimateTokens(text: string): number {
  let cjk = 0;
  for (let index = 0; index < text.length; index += 1) {
    if (isCjk(text.charCodeAt(index))) cjk += 1;
  }
  return Math.ceil(cjk * 1.5 + (text.length - cjk) / 4);
}

const isCjk = (unit: number): boolean =>
  (unit >= 0x4e00 && unit <= 0x9fff) || // ideographs
  (unit >= 0x3040 && unit <= 0x30ff) || // kana
  (unit >= 0xac00 && unit <= 0xd7af) || // hangul
  (unit >= 0x3400 && unit <= 0x4dbf); // rare ideographs
