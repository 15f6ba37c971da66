import type { MarkdownBlock } from './cut-into-blocks';

interface GatheredReferences {
  /** The blocks to render, each with the definitions that it refers to. */
  body: MarkdownBlock[];
  /** Markdown with the footnotes of all blocks; empty when there are none. */
  notes: string;
  /** The labels of the footnotes in the order of their numbers, separated by spaces. */
  noteOrder: string;
}

/** Characters. A long address stands anew in each of its links, which could fill the memory. */
const MOST_REPEATED = 10_000_000;
const MARK = /\[[^[\]\n]{1,999}\]/g;

/**
 * Copies the definitions of links and footnotes into the blocks that use them, because each block is parsed on its
 * own.
 */
export function gatherReferences(blocks: MarkdownBlock[]): GatheredReferences {
  const definitions = new Map<string, string>();
  let room = MOST_REPEATED;
  for (const { defines, text } of blocks) {
    if (!defines || definitions.has(defines)) continue;
    definitions.set(defines, text.trimEnd());
    room += text.length;
  }
  const visible = blocks.filter(({ defines }) => !defines);
  if (definitions.size === 0) return { body: visible, notes: '', noteOrder: '' };

  const notes = new Set<string>();
  const body = visible.map((block) => {
    const { text, code, table } = block;
    if (code) return block;
    const marks = (text.toLowerCase().match(MARK) ?? []).filter((mark) => definitions.has(mark));
    for (const mark of marks) if (!mark.startsWith('[^')) room -= definitions.get(mark)!.length;
    if (room < 0) return block; // its links stay as they are written
    const copied = [...new Set(marks)].map((mark) => {
      if (!mark.startsWith('[^')) return definitions.get(mark);
      notes.add(mark);
      return `${mark}: …`; // placeholder: the parser only needs to know that the footnote exists
    });
    if (copied.length === 0) return block;
    const before = `${copied.join('\n\n')}\n\n`;
    return { text: before + text, table: table && { ...table, head: before + table.head } };
  });
  return {
    body,
    notes: notes.size > 0 ? [[...notes].join(' '), ...definitions.values()].join('\n\n') : '',
    noteOrder: [...notes].map((mark) => mark.slice(2, -1)).join(' '),
  };
}
