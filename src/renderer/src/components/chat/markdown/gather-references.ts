import type { MarkdownBlock } from './cut-into-blocks';

export interface GatheredReferences {
  /** The blocks to draw; each one brings along what it refers to. */
  body: string[];
  /** The numbers of the footnotes by their labels, in the order in which the text refers to them. */
  noteNumbers: ReadonlyMap<string, number>;
  /** A text that holds the footnotes of all blocks; empty when there are none. */
  notes: string;
}

/** Blocks are parsed one by one, and a link or a footnote mark in one is often explained in another. */
export function gatherReferences(blocks: MarkdownBlock[]): GatheredReferences {
  const definitions = new Map<string, string>();
  for (const { defines, text } of blocks) {
    if (defines && !definitions.has(defines)) definitions.set(defines, text.trimEnd());
  }
  const drawn = blocks.filter(({ defines }) => !defines).map(({ text }) => text);
  if (definitions.size === 0) return { body: drawn, noteNumbers: new Map(), notes: '' };

  const noteNumbers = new Map<string, number>();
  const body = drawn.map((text) => {
    const lowerCase = text.toLowerCase();
    const marks = [...definitions.keys()].filter((mark) => lowerCase.includes(mark));
    marks.sort((one, other) => lowerCase.indexOf(one) - lowerCase.indexOf(other));
    for (const mark of marks.filter(isNote)) {
      if (!noteNumbers.has(labelOf(mark))) noteNumbers.set(labelOf(mark), noteNumbers.size + 1);
    }
    // The parser takes a footnote mark for one only when it has seen a text for it, whatever that says.
    const brought = marks.map((mark) => (isNote(mark) ? `${mark}: …` : definitions.get(mark)));
    return brought.length > 0 && !isIndented(text) ? `${brought.join('\n')}\n\n${text}` : text;
  });
  const marks = [...noteNumbers.keys()].map((label) => `[^${label}]`);
  const texts = [...definitions].filter(([mark]) => isNote(mark)).map(([, text]) => text);
  return { body, noteNumbers, notes: marks.length > 0 ? `${marks.join(' ')}\n\n${texts.join('\n\n')}` : '' };
}

const isNote = (mark: string) => mark.startsWith('[^');
const labelOf = (mark: string) => mark.slice(2, -1);
/** Code, which would become part of what stands before it. */
const isIndented = (text: string) => /^(?: {4}|\t)/.test(text);
