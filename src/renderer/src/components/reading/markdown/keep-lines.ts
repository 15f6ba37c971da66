import { LINE_END, type TreeNode } from './tree-changes';

/** Remark plugin: a line of the text is a line on screen, as in an address or a poem. Markdown itself would join them. */
export const keepLines = () => (tree: TreeNode) => breakLines(tree);

function breakLines(node: TreeNode): void {
  node.children = node.children?.flatMap((child, index, children) => {
    if (child.type !== 'text' || !child.value?.includes('\n')) return [child];
    const before = children[index - 1];
    const hasEnded = before?.type === 'html' && LINE_END.test(before.value ?? ''); // by a "<br>"
    const lines = (hasEnded ? child.value.replace(/^\n/, '') : child.value).split('\n');
    return lines.flatMap((value, at) => [...(at > 0 ? [{ type: 'break' }] : []), { type: 'text', value }]);
  });
  node.children?.forEach(breakLines);
}
