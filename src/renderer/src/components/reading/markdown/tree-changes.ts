/** Node of the syntax trees of Markdown (mdast) and HTML (hast), as far as it is needed here. */
export interface TreeNode {
  type: string;
  value?: string;
  tagName?: string;
  properties?: Record<string, unknown>;
  children?: TreeNode[];
  /** Of a list: its items have numbers. */
  ordered?: boolean | null;
  /** What the HTML element that a node becomes gets, too. */
  data?: { hProperties?: Record<string, unknown> };
  position?: { start: { offset?: number }; end: { offset?: number } };
}

const isNotes = ({ properties }: TreeNode): boolean => properties?.dataFootnotes === true;

/**
 * Rehype plugin that removes the footnotes of a block, which are shown once below the whole text, and the line ends
 * between elements, which a table may not contain.
 */
export const keepText = () => (tree: TreeNode) => {
  tree.children = tree.children?.filter((child) => !isNotes(child) && child.value !== '\n');
};

export const keepNotes = () => (tree: TreeNode) => {
  tree.children = tree.children?.filter(isNotes);
};

/** Elements of HTML that people write in notes; "<your name>" and "List<String>" are text. */
const TAGS =
  'a|abbr|address|article|aside|audio|b|big|blockquote|br|button|caption|center|cite|code|col|colgroup|dd|del|details|dfn|div|dl|dt|em|embed|figcaption|figure|font|footer|form|g|h[1-6]|header|hr|i|iframe|img|input|ins|kbd|label|li|link|main|mark|meta|nav|nobr|object|ol|p|param|path|picture|pre|q|rp|rt|ruby|s|samp|script|section|small|source|span|strike|strong|style|sub|summary|sup|svg|table|tbody|td|tfoot|th|thead|tr|track|tt|u|ul|var|video|wbr';
const INVISIBLE = /<!--[^]*?(?:-->|$)|<(script|style)\b[^]*?(?:<\/\1\s*>|$)/gi;
export const LINE_END = /<br\s*\/?>|<\/(?:p|div|li|tr|h[1-6]|summary)\s*>/i;
/** Ends before the next "<": many tags without a ">" would each be searched to the end of the text. */
const TAG = new RegExp(String.raw`</?(?:${TAGS})(?:\s(?:"[^"]*"|'[^']*'|[^'"<>])*)?/?>`, 'gi');
const ENTITY = /&(?:#\d+|#x[\da-f]+|[a-z]\w+);/gi;

/** Rehype plugin that leaves out the tags of raw HTML and keeps its text and its line breaks. */
export const tidyHtml = () => (tree: TreeNode) => {
  tree.children = tree.children?.flatMap((child) => {
    if (child.type !== 'raw') return [child];
    const lines = textLines(child.value).map((line) => decodeEntities(line).trim());
    const children = joinLines(lines.filter(Boolean));
    return children.length > 0 ? [{ type: 'element', tagName: 'p', properties: {}, children }] : [];
  });
  visit(tree);
};

function visit(node: TreeNode): void {
  node.children = node.children?.flatMap((child) =>
    child.type === 'raw' ? joinLines(textLines(child.value)) : [child],
  );
  node.children?.forEach(visit);
}

const textLines = (html = ''): string[] =>
  html
    .replace(INVISIBLE, '')
    .split(LINE_END)
    .map((line) => line.replace(TAG, ''));

const joinLines = (lines: string[]): TreeNode[] =>
  lines.flatMap((value, index) => [
    ...(index > 0 ? [{ type: 'element', tagName: 'br', properties: {}, children: [] }] : []),
    { type: 'text', value: index > 0 ? `\n${value}` : value },
  ]);

function decodeEntities(text: string): string {
  const decoder = document.createElement('textarea'); // parses entities, and never elements
  return text.replace(ENTITY, (entity) => {
    decoder.innerHTML = entity;
    return decoder.value;
  });
}
