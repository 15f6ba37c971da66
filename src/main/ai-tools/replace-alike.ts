import { plainMark } from '../../shared/alike-marks';
import { tryTo } from '../../shared/values';
import { MAX_PADDING, patternOf, tokensOf, widthOf, type Token } from './alike-tokens';
import { lettersOf } from './letters-of';
import { isWhole, type Range } from './places-in-text';

/** The regular expression has a group for each token, and the comparison of two texts a cell for each pair of them. */
const MAX_TOKENS = 5000;
const MAX_PAIRS = 4_000_000;
/** Limits the time for a text that nearly stands at thousands of places. */
const MAX_STEPS = 1_000_000;
/** A long word is one token. */
const CHARS_PER_STEP = 10;

/** How many blanks a tab may stand for. */
const TAB_WIDTHS = [4, 2, 8, 3];

/** A place that is alike: the tokens that were searched for, each with what the file has there. */
export interface AlikePlace extends Range {
  tokens: FoundToken[];
  tabWidth: number;
}

type FoundToken = Token & { there: string };

/**
 * Replaces a text that differs from the file only in marks that nobody sees: typographic quotes, full-width punctuation,
 * the encoding of accents, tabs, blanks at the ends of lines, the padding of a table. Whatever the two given texts have in
 * common stays as the file has it. Undefined when the marks themselves are to be changed.
 */
export function replaceAlike(text: string, place: AlikePlace, replacement: string): string | undefined {
  const changed = merge(place, tokensOf(replacement), text.includes('\r\n') ? '\r\n' : '\n');
  if (changed === undefined || changed === text.slice(place.start, place.end)) return undefined;
  return text.slice(0, place.start) + changed + text.slice(place.end);
}

/** All places that are alike, also those that are the same. None when it would take too long to look at each. */
export function findAlike(text: string, wanted: string): AlikePlace[] {
  const tokens = tokensOf(wanted);
  if (tokens.length > MAX_TOKENS) return [];
  const isIndented = tokens.some(({ kind }) => kind === 'indent');
  const searches = (isIndented ? TAB_WIDTHS : [1]).map((tabWidth) => {
    const groups = tokens.map((token, index) => `(${patternOf(token, index === 0, tabWidth)})`);
    return { tabWidth, search: new RegExp(groups.join(''), 'uy') };
  });
  const matchAt = (at: number): AlikePlace | undefined => {
    for (const { tabWidth, search } of searches) {
      search.lastIndex = at;
      const there = tryTo(() => search.exec(text)); // throws when the expression is too large
      if (!there) continue;
      const found = tokens.map((token, index) => ({ ...token, there: there[index + 1] ?? '' }));
      const start = there.index; // an emoji begins one before its second half
      const place = { start, end: start + there[0].length, tokens: found, tabWidth };
      if (isWhole(text, place)) return place;
    }
    return undefined;
  };

  const places: AlikePlace[] = [];
  let steps = 0;
  for (const { first, last } of startsOf(text, wanted)) {
    for (let start = last; start >= first; start--) {
      if ((steps += Math.max(tokens.length, wanted.length / CHARS_PER_STEP)) > MAX_STEPS) return [];
      const place = matchAt(start);
      if (!place) continue;
      places.push(place);
      break;
    }
  }
  return places;
}

/** Where a text may begin that has the same letters: at the first letter, or at a mark before it. */
function* startsOf(text: string, wanted: string): Generator<{ first: number; last: number }> {
  const { letters, positions } = lettersOf(text);
  const own = lettersOf(wanted);
  const marksBefore = own.positions[0] ?? 0;
  if (!own.letters) return;
  for (let at = letters.indexOf(own.letters); at >= 0; at = letters.indexOf(own.letters, at + 1)) {
    const last = positions[at] ?? 0;
    const earliest = at > 0 ? (positions[at - 1] ?? 0) + 1 : 0;
    yield { first: marksBefore === 0 ? last : Math.max(earliest, last - marksBefore - MAX_PADDING), last };
  }
}

