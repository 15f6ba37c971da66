import { escapeForRegExp } from '../../../../../../shared/escape-for-reg-exp';
import { escapeSigns, hideLetters, keepText, LONGEST_LINE, quote } from './diagram-text';
import { keepStates } from './state-names';

type Mend = (lines: string[]) => string[];
const eachLine =
  (mend: (line: string) => string): Mend =>
  (lines) =>
    lines.map((line) => (line.length > LONGEST_LINE ? line : mend(line)));

/** Changes the lines after the front matter, by the kind of diagram that the first of them names. */
function mendBody(code: string, mends: Record<string, Mend>): string {
  const lines = code.split('\n');
  const body =
    lines[0]?.trim() === '---' ? lines.findIndex((line, index) => index > 0 && line.trim() === '---') + 1 : 0;
  const kind =
    lines
      .slice(body)
      .join('\n')
      .match(/^[ \t]*([a-z][\w-]*)/im)?.[1] ?? '';
  const mend = Object.hasOwn(mends, kind) ? mends[kind] : undefined;
  return mend ? [...lines.slice(0, body), ...mend(lines.slice(body))].join('\n') : code;
}

const BRACKETS = /[()[\]{}]/g;
const hasBrackets = (text: string): boolean => text.search(BRACKETS) >= 0;

/**
 * Escapes what Mermaid would silently take for syntax: of "Flights (book early)" in a mind map it shows only "book early",
 * and of the task "Meeting: kitchen plan" only "Meeting".
 */
export const keepWords = (code: string): string =>
  mendBody(code, {
    mindmap: eachLine(keepNode),
    kanban: eachLine(keepNode),
    gantt: eachLine(keepTask),
    journey: eachLine(keepStep),
    sequenceDiagram: eachLine(keepMessage),
    erDiagram: eachLine(keepRelation),
    sankey: eachLine(hideLetters),
    'sankey-beta': eachLine(hideLetters),
    stateDiagram: keepStates,
    'stateDiagram-v2': keepStates,
  });

/** The shapes of nodes in a mind map. A round bracket after a word belongs to the text: "Costs(2026)". */
const TREE_SHAPES: [open: string, close: string, id: RegExp][] = [
  ['((', '))', /^[\w-]* ?$/],
  ['{{', '}}', /^[\w-]* ?$/],
  ['))', '((', /^[\w-]*$/],
  ['(', ')', /^(?!(?!Root)[A-Z][a-z]{2})[\w-]*$/],
  ['[', ']', /^[\w-]*$/],
  [')', '(', /^[\w-]*$/],
];

