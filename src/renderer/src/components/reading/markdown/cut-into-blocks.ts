import { Lexer, type Token, type Tokens, type TokensList } from 'marked';

import { countCells } from './is-too-complex';

/** Long lists are split as well: parsing a whole one again for each new word would block the window. */
const ITEMS_PER_BLOCK = 10;
/** Longer tables are rendered in groups of so many rows: parsing a whole one would block the window. */
const ROWS_PER_GROUP = 25;
/** The layout of a larger table would block the window; it is shown as plain text. */
const MOST_ROWS = 10_000;
const MOST_CELLS = 200_000;
/** Enough to see where a list within a quote ends. */
const MOST_LEVELS = 5;
/** Blocks at the end that more text may still change; with fewer some lists are cut wrongly. */
const OPEN_BLOCKS = 3;

export interface MarkdownBlock {
  text: string;
  /** "[label]" of the link or "[^label]" of the footnote that the block defines, in lower case. */
  defines?: string;
  /** Set when the block is nothing but code. */
  code?: { language: string; text: string };
  /** Set for a long table. Each group of rows makes a table of its own together with the head. */
  table?: { head: string; groups: string[] };
}

/**
 * Incremental parser: splits Markdown into blocks that can be rendered one by one; joined they are the whole text.
 * Each call reuses the unchanged blocks of the last one, so that only the end of a streaming text is parsed again.
 */
export function makeCutter(): (text: string) => MarkdownBlock[] {
  let blocks: MarkdownBlock[] = [];
  return (text) => {
    const unchanged = blocks.slice(0, countUnchanged(blocks, text));
    const kept = unchanged.slice(0, Math.max(0, Math.min(unchanged.length + 1, blocks.length) - OPEN_BLOCKS));
    const start = kept.reduce((length, block) => length + block.text.length, 0);
    blocks = [...kept, ...cutIntoBlocks(text.slice(start))];
    return blocks;
  };
}

/** Number of leading blocks that are unchanged in the text. */
function countUnchanged(blocks: MarkdownBlock[], text: string): number {
  let start = 0;
  const changed = blocks.findIndex((block) => {
    start += block.text.length;
    return !text.startsWith(block.text, start - block.text.length);
  });
  return changed < 0 ? blocks.length : changed;
}

function cutIntoBlocks(text: string): MarkdownBlock[] {
  const blocks: MarkdownBlock[] = [];
  for (const token of new ShallowLexer({ gfm: true, extensions }).blockTokens(text)) {
    const last = blocks.at(-1);
    if (token.type === 'space' && last) last.text += token.raw;
    else if (isList(token)) blocks.push(...cutList(token).map((items) => ({ text: items })));
    else if (isCode(token)) blocks.push({ text: token.raw, code: readCode(token) });
    else if (isTable(token)) blocks.push({ text: token.raw, table: cutTable(token) });
    else if (token.type === 'def') blocks.push({ text: token.raw, defines: `[${token.tag}]` });
    else if (token.type === 'footnote') blocks.push({ text: token.raw, defines: token.mark });
    else blocks.push({ text: token.raw });
  }
  return blocks;
}

/**
 * Reads only the outermost levels, because each level takes as long as the whole text: a list of thousands of levels
 * would block the window for a minute. The blocks are then checked for their complexity before they are parsed.
 */
class ShallowLexer extends Lexer {
  #level = 0;

  override blockTokens(text: string, tokens = [] as Token[] as TokensList, isCutOff?: boolean): TokensList {
    if (this.#level === MOST_LEVELS) return tokens;
    this.#level++;
    super.blockTokens(text, tokens, isCutOff);
    this.#level--;
    return tokens;
  }
}

const isCode = (token: Token): token is Tokens.Code => token.type === 'code';

const readCode = ({ lang = '', text }: Tokens.Code) => ({ language: lang.split(/\s/, 1)[0]!, text });

const isTable = (token: Token): token is Tokens.Table => token.type === 'table';

function cutTable({ raw, rows }: Tokens.Table): MarkdownBlock['table'] {
  if (rows.length <= ROWS_PER_GROUP || rows.length > MOST_ROWS) return undefined;
  if (countCells(raw) > Math.min(raw.length, MOST_CELLS)) return undefined;
  const lines = raw.trimEnd().split('\n');
  const head = `${lines.slice(0, 2).join('\n')}\n`;
  const groups: string[] = [];
  for (let at = 2; at < lines.length; at += ROWS_PER_GROUP) {
    groups.push(lines.slice(at, at + ROWS_PER_GROUP).join('\n'));
  }
  return { head, groups };
}

const isList = (token: Token): token is Tokens.List => token.type === 'list';

function cutList({ raw, items, ordered, start: firstNumber }: Tokens.List): string[] {
  const groups: string[] = [];
  let start = 0;
  let end = 0;
  items.forEach((item, index) => {
    // The next part of a split list counts from its first written number, so that number must be the right one.
    const isCounted = !ordered || parseInt(item.raw) === Number(firstNumber) + index;
    if (index > 0 && index % ITEMS_PER_BLOCK === 0 && isCounted) {
      groups.push(raw.slice(start, end));
      start = end;
    }
    end += item.raw.length;
  });
  return [...groups, raw.slice(start)];
}

const NOTE_START = String.raw`^ {0,3}(\[\^[^\]\s]{1,999}\]):`;
/**
 * A footnote with the lines directly below it, unless they begin something else, and all indented lines further down.
 */
const NOTE = new RegExp(
  String.raw`${NOTE_START}.*(?:\n(?! {0,3}(?:\[\^|[#>|]|[-*+] |\d+[.)] |[~\x60]{3})).*\S.*|(?:\n[ \t]*)+\n(?: {4}|\t).*)*\n*`,
);
const NEXT_NOTE = new RegExp(NOTE_START, 'm');

/** Lexer extension for the definitions of footnotes. */
const extensions = {
  block: [
    (text: string): Tokens.Generic | undefined => {
      const [raw, mark] = NOTE.exec(text) ?? [];
      return raw ? { type: 'footnote', raw, mark: mark?.toLowerCase() } : undefined;
    },
  ],
  /** Position of the next footnote in the paragraph; the search ends at an empty line. */
  startBlock: [(text: string) => text.split('\n\n', 1)[0]!.search(NEXT_NOTE)],
  renderers: {},
  childTokens: {},
};
