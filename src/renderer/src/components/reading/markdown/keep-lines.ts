import { LINE_END, type TreeNode } from './tree-changes';

/**
 * Remark plugin: a line of the text is a line on screen, as in an address or a poem. Markdown itself would join them. What an
 * editor has wrapped at some column flows on: in a narrower place every second line would be a short one.
 */
export const keepLines = () => (tree: TreeNode, file: unknown) => breakLines(tree, String(file));

function breakLines(node: TreeNode, source: string): void {
  const { start, end } = node.position ?? {};
  if (node.type === 'paragraph' && isWrapped(source.slice(start?.offset, end?.offset))) return;
  node.children = node.children?.flatMap((child, index, children) => {
    if (child.type !== 'text' || !child.value?.includes('\n')) return [child];
    const before = children[index - 1];
    const hasEnded = before?.type === 'html' && LINE_END.test(before.value ?? ''); // by a "<br>"
    const lines = (hasEnded ? child.value.replace(/^\n/, '') : child.value).split('\n');
    return lines.flatMap((value, at) => [...(at > 0 ? [{ type: 'break' }] : []), { type: 'text', value }]);
  });
  node.children?.forEach((child) => breakLines(child, source));
}

/** The length of a line that was as full as an editor or a mail program lets it become. */
const FULL = { least: 60, most: 100 };
const GOES_ON = /^\p{Ll}[\p{L}'’-]*(?:[\s,.;!?)]|$)/u;

/** Whether all lines but the last are full, and a sentence goes on from one to the next. */
export function isWrapped(paragraph: string): boolean {
  const lines = paragraph.split('\n').map((line) => line.replace(/^[\s>]+/, '').trimEnd());
  return (
    lines.every(
      ({ length }, at) => length <= FULL.most && (length >= FULL.least || at === lines.length - 1),
    ) && lines.some((line, at) => at > 0 && GOES_ON.test(line))
  );
}
