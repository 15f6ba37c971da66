import { BLANK, patternOfMark } from '../../shared/alike-marks';

/** A piece of a text. Two texts are alike when they have the same tokens, however the marks in these are written. */
export interface Token {
  kind: Kind;
  text: string;
}

type PieceOfLine = 'indent' | 'end' | 'rule' | 'cell' | 'blanks' | 'word' | 'mark';
type Kind = PieceOfLine | 'line';

/** Of the cells of a table, and of lines at their end. */
export const MAX_PADDING = 200;
const PADDING = `[ \\t]{0,${MAX_PADDING}}`;

const PIECES: Record<PieceOfLine, string> = {
  indent: '^[ \\t]+(?=[^ \\t])',
  end: '[ \\t]+$',
  rule: ':?-+:?',
  cell: `${PADDING}\\|${PADDING}`,
  blanks: `(?:${BLANK}|\\t)+`,
  word: '[\\p{L}\\p{N}\\p{M}_]+',
  mark: '\\\\[^]|\\.{3}|[^]', // "\|" is no border of a cell
};

const kindsIn = (line: string): PieceOfLine[] => {
  const isRow = /^\s*\|/.test(line);
  const isRule = isRow && /^[\s|:-]+$/.test(line);
  const onlyHere: Partial<Record<PieceOfLine, boolean>> = { rule: isRule, cell: isRow };
  return (Object.keys(PIECES) as PieceOfLine[]).filter((kind) => onlyHere[kind] ?? true);
};

export function tokensOf(text: string): Token[] {
  return text.split(/\r?\n/).flatMap((line, index): Token[] => {
    const kinds = kindsIn(line);
    const pieces = kinds.map((kind) => `(${PIECES[kind]})`).join('|');
    const tokens = Array.from(line.matchAll(new RegExp(pieces, 'gu')), ([piece, ...groups]) => ({
      kind: kinds[groups.findIndex((group) => group !== undefined)] ?? 'mark',
      text: piece,
    }));
    return index === 0 ? tokens : [{ kind: 'line', text: '\n' }, ...tokens];
  });
}

/** The regular expression for everything that is alike. `tabWidth` tells how many blanks a tab at a line's start is. */
export function patternOf({ kind, text }: Token, isFirst: boolean, tabWidth: number): string {
  switch (kind) {
    case 'line':
      return `${PADDING}(?:\\r\\n|(?<!\\r)\\n)`; // never the second half of a line end
    case 'rule':
      return text.replace(/-+/, '-+');
    case 'cell':
      return `${PIECES.cell}(?![ \\t])`; // or each empty cell would double the time of a search that fails
    case 'end':
      return `(?:${text}(?=\\S)|${PADDING}(?=\\r?\\n|$))`;
    case 'blanks':
      return patternOfBlanks(text);
    case 'indent': {
      const indent = patternOfIndent(widthOf(text, tabWidth), tabWidth);
      return isFirst ? `(?:(?<![^\\n])${indent}|(?<=\\S)${patternOfBlanks(text)})` : indent;
    }
    case 'word': {
      const forms = new Set([text.normalize('NFC'), text.normalize('NFD')]);
      return forms.size > 1 ? `(?:${[...forms].join('|')})` : text;
    }
    case 'mark':
      return patternOfMark(text);
  }
}

const patternOfBlanks = (text: string): string =>
  text.includes('\t')
    ? `(?:${BLANK}|\\t){1,200}`
    : `(?:${BLANK.repeat(text.length)}|${PADDING}\\t${PADDING})`;

const patternOfIndent = (width: number, tabWidth: number): string =>
  `(?:\\t| {${tabWidth}}){${Math.floor(width / tabWidth)}} {${width % tabWidth}}`;

/** The width of an indentation in blanks. */
export const widthOf = (indent: string, tabWidth: number): number =>
  indent.replaceAll('\t', ' '.repeat(tabWidth)).length;
