/** A longer line is no label, and the expressions below may take long for it. */
const LONGEST_LINE = 200;

/** Mermaid shows "#40;" as a bracket and never reads it as a sign of its own. What stands in quotes is safe already. */
const encode = (text: string): string =>
  text.startsWith('"')
    ? text
    : text.replace(/#\w+;|[^\p{L}\p{N}]/gu, (sign) => (sign.length > 2 ? sign : `#${sign.codePointAt(0)};`));
const quote = (text: string): string => (text.startsWith('"') ? text : `"${text}"`);

/** Puts the label of a node or an arrow in quotes. Its closing brackets are as many as its opening ones. */
function quoteLabel(_: string, open: string, rest: string): string {
  const text = rest.slice(0, -open.length).replace(/^"(.*)"$/, '$1');
  return `${open}"${text.replace(/\\?"/g, '#quot;')}"${rest.slice(-open.length)}`;
}

/** By the kind of diagram: texts as models write them, which Mermaid would read as signs, or as several names. */
const TEXTS: [kind: RegExp, text: RegExp, write: (text: string, ...parts: [string, string]) => string][] = [
  [/^(?:flowchart|graph)/, /(\|)([^|]+\|)/g, quoteLabel], // A -->|calls save()| B
  [
    /^(?:flowchart|graph)/, // A[f(x)] --> B["Read "urgent" mail"]
    /(?<=[\p{L}\p{N}_])([[({](?:[[({/](?=.*[\])}/][\])}]))?)([^|]+?[\])}])(?=\s*(?:$|[;&:]|[<xo]?[-=][-=.]))/gu,
    quoteLabel,
  ],
  [/^sequenceDiagram/, /(?<=: .*)[#;](?=.)(?!.*->)/g, encode], // A->>B: Order #12; thanks
  [/^(?!xychart)/, /"[^"]*"|(?<=\S |[^\0-\x7f])\([^()"]*\)/g, encode], // Flights (book early), 光反应(类囊体)
  [/^erDiagram/, /(?<= : )[^"\s][^"]*\S$/g, encode], // PERSON ||--o{ BOOK : has read
  [/^(?:timeline|journey)/, /(?<=\d):(?=\d\d)/g, encode], // 08:00 : Breakfast
  [
    /^stateDiagram/, // In review --> Done
    /^[^:"]*-->[^:"]*/,
    (names) => names.replace(/(?<=[\p{L}\p{N};]) (?=[\p{L}\p{N}#])/gu, encode),
  ],
  [/^xychart/, /"[^"]*"|[^\s,"[\]]*[^\0-\x7f][^\s,"[\]]*/g, quote], // x-axis [一月, 二月]
  // "end" alone closes a group, and is no name of a node.
  [
    /^(?:flowchart|graph)/,
    /"[^"]*"|\bend\b(?!\s*;?$)|(?<=\S.*)\bend\b/g,
    (text) => (text === 'end' ? 'End' : text),
  ],
  [/^pie/, /(?<=: *)[$€£¥]?([\d.]+) *[$€£¥%]?$/g, (_, amount) => amount], // "Rent" : 980 €
];

/** Keeps the texts of a diagram from being read as its signs. */
export function keepTexts(code: string): string {
  const kind = /^(?:\s*---\n.*?\n---)?(?:\s|%%[^\n]*\n)*([\w-]+)/s.exec(code)?.[1] ?? '';
  const rules = TEXTS.filter(([ofKind]) => ofKind.test(kind));
  const keep = (line: string) => rules.reduce((kept, [, text, write]) => kept.replace(text, write), line);
  return code
    .split('\n')
    .map((line) => (line.length > LONGEST_LINE || /^\s*%%/.test(line) ? line : keep(line)))
    .join('\n');
}
