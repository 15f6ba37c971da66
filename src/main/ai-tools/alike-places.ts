import { plainMark } from '../../shared/alike-marks';

export interface Range {
  start: number;
  end: number;
}

/**
 * What counts as one sign: a line end with the blanks around it, other blanks, a whole number, dashes, an ellipsis, and each
 * character with its accents.
 */
export const SIGN = /[^\S\r\n]*\r?\n[^\S\r\n]*|[^\S\r\n]+|\p{Nd}+|[-‐-―−]+|\.{3}|[^]\p{M}*/gu;

function plainSign(sign: string): string {
  if (/^\s/.test(sign)) return sign.includes('\n') ? '\n' : ' ';
  if (/^\p{Nd}/u.test(sign)) return sign;
  if (/^[-‐-―−]/.test(sign)) return '-';
  if (sign === '...') return '…';
  // "é" may be two characters, and some programs leave out the one that gives an emoji its color.
  const letter = sign.normalize().replace(/[\ufe0e\ufe0f]/g, '') || sign; // a text that reads like nothing would be everywhere
  return letter.replace(/./u, plainMark);
}

/** A text as it reads: each sign in one form, and where in the text the sign begins that has its form at a position. */
interface Reading {
  plain: string;
  starts: (number | undefined)[];
}

export function read(text: string): Reading {
  const forms = new Map<string, string>();
  const starts: Reading['starts'] = [];
  let plain = '';
  let start = 0;
  for (const sign of text.match(SIGN) ?? []) {
    let form = forms.get(sign);
    if (form === undefined) forms.set(sign, (form = plainSign(sign)));
    starts[plain.length] = start;
    start += sign.length;
    plain += form;
  }
  starts[plain.length] = text.length;
  return { plain, starts };
}

export type Finder = (wanted: string, max?: number) => Range[];

/** Finds all places in a text that read like another one. */
export function createFinder(text: string): Finder {
  const reading = read(text);
  return (wanted, max = Infinity) => {
    // Blanks at the beginning or the end may be those of a line, which belong to its line end.
    const befores = /^[^\S\r\n]/.test(wanted) ? ['', '\n'] : [''];
    const afters = /[^\S\r\n]$/.test(wanted) ? ['', '\n'] : [''];
    const places = befores.flatMap((before) =>
      afters.flatMap((after) =>
        findIn(reading, read(before + wanted + after).plain, max).map(({ start, end }) => ({
          start: before ? text.indexOf('\n', start) + 1 : start,
          end: after || wanted.endsWith('\n') ? lastLineEnd(text, end)[after ? 'start' : 'end'] : end,
        })),
      ),
    );
    return places.toSorted((one, other) => one.start - other.start);
  };
}

function findIn({ plain, starts }: Reading, sought: string, max: number): Range[] {
  const places: Range[] = [];
  for (let at = plain.indexOf(sought); at >= 0 && places.length < max; at = plain.indexOf(sought, at + 1)) {
    const [start, end] = [starts[at], starts[at + sought.length]];
    if (start !== undefined && end !== undefined) places.push({ start, end }); // "12" does not stand in "120"
  }
  return places;
}

function lastLineEnd(text: string, before: number): Range {
  const at = text.lastIndexOf('\n', before - 1);
  return { start: text[at - 1] === '\r' ? at - 1 : at, end: at + 1 };
}
