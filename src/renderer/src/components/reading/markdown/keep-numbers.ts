import type { TreeNode } from './tree-changes';

/**
 * Remark plugin: each item has the number that it was written with, as in "3. wrong, 7. wrong" or "12. March, 14. March".
 * Markdown itself counts on from the first one, which is meant only where every item is written as "1.".
 */
export const keepNumbers = () => (tree: TreeNode, file: { value: unknown }) =>
  numberItems(tree, String(file.value));

function numberItems(node: TreeNode, text: string): void {
  const { ordered, children = [] } = node;
  const numbers = ordered ? children.map(({ position }) => parseInt(text.slice(position?.start.offset))) : [];
  if (numbers.some((value) => value !== 1)) {
    children.forEach((item, index) => (item.data = { hProperties: { value: numbers[index] } }));
  }
  children.forEach((child) => numberItems(child, text));
}
