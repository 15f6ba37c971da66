import { SAME_LINE } from './invisible-marks';

const BLOCK_LENGTH = 2000;

/**
 * Splits a long pasted text into several blocks, for performance: with every key press the browser recomputes the
 * layout of the whole block, which takes a second for a long text in one block. Each block is a line or several; a very
 * long line is cut after a blank, and marked, so that the message is sent as it was pasted.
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
    const isLineEnd = rest.charAt(end) === '\n';
    blocks.push(isLineEnd ? rest.slice(start, end) : rest.slice(start, end + 1) + SAME_LINE);
    start = end + 1;
  }
  return [...blocks, rest.slice(start)];
}
