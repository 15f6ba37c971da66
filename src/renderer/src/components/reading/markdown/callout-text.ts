import { findFencedLines } from '../../../../../shared/code-in-text';

export interface Callout {
  /** In lower case; types without an icon and colour are allowed. */
  calloutType: string;
  /** Empty when none was written. */
  title: string;
  collapsible: boolean;
  defaultOpen: boolean;
  /** Markdown. */
  body: string;
}

export type TextOrCallout = { type: 'markdown'; content: string } | ({ type: 'callout' } & Callout);

/** "[!tip]- Title"; what follows "-" or "+" is the title, to the end of the line. */
const HEAD = String.raw`\[!([A-Za-z0-9_-]+)\]([+-]?)(.*)`;
/** Deeper lines are code or belong to a list, which the Markdown parser tells apart. */
const HEAD_LINE = new RegExp(String.raw`^ {0,3}>\s*${HEAD}$`);
const HEAD_TEXT = new RegExp(`^${HEAD}`);
const QUOTED = /^\s*>/;
const QUOTE_MARK = /^\s*>\s?/;

/** Splits a text into its callouts and the Markdown between them, which stays unchanged. */
export function extractCallouts(text: string): TextOrCallout[] {
  const found: TextOrCallout[] = [];
  const lines = text.split('\n');
  const isCode = findFencedLines();
  let plain: string[] = [];
  const flushPlain = () => {
    const content = plain.join('\n');
    if (content.trim()) found.push({ type: 'markdown', content });
    plain = [];
  };

  for (let at = 0; at < lines.length; at++) {
    const head = isCode(lines[at]!) ? null : HEAD_LINE.exec(lines[at]!);
    if (!head) {
      plain.push(lines[at]!);
      continue;
    }
    flushPlain();
    const body: string[] = [];
    const isCodeInBody = findFencedLines();
    const belongs = (line: string | undefined) =>
      line !== undefined && QUOTED.test(line) && (isCodeInBody(line) || !HEAD_LINE.test(line));
    while (belongs(lines[at + 1])) body.push(lines[++at]!.replace(QUOTE_MARK, ''));
    found.push({ type: 'callout', ...readHead(head), body: body.join('\n').trim() });
  }
  flushPlain();
  return found.length > 0 ? found : [{ type: 'markdown', content: text }];
}

/** Reads a callout from the plain text of a quote that the Markdown parser found. */
export function parseObsidianCalloutText(text: string): Callout | null {
  const lines = text.split('\n').map((line) => line.trimEnd());
  const clean = lines.join('\n').trim();
  const head = HEAD_TEXT.exec(clean);
  return head && { ...readHead(head), body: clean.slice(head[0].length).trim() };
}

function readHead([, type = '', fold = '', title = '']: RegExpExecArray): Omit<Callout, 'body'> {
  return {
    calloutType: type.toLowerCase(),
    title: title.trim(),
    collapsible: fold !== '',
    defaultOpen: fold === '+',
  };
}