/** The new text, with what is in the file already as it is there. */
function merge(place: AlikePlace, wanted: Token[], lineEnd: string): string | undefined {
  const steps = compare(place.tokens, wanted);
  if (!steps || steps.some(isAboutMarks)) return undefined;
  const write = (token: Token) => (token.kind === 'line' ? lineEnd : indentedAs(place, token));
  return steps.map(({ kept, added }) => added.map(write).join('') + (kept?.there ?? '')).join('');
}

/** A line that is added to others with tabs gets tabs, too, or Markdown and Python would read another level. */
function indentedAs({ tokens, tabWidth }: AlikePlace, { kind, text }: Token): string {
  if (kind !== 'indent') return text;
  const indents = tokens.filter((token) => token.kind === 'indent');
  const example = indents.find((token) => token.text.includes('\t') !== token.there.includes('\t'));
  const width = widthOf(text, tabWidth);
  if (!example) return text;
  return example.there.includes('\t')
    ? '\t'.repeat(Math.floor(width / tabWidth)) + ' '.repeat(width % tabWidth)
    : ' '.repeat(width);
}

/** A change between two texts: tokens that are removed and added, then one that stays. */
interface Step {
  removed: FoundToken[];
  added: Token[];
  kept?: FoundToken;
}

/** Whether a change touches no word, and either a mark that the file has otherwise, or nothing but the look of marks. */
function isAboutMarks({ removed, added }: Step): boolean {
  if ([...removed, ...added].some(({ text }) => /[\p{L}\p{N}]/u.test(text))) return false;
  const isOther = removed.some(({ text, there }) => there !== text);
  return isOther || (removed.length + added.length > 0 && plainText(removed) === plainText(added));
}

const plainText = (tokens: Token[]): string =>
  tokens
    .filter(({ kind }) => kind !== 'end')
    .map(({ kind, text }) => (kind === 'mark' ? plainMark(text) : text.trim() ? text : ' '))
    .join('');

/** In these, the whole text is padding. */
const PADDED = ['line', 'end', 'cell', 'rule'];

const isSame = (one?: Token, other?: Token): boolean =>
  one?.kind === other?.kind &&
  (PADDED.includes(one?.kind ?? '') || one?.text.normalize() === other?.text.normalize());

/** The border at the end of a row may be followed by another cell now. */
const keep = (token: FoundToken, wanted?: Token): FoundToken =>
  token.kind === 'cell' && token.text.endsWith('|') && wanted?.text.endsWith(' ')
    ? { ...token, there: `${token.there} ` }
    : token;

/** Diff of two texts by their longest common subsequence. Undefined when they are too long for it. */
function compare(old: FoundToken[], wanted: Token[]): Step[] | undefined {
  let start = 0;
  while (start < Math.min(old.length, wanted.length) && isSame(old[start], wanted[start])) start++;
  const before = old
    .slice(0, start)
    .map((token, at): Step => ({ removed: [], added: [], kept: keep(token, wanted[at]) }));
  const [left, right] = [old.slice(start), wanted.slice(start)];
  if (left.length * right.length > MAX_PAIRS) return undefined;

  const width = right.length + 1;
  const lengths = new Uint16Array((left.length + 1) * width); // of the common subsequence from each pair on
  const lengthAt = (i: number, j: number) => lengths[i * width + j] ?? 0;
  for (let i = left.length - 1; i >= 0; i--) {
    for (let j = right.length - 1; j >= 0; j--) {
      lengths[i * width + j] = isSame(left[i], right[j])
        ? lengthAt(i + 1, j + 1) + 1
        : Math.max(lengthAt(i + 1, j), lengthAt(i, j + 1));
    }
  }
  const steps = [...before];
  let step: Step = { removed: [], added: [] };
  for (let i = 0, j = 0; i < left.length || j < right.length;) {
    const [one, other] = [left[i], right[j]];
    if (one && other && isSame(one, other)) {
      steps.push({ ...step, kept: keep(one, other) });
      step = { removed: [], added: [] };
      i++;
      j++;
    } else if (one && (!other || lengthAt(i + 1, j) >= lengthAt(i, j + 1))) {
      step.removed.push(one);
      i++;
    } else if (other) {
      step.added.push(other);
      j++;
    }
  }
  return [...steps, step];
}
