/** A longer line is no label, and the expressions below may take long for it. */
const LONGEST_LINE = 200;

/** Mermaid shows "#40;" as a bracket and never reads it as a sign of its own. */
const encode = (text: string): string =>
  text.replace(/[^\p{L}\p{N}]/gu, (sign) => `#${sign.codePointAt(0)};`);
const encodeBrackets = (text: string): string => text.replace(/[()[\]{}"]/g, encode);

/** The label of a node, whose brackets are as many on both sides: "[(Data)]". */
function encodeLabel(label: string): string {
  const width = Math.min(label.search(/[^[({/\\]/), label.length - label.search(/[\])}/\\]*$/));
  const text = label.slice(width, -width);
  const isQuoted = /^".*"$/.test(text);
  const safe = isQuoted ? text.replace(/(?<=.)\\?"(?=.)/g, '#quot;') : encodeBrackets(text);
  return label.slice(0, width) + safe + label.slice(-width);
}

const FLOWCHART = /^(?:flowchart|graph)/;

/** By the kind of diagram: texts as models write them, which Mermaid would read as signs, or as several names. */
const TEXTS: [kind: RegExp, text: RegExp, write: (text: string, part: string) => string][] = [
  [
    FLOWCHART, // A[f(x)] --> B["Read "urgent" mail"]
    /(?<! [-=][-=.] [^-=.]*)(?<=[\p{L}\p{N}_] ?)(?:\[[^|]+?\]|\([^|]+?\)|\{[^|]+?\})(?=\s*(?:$|[;&]|:::|[<xo]?[-=~][-=.~]))/gu,
    encodeLabel,
  ],
  [FLOWCHART, /\|[^|"]+\|/g, encodeBrackets], // A -->|calls save()| B
  [/^(?:mindmap|quadrant|state)/, /(?<=\S |[^\0-\x7f])\([^()"]*\)|\(\)/g, encode], // Flights (book early), 光反应(类囊体)
  [/^sequence/, /(?<=\S.*)#|(?<=: .*);(?=.)(?!.*->)/g, encode], // A->>B: Order #12; thanks
  [/^(?:timeline|journey)/, /(?<=\d):(?=\d\d.*:)/g, encode], // 08:00 : Breakfast
  [/^gantt/, /:(?=.*(?: :|: ))/g, encode], // Rest: cover it :08:00, 1h
  [/^erDiagram/, /(?<= : )[^"\s][^"]*\S$/g, encode], // PERSON ||--o{ BOOK : has read
  [
    /^state/, // In review --> Done
    /^[^:"]*-->[^:"]*/,
    (names) => names.replace(/(?<=[\p{L}\p{N};]) (?=[\p{L}\p{N}#])/gu, encode),
  ],
  // Three cannot be written so: texts beside an axis need quotes, "end" closes a group, and an amount is a number.
  [
    /^xychart/, // y-axis Umsatz in € 0 --> 10
    /"[^"]*"|(?<=^\s*(?:title|[xy]-axis|bar|line)\s+|\[(?:.*,)? *)[^\s,"[\]][^,"[\]]*?(?= *(?:$|[,[\]]|\S+ *-->))/g,
    (text) => (/^[-+\d.> ]+$/.test(text) ? text : `"${text.replaceAll('"', '')}"`),
  ],
  [FLOWCHART, /(?<=[>|] *)end\b(?!\])|\bend(?=[[({]| +[-=<])/g, () => 'End'],
  [/^pie/, /(?<=: *)[$€£¥]?([\d.]+) *[$€£¥%]?$/g, (_, amount) => amount], // "Rent" : 980 €
];

/** Keeps the texts of a diagram from being read as its signs. */
export function keepTexts(code: string): string {
  const kind = /^(?:\s*---\n.*?\n---)?(?:\s|%%[^\n]*\n)*([\w-]+)/s.exec(code)?.[1] ?? '';
  const rules = TEXTS.filter(([ofKind]) => ofKind.test(kind));
  const keep = (line: string) => rules.reduce((kept, [, text, write]) => kept.replace(text, write), line);
  return code
    .split('\n')
    .map((line) => (line.length > LONGEST_LINE ? line : keep(line)))
    .join('\n');
}
