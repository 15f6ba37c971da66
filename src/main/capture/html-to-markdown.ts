import { gfm } from '@joplin/turndown-plugin-gfm';
import TurndownService from 'turndown';

const converter = new TurndownService({
  headingStyle: 'atx',
  bulletListMarker: '-',
  codeBlockStyle: 'fenced',
  emDelimiter: '*',
});
converter.use(gfm);
converter.remove(['script', 'style']);
// The converter takes only <pre><code> for code, and only the first <code> of several.
converter.addRule('code', {
  filter: 'pre',
  replacement(_content, pre) {
    const names = [pre, pre.querySelector('code'), pre.parentElement].map((element) => element?.className);
    const language = /\b(?:lang|language|highlight-source)-([\w+#-]+)/.exec(names.join(' '))?.[1] ?? '';
    const code = (pre.textContent ?? '').replace(/^\n/, '').trimEnd();
    const longest = Math.max(2, ...Array.from(code.matchAll(/^`{3,}/gm), ([fence]) => fence.length));
    const fence = '`'.repeat(longest + 1);
    return `\n\n${fence}${language}\n${code}\n${fence}\n\n`;
  },
});
// Older pages mark code in a line so.
converter.addRule('typed', {
  filter: (node) => /^(?:TT|SAMP)$/.test(node.nodeName) && node.parentNode?.nodeName !== 'CODE',
  replacement: (content, { textContent: text }) =>
    text && !text.includes('`') ? `\`${text.trim()}\`` : content,
});
// A mark for each line, because it ends with its paragraph: an old price would be told as that of today. Code has none, and
// the cells of a table have their own.
const STRUCK_LINE = /(`{3,})[^]*?\1|^(?!.*```|[ \t]*\|)([ \t]*(?:(?:-|#+|\d+\.) +)?(?:\[[ x]\] +)?)(.*\S)/gm;
converter.addRule('struck', {
  filter: (node) => /^(?:DEL|S|STRIKE)$/.test(node.nodeName),
  replacement: (content) =>
    content.replace(STRUCK_LINE, (whole, fence, start, text) =>
      fence ? whole : `${start}~~${text.replaceAll('~~', '')}~~`,
    ),
});
const escape = converter.escape.bind(converter);
converter.escape = (text) =>
  escape(text)
    .replace(/^(\s*)\\\[([ x])\\\](?= )/, '$1[$2]') // a thing to do
    .replace(/(?<=\w)\\_(?=\w)/g, '_') // "snake_case" emphasises nothing
    .replace(/<(?=[a-z/!?])/gi, '\\<'); // "<name>" would be HTML, which most editors hide
// A card that is a link: Markdown has links within a line only, so the first line becomes one.
converter.addRule('card', {
  filter: (node) =>
    node.nodeName === 'A' &&
    node.hasAttribute('href') &&
    node.querySelector('h1, h2, h3, h4, h5, h6, p, div, ul') !== null,
  replacement(content, link) {
    const linked = content
      .trim()
      .replace(/^(#+ )?(.+)/, (_, heading = '', text) => `${heading}[${text}](${link.getAttribute('href')})`);
    return `\n\n${linked}\n\n`;
  },
});
// Performance: the converter asks for the rows of a table at each cell, and its parser would search for them each time.
converter.addRule('rows', {
  filter(node) {
    const table = /^T[DH]$/.test(node.nodeName) ? node.closest('table') : null;
    if (table && !Object.hasOwn(table, 'rows'))
      Object.defineProperty(table, 'rows', { value: Array.from(table.rows) });
    return false;
  },
});

export const htmlToMarkdown = (html: string): string => converter.turndown(html);
