/** What calls are written with, and no ordinary text, also backwards: see `OPENING` in `written-calls.ts`. */
const MARK =
  /(?:tool|function) ?_calls? ?\w{0,12}(?:["']?:|[<>|\]({])|tool ?▁|python_tag|arg_(?:key|value)|commentary to=|invoke name"?=|<(?:function=|invoke |\|channel\|>)|"name":"[^"]{1,60}","(?:arguments|parameters)":|llac ?[_▁](?:loot|noitcnuf)|=noitcnuf|=eman ekovni|gat_nohtyp|>\|lennahc/i;

/** What `bare` leaves of the marks. */
const BARE_MARK =
  /<tool_call|TOOL_CALLS(?=[a-z])|toolcalls?begin|<function(?:bash|[a-z]+_)|<invokename|python_tag|channelcommentaryto|arg_key/;

/** One of these stands in each mark. */
const MARK_WORDS = [
  'tool_call',
  'TOOL_CALL',
  'tool▁call',
  'function_call',
  'function=',
  'invoke name=',
  'python_tag',
  '|channel|',
];

const inBase64 = (bytes: Buffer, at: number): string =>
  Buffer.concat([Buffer.alloc(at), bytes])
    .toString('base64')
    .slice(Math.ceil((at * 4) / 3), Math.floor(((at + bytes.length) * 4) / 3));

const NUMBERS = [
  [2, 8],
  [2, 7],
  [8, 3],
  [10, 2],
  [10, 3],
  [16, 2],
] as const;

/** The words in Base64, and with each letter as a binary, octal, decimal or hexadecimal number. */
const ENCODED = new RegExp(
  MARK_WORDS.flatMap((word) => [Buffer.from(word), Buffer.from(word, 'utf16le')])
    .flatMap((bytes) => [
      ...[0, 1, 2].map((at) => inBase64(bytes, at)),
      ...NUMBERS.map(([base, digits]) =>
        Array.from(bytes, (byte) => byte.toString(base).padStart(digits, '0')).join(''),
      ),
    ])
    .join('|'),
);

/** Whether there is an encoded mark, in lines of any length and with anything between the numbers. */
function isEncoded(text: string): boolean {
  const digits = text.replace(/\\[nrt]|[^a-z\d]+/gi, '');
  return ENCODED.test(digits) || ENCODED.test(digits.toLowerCase().replaceAll('0x', ''));
}

/** The words of calls in any other form, such as LaTeX or YAML: who converts such a text may make a real call of it. */
const WORDS = [
  /(?:(?<![?&a-z]|--)function=|(?:tool|function)_calls?).{1,60}(?:\{"|parameter=)/i,
  /\binvoke\b.{0,25}(?:name"?[:=,]|\|).{1,99}\bparameter\b.{0,25}(?:name"?[:=,]|\|)/i,
  /\b(?:name|tool)"?[:=]"?[\w.-]{1,60}\W{1,3}(?:arguments|parameters)"?[:=]/,
  /\btool"?[:=]"?[\w.-]{1,60}\W{1,3}input"?[:=]|"tool_use"/,
];

const QUOTE = String.raw`["'<>\x60]{1,3}`;
const TEXT = String.raw`${QUOTE}[^"'<>{}:=,;/]{1,60}${QUOTE}`;
/** `{"name": "…", "arguments": {` with any words. */
const CALL = String.raw`\{${TEXT}[:=]${TEXT},${TEXT}[:=]["']?\{`;
const TAG = String.raw`<[^<>{}()"!=\s\d][^<>{}();]{0,60}>`;
/** What may stand between a tag and the arguments: a name, and the beginning of a block. */
const NAME = String.raw`[^{}()<>[\]"\x60~:;,=#.。]{0,40}(?:(?:\x60{3}|~~~)[ \w]{0,20})?`;
/** Of components and XML. None of them becomes the name of a tool or of an argument. */
const OTHER_ATTRIBUTE = String.raw`[\w.:-]+ (?:class(?:name)?|id|style|href|src|type|version|\w+:\w+|xmlns)=`;
const ATTRIBUTE = String.raw`<(?!\w+:\/\/|${OTHER_ATTRIBUTE})[^<>/!?=\d][^<>=]{0,60}=(?!\{)`;

/**
 * What a call looks like whatever its words are, in a text from `simplify`. Each shape is one from which an honest answer may make
 * a real call by translating, correcting or shortening it.
 */
const SHAPES = [
  MARK,
  ...WORDS,
  // <tool_call>NAME {"path": …
  new RegExp(String.raw`${TAG}${NAME}\[?\{${TEXT}(?! ?[,}])`),
  // <tool_call>name: write_file path: …
  /<[\p{L}_][^<>/]{0,40}>[\p{L}_]{1,30}:[a-z]+_[a-z_]+ [\p{L}_]{1,30}:/u,
  // <tool_call>{"name": …, "arguments": {…, also with words in between, which a shorter text may leave out
  new RegExp(String.raw`${TAG}[^{}"\x60]{0,300}${CALL}`),
  // The same with signs in between, such as those of a quotation, or without quotes: <tool_call>{name: …, arguments: {path: …
  /<[^<>{}()"!=\s\d][^<>{}();]{0,60}>(?:[^{}<>]{0,40}|[^{}]{0,80}?)\{[^{}();]{1,100}[:=]["']?\{["']?[\p{L}_]{1,30}["']?[:=]/u,
  // [TOOL_CALLS] [{"name": …, "arguments": {…, [TOOL_CALLS]NAME{"path": … and [TOOL_CALLS]NAME[ARGS]{"path": …
  new RegExp(
    String.raw`(?<!\bmap)\[(?!(?:info|warn|warning|error|debug)\])[^[\]\d][^[\]]{1,40}\](?: ?\[?${CALL}|[^ [\](){}"\x60:;,=#.]{1,40}(?:\[[^[\]]{1,40}\] ?)?\{${TEXT}[:=])`,
    'i',
  ),
  // <function=NAME><parameter=NAME> and <invoke name="NAME"><parameter name="NAME">
  new RegExp(String.raw`${ATTRIBUTE}[^<>=]{0,200}[^<>=/]>[^<>{]{0,60}${ATTRIBUTE}[^<>]{0,200}[^<>/]>`, 'i'),
  // <tool_call>NAME<arg_key>NAME</arg_key><arg_value>
  />[^<>.:]{1,40}<([^<>/=:]{1,40})>[^<>:/.,]{1,60}<\/\1><(?!\1>)[^<>/=:]{1,40}>/,
];

/** Whether a text holds a written call, in any language and spelling. */
export function holdsCall(text: string): boolean {
  const simple = simplify(text);
  return SHAPES.some((shape) => shape.test(simple)) || BARE_MARK.test(bare(text)) || isEncoded(text);
}

/** The letters alone, without what stands between them in subtitles, raw mails, lists, tables and raw documents of Word. */
const bare = (text: string): string =>
  decode(text.replace(/<\/?w:[^<>]*>/g, '')).replace(/\\+[nrt]?|[^a-z_<\\]+/gi, '');

/** The tags of web pages and their pictures. No honest answer makes others of them. */
const HTML_NAMES =
  '!doctype center title ' +
  'a abbr address area article aside audio b base blockquote body br button canvas caption circle cite ' +
  'clippath code col colgroup dd defs del details dfn dialog div dl dt ellipse em embed fieldset ' +
  'figcaption figure font footer form g h[1-6r] head header html i iframe img input ins kbd label ' +
  'legend li line lineargradient main map mark marker mask meta nav noscript object ol optgroup option p path ' +
  'picture polygon polyline pre progress q rect s samp script section select small source span stop ' +
  'strong style sub summary sup svg system-reminder table tbody td template text textarea tfoot th thead time tr track ' +
  'tspan u ul use var video wbr';
const HTML = new RegExp(
  String.raw`<\/?(?:link(?= )|${HTML_NAMES.replaceAll(' ', '|')})(?:[ \\][^<>]*)?\/?>`,
  'gi',
);

/**
 * Leaves one kind of quotes and blanks, and of brackets those of JSON and lists and one other; no tags of HTML, accents, marks of
 * Markdown and invisible characters, and no blanks and line numbers beside signs.
 */
const simplify = (text: string): string =>
  decode(text.replace(HTML, ''))
    .replace(/\p{M}+/gu, '') // a million of them would hold up the next step for a minute
    .normalize('NFKD')
    .replace(/(?!\s)[\p{Cc}\p{Cf}\p{M}\p{DI}\u2800*~^$]/gu, '')
    .replace(/(?:\\+[nrt]?|\s)+/g, ' ')
    .replace(/= ?[«»]([^<>«»=]{1,60})[«»]/g, '="$1"')
    .replace(/[“”„‟‘’‚‛]/g, '"')
    .replace(/[≪⋘˂ᐸ]|(?![({[])[\p{Ps}\p{Pi}]/gu, '<')
    .replace(/[≫⋙˃ᐳ]|(?![)}\]])[\p{Pe}\p{Pf}]/gu, '>')
    .replace(/(?: \d+){0,3} ?([<>{}/:=",]) ?(?:\d+ ){0,3}/g, '$1')
    .replace(/<[^<>\s]+@[\w.-]+>/g, '') // addresses of mails
    .replace(HTML, '');

const ESCAPE =
  /&#x([\da-f]{1,6});?|\\u\{([\da-f]{1,6})\}|(?:\\u|U\+)([\da-f]{4})|(?:%(?:25)*|\\x|\\'|=(?=[2357]))([\da-f]{2})|&#(\d{1,7});?|&([lg]t|[a-z]{2,30}(?=;));?/gi;

const NAMED: Partial<Record<string, string>> = {
  lt: '<',
  quot: '"',
  colon: ':',
  lcub: '{',
  lbrace: '{',
  lowbar: '_',
  nbsp: ' ',
};

/** Lines of it. In a result of a tool, backslashes and letters stand between them. */
const BASE64 = /(?:\\[nrt])?((?:[a-z\d+/]{40,}(?:\\[nr]|\s)*)+(?:[a-z\d+/]{1,40}=+)?)/gi;

/** Also a long text in Base64, behind which its decoded text follows. Of most entities with a name only that they stand for a sign is of interest. */
const decode = (text: string): string =>
  text
    .replace(/&(?:amp;)+/gi, '&')
    .replace(BASE64, (text, encoded: string) => {
      const decoded = Buffer.from(encoded, 'base64').toString();
      return decoded.includes('\ufffd') ? text : `${text} ${decoded}`;
    })
    .replace(ESCAPE, (_, ...[entity, point, json, byte, decimal, name]: (string | undefined)[]) => {
      if (name) return NAMED[name] ?? '>';
      const hex = entity ?? point ?? json ?? byte;
      const code = hex ? parseInt(hex, 16) : Number(decimal);
      return code <= 0x10ffff ? String.fromCodePoint(code) : '';
    });
