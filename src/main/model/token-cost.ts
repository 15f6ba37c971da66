/**
 * Token estimation for data: rather too high than too low. `estimateTokens` suits prose, but numbers, code, emoji and many
 * scripts have two to eight times as many tokens as it says.
 */
export function maxTokensOf(text: string): number {
  let tokens = 0;
  for (let index = 0; index < text.length; index += 1) tokens += costOf(text.charCodeAt(index));
  return Math.ceil(tokens);
}

/**
 * Token estimation that is too low rather than too high: no tokenizer counts less. Measured like the other; runs of one
 * character, as in an indentation or a line of dashes, cost next to nothing.
 */
export function minTokensOf(text: string): number {
  let tokens = 0;
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index);
    if (unit !== text.charCodeAt(index - 1)) tokens += unit < 0x3000 ? 1 / 6 : 0.4;
  }
  return Math.floor(tokens);
}

/** How many characters fit into that many tokens, counted from the beginning or from the end of the text. */
export function lengthWithin(text: string, maxTokens: number, { fromEnd = false } = {}): number {
  let tokens = 0;
  for (let length = 0; length < text.length; length += 1) {
    tokens += costOf(text.charCodeAt(fromEnd ? text.length - 1 - length : length));
    if (tokens > maxTokens) return length;
  }
  return text.length;
}

/**
 * Measured with the tokenizers of common models, for English, Chinese, code, tables of numbers and random letters. Most
 * tool results are JSON, where line ends, quotes and control characters are written with several characters.
 */
function costOf(unit: number): number {
  if (unit >= 0x61 && unit <= 0x7a) return 0.22; // a to z
  if (unit === 0x20) return 0.05;
  if ((unit >= 0x41 && unit <= 0x5a) || (unit >= 0x30 && unit <= 0x39)) return 0.7; // A to Z, 0 to 9
  if (unit === 0x0a || unit === 0x22 || unit === 0x5c) return 0.8;
  if (unit < 0x20) return 3;
  if (unit < 0x80) return 0.55;
  return unit < 0x1000 ? 0.5 : 1.5;
}
