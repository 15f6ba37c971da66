/**
 * The marks of written calls, as `squeeze` leaves them. "A tool called Obsidian" and "few tool calls" have none. Between the
 * halves may stand what is left of a line end and a line number.
 */
const MARK = new RegExp(
  [
    '(?:tool|function)[nrt:>]*call(?!ed)s?(?:section|argument)?(?:begin|end)?(?:"?:?<|[:>}])',
    '(?:python[nrt:>]*tag|invoke[nrt:>]*name|channel>+commentaryto)>',
    '<function>[a-z]{1,30}>',
  ].join('|'),
);

/**
 * Whether a text holds a mark of written calls, in any spelling from which an answer may make a real one: with entities, escapes,
 * wide letters, blanks or line numbers in it. A translator gives a mark another name, so the name of a tool counts as well where
 * it stands as in a call.
 */
export function holdsMark(text: string, toolNames: readonly string[]): boolean {
  const names = toolNames.map(lettersOf).filter(Boolean).join('|') || '$^';
  const called = new RegExp(`(?::["<]|>"?)[nrt]*(?:functions?)?(?:${names})[nrt]*(?:json|:)?[<>"]`);
  const plain = decode(text);
  return [plain, plain.replace(/<[^<>]*>/g, '')]
    .map(squeeze)
    .some((one) => MARK.test(one) || called.test(one));
}

const lettersOf = (text: string): string => text.toLowerCase().replace(/\P{L}/gu, '');

/**
 * Leaves the letters, colons, quotes, and "<" and ">" for whatever encloses or divides. Parentheses stay what they are: no call
 * is written with them, but many an example in a text is. So does "}", behind which a report names the next call.
 */
const squeeze = (text: string): string =>
  text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[\u0370-\u052f]/g, (letter) => LATIN.get(letter) ?? letter)
    .replace(/[\p{Ps}\p{Pi}]/gu, (sign) => (sign === '(' ? sign : '<'))
    .replace(/[=|\p{Pe}\p{Pf}]/gu, (sign) => (/[)}]/.test(sign) ? sign : '>'))
    .replace(/[^\p{L}<>()}:"]/gu, '');

/** The Greek and Cyrillic letters that look like Latin ones, each before its twin. */
const LATIN = new Map(
  Array.from('аaсcԁdеeһhіiӏlоoрpѕsуyхxαaοoνv'.matchAll(/(.)(.)/gu), ([, from = '', to = '']) => [from, to]),
);

const ESCAPE = /&#x([\da-f]{1,6});?|\\u\{?([\da-f]{4,6})|(?:%|\\x)([\da-f]{2})|&#(\d{1,7});?|&[a-z]{2,30};/gi;

/** Of the entities with a name only that they stand for a sign is of interest. */
const decode = (text: string): string =>
  text.replace(ESCAPE, (_, ...[entity, json, byte, decimal]: (string | undefined)[]) => {
    const hex = entity ?? json ?? byte;
    const code = hex ? parseInt(hex, 16) : Number(decimal ?? 62);
    return code <= 0x10ffff ? String.fromCodePoint(code) : '';
  });
