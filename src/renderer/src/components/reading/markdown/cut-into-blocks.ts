import { Lexer, type Token, type Tokens } from 'marked';

/** A long list is cut as well: to parse all of it for each new word would hold up the window. */
const ITEMS_PER_BLOCK = 10;
/** Blocks at the end that more text may still change; with fewer some lists are cut wrongly. */
const OPEN_BLOCKS = 3;

export interface MarkdownBlock {
  text: string;
  /** "[label]" of the link or "[^label]" of the footnote that the block explains, in lower case. */
  defines?: string;
  /** Set when the block is nothing but code. */
  code?: { language: string; text: string };
}

/**
 * Cuts Markdown into blocks that can be drawn one by one; together they are the text. Each call goes on from the last
 * one, so that a text which grows at its end costs only its end.
 */
export function makeCutter(): (text: string) => MarkdownBlock[] {
  let blocks: MarkdownBlock[] = [];
  return (text) => {
    const standing = blocks.slice(0, countStanding(blocks, text));
    const kept = standing.slice(0, Math.max(0, Math.min(standing.length + 1, blocks.length) - OPEN_BLOCKS));
    const start = kept.reduce((length, block) => length + block.text.length, 0);
    blocks = [...kept, ...cutIntoBlocks(text.slice(start))];
    return blocks;
  };
}

/** How many of the blocks a text begins with. */
function countStanding(blocks: MarkdownBlock[], text: string): number {
  let start = 0;
  const changed = blocks.findIndex((block) => {
    start += block.text.length;
    return !text.startsWith(block.text, start - block.text.length);
  });
  return changed < 0 ? blocks.length : changed;
}

function cutIntoBlocks(text: string): MarkdownBlock[] {
  const blocks: MarkdownBlock[] = [];
  for (const token of readTokens(text)) {
    const last = blocks.at(-1);
    if (token.type === 'space' && last) last.text += token.raw;
    else if (isList(token)) blocks.push(...cutList(token).map((items) => ({ text: items })));
    else if (isCode(token)) blocks.push({ text: token.raw, code: readCode(token) });
    else if (token.type === 'def') blocks.push({ text: token.raw, defines: `[${token.tag}]` });
    else if (token.type === 'footnote') blocks.push({ text: token.raw, defines: token.mark });
    else blocks.push({ text: token.raw });
  }
  return blocks;
}

function readTokens(text: string): Token[] {
  try {
    return new Lexer({ gfm: true, extensions }).blockTokens(text, []);
  } catch {
    return [{ type: 'text', raw: text, text }]; // nested deeper than the lexer can follow
  }
}

const isCode = (token: Token): token is Tokens.Code => token.type === 'code';

const readCode = ({ lang = '', text }: Tokens.Code) => ({ language: lang.split(/\s/, 1)[0]!, text });

const isList = (token: Token): token is Tokens.List => token.type === 'list';

function cutList({ raw, items, ordered, start: firstNumber }: Tokens.List): string[] {
  const groups: string[] = [];
  let start = 0;
  let end = 0;
  items.forEach((item, index) => {
    // A list that goes on counts from the number that is written there, so that number must be the right one.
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
/** With the lines right below it, unless they begin something else, and all that is indented further down. */
const NOTE = new RegExp(
  String.raw`${NOTE_START}.*(?:\n(?! {0,3}(?:\[\^|[#>|]|[-*+] |\d+[.)] |[~\x60]{3})).*\S.*|(?:\n[ \t]*)+\n(?: {4}|\t).*)*\n*`,
);
const NEXT_NOTE = new RegExp(NOTE_START, 'm');

/** Teaches the lexer what the text of a footnote is. */
const extensions = {
  block: [
    (text: string): Tokens.Generic | undefined => {
      const [raw, mark] = NOTE.exec(text) ?? [];
      return raw ? { type: 'footnote', raw, mark: mark?.toLowerCase() } : undefined;
    },
  ],
  /** Where in a paragraph, which ends with an empty line, a footnote begins. */
  startBlock: [(text: string) => text.split('\n\n', 1)[0]!.search(NEXT_NOTE)],
  renderers: {},
  childTokens: {},
};
