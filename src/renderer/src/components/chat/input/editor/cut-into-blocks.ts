const BLOCK_LENGTH = 2000;

/**
 * Splits a long pasted text into several blocks, for performance: with every key press the browser recomputes the
 * layout of the whole block, which takes a second for a long text in one block. A split replaces a line break or a
 * blank. Both are sent as a blank, so no text is lost; where there is neither, there is no split.
 */
export function cutIntoBlocks(text: string): string[] {
  const rest = text.replace(/\r\n?/g, '\n');
  const blocks: string[] = [];
  const blank = /\s/g;
  let start = 0;
  while (rest.length - start > BLOCK_LENGTH) {
    const lineEnd = rest.slice(start, start + BLOCK_LENGTH).lastIndexOf('\n');
    blank.lastIndex = start + BLOCK_LENGTH;
    const end = lineEnd > 0 ? start + lineEnd : blank.exec(rest)?.index;
    if (end === undefined) break;
    blocks.push(rest.slice(start, end));
    start = end + 1;
  }
  return [...blocks, rest.slice(start)];
}