function keepNode(line: string): string {
  const text = line.trim();
  if (!hasBrackets(text) || /^(?:::|%%)|:::|@\{/.test(text)) return line; // an icon, a comment, a class, properties
  for (const [open, close, id] of TREE_SHAPES) {
    const start = text.indexOf(open);
    if (start < 0 || !text.endsWith(close) || !id.test(text.slice(0, start))) continue;
    const label = text.slice(start + open.length, -close.length);
    return /^["`]/.test(label) || !hasBrackets(label) ? line : line.replace(label, () => quote(label));
  }
  return escapeSigns(line, BRACKETS);
}

const GANTT_SETTING =
  /^\s*(?:gantt|title|section|dateFormat|axisFormat|tickInterval|todayMarker|excludes|includes|week\w+|acc\w+|%%)\b/;
/** An id, a tag, a duration, a date, or tasks to wait for. */
const TASK_ITEM = /^(?:[\p{L}\p{N}_.-]*|(?:after|until)\s[^:]*|\d(?:[\d\s./T-]|(?<=\d):(?=\d))*)$/u;
const MOST_COLONS = 20;

function keepTask(line: string): string {
  const parts = line.split(':');
  if (GANTT_SETTING.test(line) || parts.length > MOST_COLONS) return line;
  const isData = (text: string) => text.split(',').every((item) => TASK_ITEM.test(item.trim()));
  const end = parts.findIndex((_, index) => index > 0 && isData(parts.slice(index).join(':')));
  if (end < 0) return line;
  const name = parts.slice(0, end).join('#58;');
  return [escapeSigns(name, /(?<=^\s*)c(?=all\s|lick\s)/i), ...parts.slice(end)].join(':');
}

const SECTION = /^\s*section\s/;

/** Comments, colors and addresses, and lines that hold several messages. */
const NO_MESSAGE = /^\s*(?:%%|#|links?\s|rect\s|box\s|properties\s|details\s)|@\{|;.*(?:->|--|-x|-\))/;
const LABELLED =
  /^\s*(?:loop|alt|else|opt|par|and|critical|option|break|title|(?:create\s+)?(?:participant|actor))\s/;

/** The text of a message or a note begins after the first colon. */
function keepMessage(line: string): string {
  const start = LABELLED.exec(line)?.[0].length ?? line.indexOf(':') + 1;
  return start === 0 || NO_MESSAGE.test(line) ? line : line.slice(0, start) + keepText(line.slice(start));
}

const keepRelation = (line: string): string =>
  line.replace(
    /^(\s*\S+\s+[|}{o]{2}(?:--|\.\.)[|}{o]{2}\s+\S+\s*:\s*)([^"\s].*)/,
    (_, start: string, text: string) => start + quote(text),
  );

/** A step of a journey ends with how it was, from 1 to 5, and with who took it. */
const keepStep = (line: string): string =>
  SECTION.test(line)
    ? escapeSigns(line, /:/g)
    : line.replace(/^.*?(?=:\s*\d\s*(?::[^:]*)?$)/, (name) => escapeSigns(name, /[:#]/g));

/** Quotes the labels and leaves out the units of a diagram that cannot be drawn as it is. */
export const quoteLabels = (code: string): string =>
  mendBody(code, {
    flowchart: eachLine(quoteFlow),
    graph: eachLine(quoteFlow),
    gitGraph: eachLine((line) =>
      line.replace(/(?<=^\s*(?:branch|checkout|switch|merge)\s+)[^"\s]\S*/, quote),
    ),
    pie: withoutUnits,
    timeline: eachLine((line) => escapeSigns(line, SECTION.test(line) ? /:/g : /(?<=\S):(?=\S)/g)), // 08:00
    quadrantChart: eachLine(quoteQuadrant),
    xychart: eachLine(quotePlot),
    'xychart-beta': eachLine(quotePlot),
  });

/** Leaves out a theme that the author has chosen for a white page: in a dark window its lines could not be seen. */
export const withoutTheme = (code: string): string =>
  code
    .replace(/%%\{\s*init(?:ialize)?\b.{0,2000}?\}%%[ \t]*\n?/gs, (settings) =>
      settings.includes('theme') ? '' : settings,
    )
    .replace(/^\s*---\n.*?\n---/s, (front) => front.replace(/^[ \t]+theme:.*\n/m, ''));

/** Icon fonts are not installed, so that the names of icons would stand among the words. One that stands alone is named. */
export const withoutIcons = (code: string): string =>
  code
    .replace(/^[ \t]*::icon\(.*\)[ \t]*$/gm, '')
    .replace(/\bfa[a-z]?:fa-[\w-]+[ \t]+(?=[\p{L}\p{N}])/gu, '')
    .replace(/\bfa[a-z]?:fa-([\w-]+)/g, '$1');

/** Turns a diagram for a narrow place: one from left to right runs down, and a wide tree grows to the right. */
export const turnDiagram = (code: string): string =>
  mendBody(code, {
    timeline: eachLine((line) => line.replace(/^\s*timeline\s*$/, 'timeline TD')),
    flowchart: eachLine(turnFlow),
    graph: eachLine(turnFlow),
  });

const turnFlow = (line: string): string =>
  line.replace(/(?<=^\s*(?:flowchart|graph)\s+)(?:LR|RL|TD|TB)(?=\s*;?\s*$)/, (direction) =>
    direction.startsWith('T') ? 'LR' : 'TD',
  );

const FLOW_SHAPES = [
  ['[[', ']]'],
  ['[(', ')]'],
  ['([', '])'],
  ['(((', ')))'],
  ['((', '))'],
  ['{{', '}}'],
  ['[/', '/]'],
  ['[/', '\\]'],
  ['[\\', '/]'],
  ['[\\', '\\]'],
  ['[', ']'],
  ['(', ')'],
  ['{', '}'],
] as const;
const ANY_SHAPE = FLOW_SHAPES.map((signs) => signs.map(escapeForRegExp).join('(?!["`]).+?')).join('|');
/** What may stand after a node: nothing, a link, another node or a class. */
const AFTER_NODE = String.raw`(?=\s*(?:$|[-=<&;~]|\.-|:::|[ox]-))`;
/** Texts that are quoted already, links with a text, and nodes with a label. */
const FLOW_LABEL = new RegExp(
  String.raw`"[^"]*"|\|(?<link>[^|"]+)\||(?<=[\p{L}\p{N}_])(?<node>${ANY_SHAPE})${AFTER_NODE}`,
  'gu',
);
const END_AS_NODE = new RegExp(String.raw`(?<=^\s*|[->|&]\s*)end(?:(?=[[({])|${AFTER_NODE})`, 'g');

function quoteFlow(line: string): string {
  const group = /^(\s*subgraph\s(?:\s*[\w-]+\s*\[(?=.*\]\s*$))?)([^"[\]]*)(\]?\s*)$/.exec(line);
  if (group) return `${group[1]}${quote(group[2]!)}${group[3]}`;
  // "end" closes a group, and can be no node's name.
  const named = /^\s*end\s*;?\s*$/.test(line)
    ? line
    : line.replace(END_AS_NODE, (_, at: number) =>
        /[[({]/.test(line[at + 3] ?? '') ? 'end_' : 'end_["end"]',
      );
  return named
    .replace(
      /(\s--\s)([^-"|]*[()[\]{}][^-"|]*)(?=\s--)/g,
      (_, start: string, text: string) => start + quote(text),
    ) // A -- no (never) --> B
    .replace(FLOW_LABEL, (text, ...rest) => {
      const { link, node } = rest.at(-1) as { link?: string; node?: string };
      if (link) return `|${quote(link)}|`;
      const shape = FLOW_SHAPES.find(([open, close]) => node?.startsWith(open) && node.endsWith(close));
      if (!node || !shape) return text;
      const [open, close] = shape;
      return `${open}${quote(node.slice(open.length, -close.length))}${close}`;
    });
}

const quoteOnce = (text: string): string => (/^\s*"/.test(text) ? text : quote(text));

const quoteQuadrant = (line: string): string =>
  line
    .replace(/(?<=^\s*(?:[xy]-axis|quadrant-\d)\s+)\S.*/, (text) =>
      text
        .split(/\s+-->\s+/)
        .map(quoteOnce)
        .join(' --> '),
    )
    .replace(/(?<=^\s*)[^"\s].*?(?=\s*:\s*\[)/, quote);

const quotePlot = (line: string): string =>
  line
    .replace(/(?<=^\s*title\s+)\S.*/, quoteOnce)
    .replace(/(?<=^\s*[xy]-axis\s+)[^-\d\s"[][^"[]*?(?=\s*(?:\[|-?[\d.]+\s*-->|$))/, quote)
    .replace(/(?<=^\s*x-axis[^[]*\[)[^\]]*(?=\])/, (names) => names.replace(/"[^"]*"|[^",]+/g, quoteOnce));

const SLICE = /^([^":]+|\s*"[^"]*"\s*):(.*)$/s;
const AMOUNT = /^([$€£¥￥]?)\s*(\d{1,3}(?:,\d{3})+(?:\.\d+)?|\d+(?:\.\d+)?)(?![\d.,])(\D*)$/;

/**
 * Different units cannot be compared, and a number is never cut: "1.200 €" may be one euro or a thousand. A number alone
 * has the unit of the others.
 */
function withoutUnits(lines: string[]): string[] {
  const slices = lines.map((line) => {
    const [, name = '', amount = ''] = (line.length <= LONGEST_LINE && SLICE.exec(line)) || [];
    const [, sign = '', number = '', unit = ''] = AMOUNT.exec(amount.trim()) ?? [];
    return { name, number, unit: sign + unit.trim() };
  });
  const units = new Set(slices.map(({ unit }) => unit).filter(Boolean));
  if (units.size > 1) return lines;
  return lines.map((line, index) => {
    const { name, number } = slices[index]!;
    if (!number || (units.size > 0 && /^\d{1,3}\.\d{3}$/.test(number))) return line;
    const label = name.trim();
    return `${/^\s*/.exec(name)![0]}${label.startsWith('"') ? label : quote(label)} : ${number.replaceAll(',', '')}`;
  });
}
