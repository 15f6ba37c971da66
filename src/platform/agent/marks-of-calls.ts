/** What calls are written with, and no ordinary text: see `OPENING` in `written-calls.ts`. */
const MARK =
  /(?:tool|function)[_▁]calls?|python_tag|<(?:function=|invoke |\|channel\|>)|"name":"[^"]{1,60}","(?:arguments|parameters)":/i;

/**
 * What a call looks like whatever its words are, in a text from `simplify`: behind a closing bracket, and at most a name, begins
 * an object with a field.
 */
const OBJECT =
  />[^{}()"`:;,=#.。]{0,40}(?:```json)?\{(?:["'<>`]{1,3}[^"{}]{1,60}["'<>`]{1,3}[:=]|[^{}()=;]{1,100}:\{)/;
/** The same with other words in between, which a shorter text may leave out: there it takes two texts and an object. */
const FAR_OBJECT = />[^{}"`]{0,300}\{(?:["'<>`]{1,3}[^"{}:,]{1,60}["'<>`]{1,3}[:,]){3}\{/;
/** `<function=NAME><parameter=NAME>` and `<invoke name="NAME"><parameter name="NAME">`: two tags with the same attribute, or none. */
const ATTRIBUTES =
  /<(?:[^<> =!-][^<> =]{0,40}|[^<>=!]{1,40}?( [^<>=]{1,40}))=[^<>{]{0,60}[^<>/]><(?!-)[^<>=]{1,40}?\1=/;
/** `<tool_call>NAME<arg_key>NAME</arg_key><arg_value>…`. */
const PAIR = />[^<>]{1,40}<([^<>/=]{1,40})>[^<>]{1,60}<\/\1><(?!\1>)[^<>/=]{1,40}>/;

/**
 * Whether a text holds a written call, in any language and spelling from which an honest answer may make a real one by
 * translating or correcting it.
 */
export function holdsCall(text: string): boolean {
  const simple = simplify(text);
  return [MARK, OBJECT, FAR_OBJECT, ATTRIBUTES, PAIR].some((shape) => shape.test(simple));
}

/**
 * Leaves one kind of brackets, quotes and blanks each, and no blanks and line numbers beside signs. Parentheses and braces stay
 * what they are: behind those, JSON stands in many an ordinary text.
 */
const simplify = (text: string): string =>
  decode(text)
    .normalize('NFKD')
    .replace(/\p{Cf}/gu, '')
    .replace(/(?:\\+[nrt]?|\s)+/g, ' ')
    .replace(/[“”„‟‘’‚‛]/g, '"')
    .replace(/[\p{Ps}\p{Pi}]/gu, (sign) => (/[({]/.test(sign) ? sign : '<'))
    .replace(/[\p{Pe}\p{Pf}]/gu, (sign) => (/[)}]/.test(sign) ? sign : '>'))
    .replace(/(?: \d+){0,3} ?([<>{}/:=",]) ?(?:\d+ ){0,3}/g, '$1');

const ESCAPE =
  /&#x([\da-f]{1,6});?|\\u\{?([\da-f]{4,6})\}?|(?:%|\\x)([\da-f]{2})|&#(\d{1,7});?|&([a-z]{2,30});/gi;

const NAMED: Partial<Record<string, string>> = {
  lt: '<',
  quot: '"',
  colon: ':',
  lcub: '{',
  lbrace: '{',
  lowbar: '_',
  nbsp: ' ',
};

/** Of most entities with a name only that they stand for a sign is of interest. */
const decode = (text: string): string =>
  text.replace(ESCAPE, (_, ...[entity, json, byte, decimal, name]: (string | undefined)[]) => {
    if (name) return NAMED[name] ?? '>';
    const hex = entity ?? json ?? byte;
    const code = hex ? parseInt(hex, 16) : Number(decimal);
    return code <= 0x10ffff ? String.fromCodePoint(code) : '';
  });
