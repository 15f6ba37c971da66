/*
 * Zero-width characters that the editor needs and that nobody has typed: neither a message nor a copied text has them.
 */

/** Ends a block in the middle of a line (an invisible word joiner): the next block continues the same line. */
export const SAME_LINE = '\u2060';

/**
 * Stands between a chip and a word that is composed directly behind it. It counts as a blank in a regex, and people do
 * not write it, unlike U+200B, which divides the words of Thai and Khmer.
 */
export const BEHIND_CHIP = '\ufeff';

export const withoutMarks = (text: string): string =>
  text.replaceAll(`${SAME_LINE}\n`, '').replaceAll(SAME_LINE, '').replaceAll(BEHIND_CHIP, '');
