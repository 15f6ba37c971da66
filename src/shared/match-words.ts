import { patternOfSign, withPlainMarks } from './alike-marks';

/** Accents as characters of their own. Those of other scripts are left alone, because they make another letter. */
const ACCENTS = /[\u0300-\u036f]/g;
const BEYOND_ASCII = /[^\0-\x7f]/;

/** Letters that are no other letter with an accent. */
const LIGATURES: Record<string, string> = { ß: 'ss', æ: 'ae', œ: 'oe', ø: 'o', ł: 'l', đ: 'd' };
const LIGATURE = /[ßẞæœøłđ]/gi;
const UMLAUT = /[äöüø]|\u0308/i;

/**
 * "Crème" becomes "Creme", "Straße" "Strasse" and "Anna’s" "Anna's", so that one finds them without knowing, or having,
 * these letters and marks.
 */
export const withoutAccents = (text: string): string =>
  BEYOND_ASCII.test(text)
    ? withPlainMarks(text)
        .normalize('NFD')
        .replace(ACCENTS, '')
        .replace(LIGATURE, (letter) => LIGATURES[letter.toLowerCase()] ?? letter)
        .normalize()
    : text;

/** How people may write this text who have no key for "ü": "Müller" as "Muller" or "Mueller". */
export function spellingsOf(text: string): [string, ...string[]] {
  const plain = withoutAccents(text);
  if (!UMLAUT.test(text)) return [plain];
  const inPairs = text.normalize().replace(/[äöüø]/gi, (letter) => `${withoutAccents(letter)}e`);
  return [plain, withoutAccents(inPairs)];
}

const LETTER = /^\p{L}/u;
let accented: Map<string, string> | undefined;

/** Of "e" the letters "èéêë…", and of "ue" the "ü". */
function readAccented(): Map<string, string> {
  const letters = new Map<string, string>();
  for (let code = 0xc0; code < 0x2000; code++) {
    const letter = String.fromCharCode(code);
    const lowerCase = letter.toLowerCase();
    for (const plain of spellingsOf(lowerCase)) {
      if (plain !== lowerCase && LETTER.test(plain)) letters.set(plain, (letters.get(plain) ?? '') + letter);
    }
  }
  return letters;
}

/**
 * What Markdown may write between two letters, where a part of them is bold or a link. Each text can be read in one way
 * alone, or a search could take for ever.
 */
const MARKS = String.raw`[*_\x60]|~~|==|\[\[[^[\]|]{0,300}\||\]\([^()\s]{0,2000}\)|[[\]]`;
export const MARKUP = `(?:${MARKS})*`;
const ALL_MARKS = new RegExp(MARKS, 'g');
const IS_MARKUP = /[*_`~=[\]]/;

/** "**Müller**’s [tea](a.md)" becomes "Muller's tea". */
export const withoutMarkup = (text: string): string =>
  withoutAccents(text.replace(ALL_MARKS, '')).replace(/[^\S ]/g, ' ');

/** Finds a text in any case, with any accents and marks, and with Markdown: "muller" and "mueller" in "**Mü**LLER". */
export function expressionFor(text: string, flags = 'i'): RegExp {
  const others = (accented ??= readAccented());
  const sourceOf = (letter: string) =>
    others.has(letter) ? `[${letter}${others.get(letter)}][\\u0300-\\u036f]*` : patternOfSign(letter);
  const source = withoutAccents(text)
    .toLowerCase()
    .replace(SIGNS, (sign, at: number, all: string) => {
      const [first = '', second] = sign;
      const own =
        second && others.has(sign)
          ? `(?:${sourceOf(first)}${MARKUP}${sourceOf(second)}|[${others.get(sign)}]|${first}\\u0308)`
          : sourceOf(sign);
      const next = all.charAt(at + sign.length);
      return next && !IS_MARKUP.test(sign + next) ? own + MARKUP : own;
    });
  return new RegExp(source, flags);
}

/** With the pairs that may stand for one letter. */
const SIGNS = /ss|[aou]e|\.{3}|[^]/gu;

/** The words of a query for `beginWords`. */
export const queryWords = (query: string): string[] =>
  withoutAccents(query).toLowerCase().split(/\s+/).filter(Boolean);

/**
 * Whether each word of a query begins a word in a part of the text, in any order. Takes the text without accents and its
 * lower case from its caller, because quick open asks for every note at every key.
 */
export function beginWords(
  words: string[],
  text: string,
  lowerCase: string,
  start: number,
  end: number,
): boolean {
  for (const word of words) {
    let at = lowerCase.indexOf(word, start);
    while (at > start && !isWordStart(text, at)) at = lowerCase.indexOf(word, at + 1);
    if (at === -1 || at + word.length > end) return false;
  }
  return words.length > 0;
}

// Character codes: comparing single letters as texts takes twice as long.
const isBetween = (code: number, first: number, last: number): boolean => code >= first && code <= last;
const isCapital = (code: number): boolean => isBetween(code, 65, 90);
const isSmall = (code: number): boolean => isBetween(code, 97, 122);
/** From here on are the scripts without blanks between words, such as Chinese: each letter may begin one. */
const UNSPACED = 0x2e80;

function isWordStart(text: string, at: number): boolean {
  const [before, own] = [text.charCodeAt(at - 1), text.charCodeAt(at)];
  if (isSmall(before)) return isCapital(own) || own >= UNSPACED;
  const isInWord = isCapital(before) || isBetween(before, 48, 57) || isBetween(before, 0xc0, 0x1fff);
  return !isInWord || own >= UNSPACED;
}
