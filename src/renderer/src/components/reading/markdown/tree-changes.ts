/** What the Markdown parser makes of a text, as far as it matters here. */
interface TreeNode {
  type: string;
  value?: string;
  tagName?: string;
  properties?: Record<string, unknown>;
  children?: TreeNode[];
}

const isNotes = ({ properties }: TreeNode): boolean => properties?.dataFootnotes === true;

/** The footnotes of a block stand under the whole text, not under the block. */
export const keepText = () => (tree: TreeNode) => {
  tree.children = tree.children?.filter((child) => !isNotes(child));
};

export const keepNotes = () => (tree: TreeNode) => {
  tree.children = tree.children?.filter(isNotes);
};

/** Written HTML shows as text. Comments are left out, and a line break, which tables need, becomes one of plain text. */
export const tidyHtml = () => (tree: TreeNode) => {
  tree.children = tree.children?.map((child) =>
    child.type === 'raw' ? { type: 'element', tagName: 'p', properties: {}, children: [child] } : child,
  );
  visit(tree);
};

function visit(node: TreeNode): void {
  if (node.type === 'raw' && node.value) {
    node.value = node.value.replace(/<!--[^]*?(?:-->|$)/g, '').replace(/<br\s*\/?>/gi, '\n');
  }
  node.children?.forEach(visit);
}
