import { buildPage, LATE_PART_END } from './build-page';
import { removeHiddenParts } from './hidden-parts';
import { boxAround, type Page, type PageElement, rename, withoutSpaces, words } from './page-element';
import { simplifyTable } from './simplify-table';

const BLOCKS =
  'p, div, li, dt, dd, td, th, h1, h2, h3, h4, h5, h6, blockquote, figcaption, pre, section, article, br';
/** What its own style strikes through. No mark can stand around cells and points of a list, only in them. */
const STRUCK =
  '[style*=line-through]:not(table, thead, tbody, tr, ul, ol), :is([style*=line-through], del, s, strike) :is(td, th, li)';
/** Two words or amounts, also below zero, unlike a first letter that is a part of its own: "<b>H</b><i>ello</i>". */
const NEW_WORD = /^(?!\p{L}\|\p{Ll})[^]*[\p{L}\p{N}€%°]\|(?:[\p{L}\p{N}\p{Sc}]|[-−]\d)/u;
/** The digits of cents, a power or a footnote, but neither the "st" of "1st" nor small print. */
const RAISED = /^(?:[^\p{L}[]|[knx])+$/u;
const TEXT_NODE = 3;

/** Where pages keep the address of an image that a script shows when somebody scrolls to it. */
const LAZY_SOURCES = ['data-src', 'data-original', 'data-actualsrc', 'data-lazy-src'];

/** Menus are marked as such, but so are some rows of tabs. The names of the tabs belong to the texts below them. */
const SILENT =
  'nav:not(:has([role=tablist])), [role=navigation], style, noscript, template, object, input, body title, pre button';
/** A longer list names countries or years. */
const MOST_CHOICES = 30;

const CONTENT_BOXES = 'main, app-root, div:is([role=main], #app, #root, #__next, #__nuxt, #main, #content)';
const LOADING =
  /\b(?:loading|lädt|(?:wird|werden) geladen|chargement|cargando|caricamento)\b.*(?:…|\.{3})|加载中|正在加载|载入中/i;
const LONGEST_HINT = 100;

/** Makes text of whatever a page shows, and its addresses absolute: they are opened from a note, not from their site. */
export function parsePage(html: string, url: string): Page {
  // The file of a filing begins with its type and name, before the page itself.
  const document = buildPage(html.replace(/^\s*<DOCUMENT>[^]*?<TEXT>/, ''));
  const { body } = document;
  document.title = words(document.querySelector('title:not(svg *)')?.textContent ?? '');
  for (const script of body.querySelectorAll('script')) document.head.append(script); // may name the author
  insertLateParts(document);
  removeHiddenParts(document);
  showPictures(body);
  for (const box of body.querySelectorAll('li input[type=checkbox]:is([checked], [disabled])')) {
    box.replaceWith(box.hasAttribute('checked') ? '[x] ' : '[ ] '); // a thing to do
  }
  for (const part of document.querySelectorAll(SILENT)) part.remove();
  for (const part of body.querySelectorAll('[aria-hidden=true]')) {
    const twin = part.previousElementSibling; // e.g. a price that stands there once more to be read aloud
    const isCopy = twin && withoutSpaces(twin.textContent) === withoutSpaces(part.textContent);
    if (isCopy && !twin.matches('[aria-hidden=true]')) part.remove();
  }
  for (const part of body.querySelectorAll(STRUCK)) {
    const struck = document.createElement('s');
    struck.append(...part.childNodes);
    part.append(struck);
  }
  for (const question of body.querySelectorAll('summary')) rename(question, 'div');
  for (const field of body.querySelectorAll('select')) {
    const choices = field.querySelectorAll('option');
    for (const choice of choices) rename(choice, 'li');
    if (choices.length > 1 && choices.length <= MOST_CHOICES) rename(field, 'ul');
    else field.remove();
  }
  body.querySelectorAll('table').forEach(simplifyTable);
  const base = absolute(document.querySelector('base[href]')?.getAttribute('href') ?? '', url);
  for (const part of body.querySelectorAll('a[href], img[src]')) {
    const name = part.matches('a') ? 'href' : 'src';
    const address = part.getAttribute(name) ?? '';
    if (!address.startsWith('#')) part.setAttribute(name, absolute(address, base));
    // A link that says nothing is the mark beside a heading, or an icon.
    if (part.matches('a') && !/[\p{L}\p{N}]/u.test(part.textContent) && !part.querySelector('img'))
      part.remove();
  }
  // Without white space between them, the text content would glue the words of neighbouring blocks together.
  for (const block of body.querySelectorAll(BLOCKS)) {
    if (!block.nextSibling?.textContent?.startsWith('\n')) block.after('\n'); // in code a second one would show
  }
  for (const line of body.querySelectorAll('pre div')) {
    if (/[^\n]$/.test(line.previousSibling?.textContent ?? '')) line.before('\n');
  }
  keepHeights(body);
  separateWords(body);
  return document;
}

/**
 * Some servers send the slow parts of a page last, and hidden. A script puts "S:1" in the place of "B:1" and of what stands
 * there until then.
 */
function insertLateParts(page: Page): void {
  for (const part of page.querySelectorAll('[hidden][id^="S:"]')) {
    const place = page.getElementById(part.id.replace('S', 'B'));
    if (!place) continue;
    while (place.nextSibling && place.nextSibling.textContent !== LATE_PART_END) place.nextSibling.remove();
    place.replaceWith(part);
    part.removeAttribute('hidden');
  }
}

/** Whether scripts have yet to fill the page: it says so, or the box for its content is empty. */
export function awaitsScripts(page: Page): boolean {
  const { body } = page;
  if (!page.querySelector('script')) return false;
  const isEmpty = (box: PageElement) =>
    !words(box.textContent) && !box.querySelector('img, video, canvas, iframe');
  return (
    [...body.querySelectorAll(CONTENT_BOXES)].some(isEmpty) ||
    body.textContent.split('\n').some((line: string) => line.length < LONGEST_HINT && LOADING.test(line))
  );
}

/** Images that load later, formulas and icons, e.g. the tick in a table of prices. */
function showPictures(body: PageElement): void {
  for (const image of body.querySelectorAll('img')) {
    const [first = ''] = (image.getAttribute('srcset') ?? '').trim().split(/\s/);
    const source = LAZY_SOURCES.map((name) => image.getAttribute(name)).find((value) =>
      /[./]/.test(value ?? ''),
    );
    if (source || (first && !image.getAttribute('src'))) image.setAttribute('src', source ?? first);
  }
  for (const formula of body.querySelectorAll('annotation[encoding="application/x-tex"]')) {
    const code = body.ownerDocument.createElement('code');
    code.textContent = words(formula.textContent);
    (formula.closest('.katex, mjx-container') ?? formula.closest('math'))?.replaceWith(code);
  }
  for (const icon of body.querySelectorAll('svg, i:empty, [role=img]:not(img)')) {
    const label = icon.getAttribute('aria-label') ?? icon.querySelector('title')?.textContent ?? '';
    const box = boxAround(icon);
    const isAlone = box !== icon && words(box.textContent) === words(icon.textContent);
    // An icon that fills a cell means yes or no. One that fills a link or a button is a logo or the like.
    if (isAlone && box.matches('td'))
      icon.replaceWith(label || (icon.getAttribute('class') ?? '').split(' ').at(-1));
    else icon.replaceWith(isAlone && box.matches('a, button') ? '' : ` ${words(label)} `);
  }
}

/** Raises the digits of cents, minutes, powers and footnotes, and lowers those that would join a number: "2⁴⁹ €", not "249 €". */
function keepHeights(body: PageElement): void {
  for (const part of body.querySelectorAll('sup, sub')) {
    const isRaised = part.matches('sup');
    const isJoined =
      /[\d/⁄]$/.test(part.previousSibling?.textContent) || /^\d/.test(part.nextSibling?.textContent);
    if (!RAISED.test(part.textContent) || !(isRaised || isJoined)) continue; // "[1]" or "H2O"
    for (const { childNodes } of [part, ...part.querySelectorAll('*')]) {
      for (const node of childNodes) {
        if (node.nodeType === TEXT_NODE)
          node.textContent = node.textContent.replace(/[\d+−knx-]/g, (sign: string) =>
            (isRaised ? '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻ᵏⁿˣ' : '₀₁₂₃₄₅₆₇₈₉₊₋₋ₖₙₓ').charAt('0123456789+-−knx'.indexOf(sign)),
          );
      }
    }
  }
}

/** Puts a blank between parts that only the styles of the page keep apart: "Room 12" and "140.00", or sizes to choose from. */
function separateWords(body: PageElement): void {
  for (const part of body.querySelectorAll('*')) {
    const before = part.previousSibling;
    if (!before || part.matches('sub')) continue;
    const edge = `${before.textContent.slice(-2)}|${part.textContent.slice(0, 2)}`;
    const isInText = before.nodeType === TEXT_NODE || part.matches('sup'); // "2" and a small "49"
    const isNew = (isInText ? /[\p{Ll}\d]\|\d/u : NEW_WORD).test(edge);
    if ((part.matches('label, button') || isNew) && !part.closest('pre, code')) part.before(' ');
  }
}

const absolute = (address: string, base: string): string =>
  URL.canParse(address, base) ? new URL(address, base).href : address;
