/** A longer line is no label, and the expressions below may take long for it. */
const LONGEST_LINE = 200;

const changeTexts = (code: string, texts: RegExp, write: (text: string, node?: string) => string): string =>
  code
    .split('\n')
    .map((line) => (line.length > LONGEST_LINE ? line : line.replace(texts, write)))
    .join('\n');

/** Mermaid shows "#40;" as a bracket and never reads it as a sign of its own. */
const encode = (text: string): string =>
  text.replace(/[^\p{L}\p{N}]/gu, (sign) => `#${sign.codePointAt(0)};`);
/** For its errors, which quote the diagram. */
export const decode = (text: string): string =>
  text.replace(/#(\d{1,6});/g, (_, sign) => String.fromCodePoint(Number(sign)));

/** Between quotes it reads no signs but quotes. */
function quote(text: string): string {
  const bare = text.trim().replace(/^"(.*)"$/, '$1');
  return `"${bare.replaceAll('"', '#quot;')}"`;
}

/** By the kind of diagram: texts that Mermaid would cut at a sign, or read as several names. */
const TEXTS: Record<string, [texts: RegExp, write: (text: string) => string]> = {
  er: [/(?<= : )[^"]+$/g, encode], // PERSON ||--o{ BOOK : has read
  'flowchart-v2': [/(?<!\[)\\"/g, () => '#quot;'], // A["Press \"Send\""]
  gantt: [/:(?=.*(?: :|: ))/g, encode], // Rest: cover it :08:00, 1h
  journey: [/(?<=\d):(?=\d\d)/g, encode], // Flight 10:30: 3: Me
  kanban: [/(?<=\S |\[.*)\([^()]*\)/g, encode], // [Write (short) post]
  mindmap: [/(?<=\S |[^\0-\x7f])\([^()"]*\)|\(\)/g, encode], // Flights (book early), 光反应(类囊体)
  pie: [/^(?!\s*(?:pie|title)\b)\s*[^\s"'%].*(?=:)/g, quote], // Rent: 980
  sequence: [/(?<=\S.*)#|;(?=.)(?!.*->)/g, encode], // A->>B: Order #12; thanks
  stateDiagram: [/(?<=[^\s>:]) (?=[^\s:-])(?:(?=.*-->)|(?<=-->.*))/g, encode], // In review --> Done
  timeline: [/(?<=\d):(?=\d\d)/g, encode], // 08:00 : Breakfast
};

/** Keeps the texts of a diagram from being read as its signs. */
export const keepTexts = (kind: string, code: string): string =>
  TEXTS[kind] ? changeTexts(code, ...TEXTS[kind]) : code;

const LABELS = [
  /(?<=[-=>] ?\|)[^|]+/, // -->|Yes|
  /(?<= (?:--|==|-\.) ).+?(?= (?:--|==|\.-))/, // -- no -->
  /(?<=^\s*subgraph (?:\S+ \[)?)[^"[]+?(?=\]?$)/, // subgraph Web (new)
  // A[list[0]], B(((x))): up to its own closing bracket
  /(?<=[\p{L}\p{N}_])(\[(?:[^[\]]|\[[^[\]]*\])+\]|\((?:[^()]|\((?:[^()]|\([^()]*\))*\))+\)|\{(?:[^{}]|\{[^{}]*\})+\})/u,
  /"[^"]*"/,
];
const ANY_LABEL = new RegExp(LABELS.map(({ source }) => source).join('|'), 'gu');

/** A node has as many brackets on both sides: "[/login]", "[(Data (old))]". */
function quoteNode(node: string): string {
  const ends = [/^(?:\{+|[[(/\\]+)/, /(?:\}+|[\])/\\]+)$/].map((brackets) => node.match(brackets)![0].length);
  const width = Math.min(...ends);
  return node.slice(0, width) + quote(node.slice(width, -width)) + node.slice(-width);
}

/** Puts the labels of a flowchart between quotes, whatever stands in them. */
export const quoteLabels = (code: string): string =>
  changeTexts(code, ANY_LABEL, (text, node) => (node ? quoteNode(node) : quote(text)));
