/** Node of the HTML syntax tree (hast), as far as it is needed here. */
interface TreeNode {
  type: string;
  value?: string;
  tagName?: string;
  properties?: Record<string, unknown>;
  children?: TreeNode[];
}

const isNotes = ({ properties }: TreeNode): boolean => properties?.dataFootnotes === true;

/** Rehype plugin that removes the footnotes of a block, which are shown once below the whole text. */
export const keepText = () => (tree: TreeNode) => {
  tree.children = tree.children?.filter((child) => !isNotes(child));
};

export const keepNotes = () => (tree: TreeNode) => {
  tree.children = tree.children?.filter(isNotes);
};

/**
 * Rehype plugin that shows raw HTML as text. Removes comments and turns <br>, which tables need, into a plain line
 * break.
 */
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
