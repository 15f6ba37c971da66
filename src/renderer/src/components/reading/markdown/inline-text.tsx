import { Children, Fragment, type ReactNode } from 'react';

import { escapeForRegExp } from '../../../../../shared/escape-for-reg-exp';

/** Receives the note or file that a link names, and the heading in it; a link within the same note names only that. */
export type WikiLinkHandler = (target: string, heading?: string) => void;

/** "/skill", "🔧tool" and "@note", as the composer writes them into a message. A path such as "/home/ada" is no skill. */
export const INLINE_CHIP_RE =
  /(?<!\S)\/[\w\u4e00-\u9fff][\w\u4e00-\u9fff.-]*(?![\w\u4e00-\u9fff./-])|🔧[\w\u4e00-\u9fff][\w\u4e00-\u9fff .-]*|(?<!\S)@[\w\u4e00-\u9fff][\w\u4e00-\u9fff./_-]*/gu;

/** "[[target#heading|alias]]". The length limit prevents slow backtracking in a text full of brackets. */
export const WIKI_LINK_RE = /\[\[([^\]\n]{1,999}?)\]\]/g;

/** "==text==". "a == 1 and b == 2" compares, also without blanks. */
const HIGHLIGHT_RE = /(?<!\w)==(?!\s)([^=\n]+?)(?<!\s)==/g;

/**
 * Renders wiki links, highlights and chips in the text among an element's children. Child elements stay unchanged:
 * each one processes its own text.
 */
export const processHighlightChildren = (children: ReactNode, onWikiLinkClick?: WikiLinkHandler): ReactNode =>
  Children.map(children, (child) =>
    typeof child === 'string' ? processTextWithWiki(child, onWikiLinkClick) : child,
  );

/** Without a handler wiki links stay as they are written. */
export function processTextWithWiki(text: string, onWikiLinkClick?: WikiLinkHandler): ReactNode {
  const pieces = onWikiLinkClick ? splitWikiLinks(text, onWikiLinkClick) : [text];
  return join(inTexts(inTexts(pieces, splitHighlight), splitInlineChips));
}

const join = (pieces: ReactNode[]): ReactNode =>
  pieces.length === 1 ? pieces[0] : pieces.map((piece, index) => <Fragment key={index}>{piece}</Fragment>);

const inTexts = (pieces: ReactNode[], split: (text: string) => ReactNode[]): ReactNode[] =>
  pieces.flatMap((piece) => (typeof piece === 'string' ? split(piece) : [piece]));

export const splitWikiLinks = (text: string, onWikiLinkClick: WikiLinkHandler): ReactNode[] =>
  splitText(text, WIKI_LINK_RE, ([, link = '']) => <WikiLink link={link} onOpen={onWikiLinkClick} />);

interface WikiLinkProps {
  /** The text between the brackets. */
  link: string;
  onOpen: WikiLinkHandler;
}

export function WikiLink({ link, onOpen }: WikiLinkProps) {
  const { target, heading, label } = readWikiLink(link);
  const open = () => (heading ? onOpen(target, heading) : onOpen(target));
  return (
    <a
      className="wiki-link"
      data-tip={target || undefined}
      role="link"
      tabIndex={0}
      onClick={(event) => {
        event.preventDefault();
        open();
      }}
      onKeyDown={(event) => {
        if (event.key === 'Enter') open();
      }}
    >
      {label}
    </a>
  );
}

export const splitHighlight = (text: string): ReactNode[] =>
  splitText(text, HIGHLIGHT_RE, ([, marked]) => <mark className="mark">{marked}</mark>);

/** The names of what a message may mention; they may have blanks and other marks. */
interface Mentioned {
  notes: string[];
  skills: string[];
}

/** In characters. In a longer text, such as a log, each "/api" would be a chip: ten thousands hold up a screen reader. */
const LONGEST_WITH_CHIPS = 20_000;

/** The text of a sent message: highlights and chips. In a script without blanks a name may also begin right behind a letter. */
export function drawSentText(text: string, mentioned: Mentioned): ReactNode {
  const pieces = splitHighlight(text);
  if (text.length > LONGEST_WITH_CHIPS) return join(pieces);
  const chips = sentChips(mentioned);
  return join(inTexts(pieces, (piece) => splitInlineChips(piece, chips)));
}

function sentChips({ notes, skills }: Mentioned): RegExp {
  const note = `(?<![\\p{Script=Latin}\\p{M}\\d])@(?:${anyOf(notes)})(?![\\p{Script=Latin}\\p{M}\\d])`;
  const skill = String.raw`(?<!\S)/(?:${anyOf(skills)})(?!\S)`; // the composer puts a blank behind it
  const behindLetter = '(?<=[\\u3001-\\u9fff\\uff00-\\uffef])@[A-Za-z][\\w-]*';
  return new RegExp([note, skill, INLINE_CHIP_RE.source, behindLetter].join('|'), 'gu');
}

/** "Plan B" before "Plan". Without names it matches nothing. */
const anyOf = (names: string[]): string =>
  names
    .toSorted((a, b) => b.length - a.length)
    .map(escapeForRegExp)
    .join('|') || '(?!)';

export const splitInlineChips = (text: string, chips = INLINE_CHIP_RE): ReactNode[] =>
  splitText(text, chips, ([chip]) => (
    <span
      className="inline-chip"
      data-kind={chip.startsWith('/') ? 'skill' : chip.startsWith('@') ? 'mention' : 'tool'}
    >
      {chip}
    </span>
  ));

/** Splits a text at the matches of a pattern and puts a rendered element in place of each match. */
function splitText(text: string, pattern: RegExp, draw: (match: RegExpExecArray) => ReactNode): ReactNode[] {
  const pieces: ReactNode[] = [];
  let end = 0;
  for (const match of text.matchAll(pattern)) {
    if (match.index > end) pieces.push(text.slice(end, match.index));
    pieces.push(draw(match));
    end = match.index + match[0].length;
  }
  if (end < text.length || end === 0) pieces.push(text.slice(end));
  return pieces;
}

/**
 * Parses the text between the brackets of a wiki link. A "#" may also belong to the name of the note ("C# notes"), which
 * only its handler can find out: target and heading keep the blanks beside it.
 */
export function readWikiLink(link: string): { target: string; heading: string; label: string } {
  const [address, alias] = cutAt(link, '|');
  const mark = address.search(/#./);
  const target = mark < 0 ? address : address.slice(0, mark);
  const heading = mark < 0 ? '' : address.slice(mark + 1);
  const isName = target !== '' && /\s#|#\s/.test(address);
  return { target, heading, label: alias || (!isName && heading) || fileName(address) };
}

/** The name of the note that a link's target means: "Folder/My Note.md#Setup" is "My Note". */
export const wikiBasename = (target: string): string => fileName(cutAt(cutAt(target, '|')[0], '#')[0]);

const fileName = (path: string): string => path.replace(/^.*[/\\]/, '').replace(/\.md$/i, '');

function cutAt(text: string, mark: string): [before: string, after: string] {
  const at = text.indexOf(mark);
  return at < 0 ? [text.trim(), ''] : [text.slice(0, at).trim(), text.slice(at + 1).trim()];
}
