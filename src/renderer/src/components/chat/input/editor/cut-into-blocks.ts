const BLOCK_LENGTH = 2000;

/**
 * The browser lays a block out anew with every key that is typed in it, which takes a second for a long pasted text in
 * one block and nothing for the same text in many. A cut takes the place of a line break or of a blank, and either one
 * is sent as a blank, so nothing of the text is lost; where there is neither, there is no cut.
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
