import type { MarkdownBlock } from './cut-into-blocks';

interface GatheredReferences {
  /** The blocks to draw; each one brings along what it refers to. */
  body: MarkdownBlock[];
  /** A text that holds the footnotes of all blocks; empty when there are none. */
  notes: string;
  /** The labels of the footnotes in the order of their numbers, parted by spaces. */
  noteOrder: string;
}

const MARK = /\[[^[\]\n]{1,999}\]/g;

/** Blocks are parsed one by one, and a link or a footnote mark in one is often explained in another. */
export function gatherReferences(blocks: MarkdownBlock[]): GatheredReferences {
  const definitions = new Map<string, string>();
  for (const { defines, text } of blocks) {
    if (defines && !definitions.has(defines)) definitions.set(defines, text.trimEnd());
  }
  const drawn = blocks.filter(({ defines }) => !defines);
  if (definitions.size === 0) return { body: drawn, notes: '', noteOrder: '' };

  const notes = new Set<string>();
  const body = drawn.map((block) => {
    const { text, code } = block;
    if (code) return block;
    const marks = new Set(
      text
        .toLowerCase()
        .match(MARK)
        ?.filter((mark) => definitions.has(mark)),
    );
    const brought = [...marks].map((mark) => {
      if (!mark.startsWith('[^')) return definitions.get(mark);
      notes.add(mark);
      return `${mark}: …`; // the parser wants to see that there is a note, whatever it says
    });
    return brought.length > 0 ? { text: [...brought, text].join('\n\n') } : block;
  });
  return {
    body,
    notes: notes.size > 0 ? [[...notes].join(' '), ...definitions.values()].join('\n\n') : '',
    noteOrder: [...notes].map((mark) => mark.slice(2, -1)).join(' '),
  };
}
