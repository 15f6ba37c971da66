import { type PageElement, rename, textLength, withoutSpaces, words } from './page-element';

const HEADINGS = 'h1, h2, h3, h4, h5, h6';
const LONGEST_SPAN = 50;
const LONGEST_ANSWER = 50;
/** "CHF 10.–", but neither "9:00–20:00" nor "Maths, room 5". */
const AMOUNT = /^\D{0,4}\d[\d.,'’\s]*\D{0,4}$/;
/** So that a small page cannot become a huge one. */
const MAX_COPIES = 5000;

/** Markdown has tables only of cells with a line of text each. */
export function simplifyTable(table: PageElement): void {
  const code = findCode(table);
  if (code) return table.replaceWith(...code);

  const rows = [...table.querySelectorAll('tr')];
  const isNarrow = rows.length === 1 || rows.every(({ children }) => children.length <= 1);
  const isLayout = table.querySelector(isNarrow ? `table, ul, ol, ${HEADINGS}` : 'table') !== null;
  if (isLayout) {
    const parts = [table, ...table.querySelectorAll('tbody, tr, td, th')];
    for (const part of parts.filter((one) => one.closest('table') === table)) rename(part, 'div');
    return;
  }
  for (const heading of table.querySelectorAll(HEADINGS)) rename(heading, 'strong');
  for (const block of table.querySelectorAll('pre')) replaceByLines(block);
  for (const list of table.querySelectorAll('ul, ol')) writeInLines(list);
  for (const quote of table.querySelectorAll('blockquote')) rename(quote, 'div');
  for (const rule of table.querySelectorAll('hr')) rename(rule, 'br');
  fillSpans(table);
  putHeadingsFirst(table);
}

/** A table may be only there to hold code beside its line numbers, below the name of its file. Returns both without them. */
function findCode(table: PageElement): PageElement[] | undefined {
  const make = (tag: string, text: string) => {
    const element = table.ownerDocument.createElement(tag);
    element.textContent = text;
    return element;
  };
  const numbered = [...table.querySelectorAll('td[data-line-number] + td')];
  if (numbered.length > 0) return [make('pre', numbered.map(({ textContent }) => textContent).join('\n'))];

  const codes = [...table.querySelectorAll('td pre')];
  const code = codes.at(-1);
  const names = [...table.querySelectorAll('caption, th')];
  const text = [...names, ...codes].map(({ textContent }) => textContent).join('');
  if (!code || codes.length > 2 || withoutSpaces(text) !== withoutSpaces(table.textContent)) return undefined;
  return [...names.map(({ textContent }) => make('p', words(textContent))), code];
}

/** Markdown has a single row of headings, for which the converter takes only what comes first in the table. */
function putHeadingsFirst(table: PageElement): void {
  for (const widths of table.querySelectorAll('colgroup')) widths.remove();
  for (const caption of table.querySelectorAll('caption')) {
    table.before(caption);
    rename(caption, 'p');
  }
  table.querySelector('thead')?.after(...table.querySelectorAll('thead tr + tr'));
}

/** Code in a line, because a cell holds no blocks. */
function replaceByLines(block: PageElement): void {
  const make = (tag: string) => block.ownerDocument.createElement(tag);
  block.before(make('br'));
  for (const line of block.textContent.trim().split('\n')) {
    const code = make('code');
    code.textContent = line;
    block.before(code, make('br'));
  }
  block.remove();
}

/** A list in a line. With a real one, the converter would leave the whole table as HTML. */
function writeInLines(list: PageElement): void {
  for (const [index, item] of [...list.children].entries()) {
    item.before(list.ownerDocument.createElement('br'));
    item.prepend(list.matches('ol') ? `${index + 1}) ` : '• ');
    rename(item, 'span');
  }
  list.after(list.ownerDocument.createElement('br'));
  rename(list, 'span');
}

/** Gives each cell that spans several columns or rows neighbours of its own: otherwise the others would move into its place. */
function fillSpans(table: PageElement): void {
  let free = MAX_COPIES;
  const spanOf = (cell: PageElement, name: string) => {
    const span = Math.min(Math.max(Number(cell.getAttribute(name)) || 1, 1), LONGEST_SPAN, free + 1);
    cell.removeAttribute(name);
    free -= span - 1;
    return span;
  };
  for (const cell of table.querySelectorAll('[colspan]')) {
    // "closed" or "9 to 20" is true for morning and evening. A heading, an amount, a picture or a long remark stands once.
    const isAnswer =
      cell.previousElementSibling &&
      !cell.querySelector('img') &&
      !AMOUNT.test(words(cell.textContent)) &&
      textLength(cell) <= LONGEST_ANSWER;
    for (let left = spanOf(cell, 'colspan'); left > 1; left--) cell.after(cell.cloneNode(Boolean(isAnswer)));
  }
  const rows = [...table.querySelectorAll('tr')];
  for (const [index, row] of rows.entries()) {
    for (const [column, cell] of [...row.children].entries()) {
      const below = rows.slice(index + 1, index + spanOf(cell, 'rowspan'));
      for (const other of below) other.insertBefore(cell.cloneNode(true), other.children[column] ?? null);
    }
  }
}
