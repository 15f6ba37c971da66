/** A letter of Korean consists of up to three. */
const MAX_PARTS = 3;

const plainLetters: string[] = [];

/** "é" is the letter "e" and an accent. Empty for marks and blanks. */
const plainLetter = (code: number): string =>
  (plainLetters[code] ??= String.fromCharCode(code)
    .normalize('NFD')
    .replace(/[^\p{L}\p{N}]/gu, ''));

/**
 * The letters and digits of a text, without accents, blanks and marks, and where each of them stands in the text: an index
 * that finds in one pass where words stand that may be written with other marks.
 */
export function lettersOf(text: string): { letters: string; positions: Uint32Array } {
  const codes = new Uint16Array(text.length * MAX_PARTS);
  const positions = new Uint32Array(text.length * MAX_PARTS);
  let length = 0;
  for (let at = 0; at < text.length; at++) {
    const letter = plainLetter(text.charCodeAt(at));
    for (let part = 0; part < letter.length; part++) {
      codes[length] = letter.charCodeAt(part);
      positions[length++] = at;
    }
  }
  const letters = Buffer.from(codes.buffer, 0, length * codes.BYTES_PER_ELEMENT).toString('utf16le');
  return { letters, positions: positions.subarray(0, length) };
}
