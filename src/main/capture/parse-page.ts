import { parseHTML } from 'linkedom';

import { removeHiddenParts } from './hidden-parts';
import { markQuestions } from './opened-parts';
import { type Page, type PageElement, rename, words } from './page-element';
import { removeMenus } from './remove-menus';
import { showSigns } from './show-signs';
import { simplifyTable } from './simplify-table';

const BLOCKS = 'p, div, li, dt, dd, td, th, h1, h2, h3, h4, h5, h6, blockquote, figcaption, pre, section, br';
const IN_LINE = 'a, b, del, ins, label, s, small, span, strong, time';
/** What its own style strikes through. No mark can stand around cells and points of a list, only in them. */
const STRUCK =
  '[style*=line-through]:not(table, thead, tbody, tr, ul, ol), :is([style*=line-through], del, s, strike) :is(td, th, li)';
/** No word goes on like this, unlike "<b>H</b>ello". */
const NEW_WORD = /\p{N}[\p{L}\p{N}$€£¥]|[\p{L}€%]\d|\p{Ll}\p{Lu}/u;
/** "49 €" for cents, a power or a footnote, but neither "st" nor small print. */
const RAISED = /^(?:[^\p{L}[]|[knx])+$/u;
const TEXT_NODE = 3;

/** They name the texts below them, and are no menu. */
const TABS = 'a:is([role=tab], [data-toggle=tab], [data-bs-toggle=tab])';

/** Where pages keep the address of an image that a script shows when somebody scrolls to it. */
const LAZY_SOURCES = ['data-src', 'data-original', 'data-actualsrc', 'data-lazy-src'];

/** Some shops name a price only in the button or the list that orders something. */
const AMOUNT = /\d[.,]\d\d(?!\d)|(?:[$€£¥₹]|CHF|EUR|USD|GBP) ?\d|\d ?(?:[€元]|CHF|EUR|USD|GBP)/;

/** The extraction takes eight times as long for twice the depth. Hardly any page has more than 50 levels. */
const MAX_DEPTH = 200;

/** The first tag of a page, or a comment: some hold other such tags for old browsers. */
const HTML_START = /<!--(?:-?>|[^]*?(?:--!?>|$))|<html[\s>]/gi;

/** A page without that tag may have it in a script. */
const CONTENT = /<(?:head|title|meta|script|body|div|p)[\s>]/i;

/** A second alphabet that models read and no screen shows. Some flags end with its letters. */
const UNSEEN_LETTERS =
  /(\u{1F3F4}[\u{E0000}-\u{E007F}]+)|[\u{E0000}-\u{E007F}]+|&#(?:x0*e00[0-7][\da-f]|0*917(?:5\d\d|6[0-3]\d));?/giu;

const CONTENT_BOXES = 'main, app-root, div:is([role=main], #app, #root, #__next, #__nuxt, #main, #content)';
const LOADING =
  /\b(?:loading|lädt|(?:wird|werden) geladen|chargement|cargando|caricamento)\b.*(?:…|\.{3})|加载中|正在加载|载入中/i;
const LONGEST_HINT = 100;

/** Makes the URLs of links and images absolute, because they are opened from a note, not from their site. */
export function parsePage(source: string, url: string): Page {
  const html = source.replace(UNSEEN_LETTERS, '$1');
  // The parser takes whatever tag comes first for the page, e.g. that of a filing which holds it.
  const start = [...html.matchAll(HTML_START)].find(([tag]) => !tag.startsWith('<!'))?.index ?? 0;
  const text = CONTENT.test(html.slice(0, start)) ? html : html.slice(start);
  // It adds no missing <html>, <head> and <body>, which HTML leaves to the browser.
  const isWhole = ['html', 'head', 'body'].every((tag) => new RegExp(`<${tag}[\\s>]`, 'i').test(text));
  const content = isWhole ? '' : text.replace(/<\/?(?:html|head|body)(?:\s[^<>]*)?>/gi, '');
  const { document } = parseHTML(isWhole ? text : `<html><body>${content}</body></html>`);
  document.title ||= document.querySelector('title:not(svg *)')?.textContent ?? ''; // the page may have no <head>
  for (const script of document.querySelectorAll('body script')) document.head.append(script); // may name the author
  insertLateParts(document);
  removeHiddenParts(document);
  for (const part of document.querySelectorAll(STRUCK)) {
    const struck = document.createElement('s');
    struck.append(...part.childNodes);
    part.append(struck);
  }
  for (const tab of document.querySelectorAll(TABS)) rename(tab, 'span');
  for (const style of document.querySelectorAll('style')) style.remove();
  showSigns(document.body);
  for (const title of document.querySelectorAll('body title')) title.remove(); // no visible text
  showWhatScriptsWouldShow(document);
  markQuestions(document.body);
  for (const button of document.querySelectorAll('pre button')) button.remove(); // it copies the code
  document.querySelectorAll('table').forEach(simplifyTable);
  const base = absolute(document.querySelector('base[href]')?.getAttribute('href') ?? '', url);
  for (const [selector, attribute] of [
    ['a[href]', 'href'],
    ['img[src]', 'src'],
  ] as const) {
    for (const element of document.querySelectorAll(selector)) {
      const address = element.getAttribute(attribute) ?? '';
      if (!address.startsWith('#')) element.setAttribute(attribute, absolute(address, base));
    }
  }
  removeMenus(document.body, absolute('/', base));
  // Without white space between them, the text content would glue the words of neighbouring blocks together.
  for (const block of document.querySelectorAll(BLOCKS)) {
    if (!block.nextSibling?.textContent?.startsWith('\n')) block.after('\n'); // in code a second one would show
  }
  for (const line of document.querySelectorAll('pre div')) {
    if (/[^\n]$/.test(line.previousSibling?.textContent ?? '')) line.before('\n');
  }
  keepHeights(document.body);
  separateWords(document.body);
  limitDepth(document.body);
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
    while (place.nextSibling && place.nextSibling.textContent !== '/$') place.nextSibling.remove();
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
  for (const part of body.querySelectorAll(`${IN_LINE}, sup`)) {
    const before = part.previousSibling;
    const isText = before?.nodeType === TEXT_NODE;
    const edge =
      isText || before?.matches?.(IN_LINE) ? before.textContent.slice(-1) + part.textContent.slice(0, 1) : '';
    const isNew = (isText || part.matches('sup') ? /\d\d/ : NEW_WORD).test(edge); // "2" and a small "49"
    if ((part.matches('label') || isNew) && !part.closest('pre, code')) part.before(' ');
  }
}

/** Keeps the content of boxes that are nested too deeply, but not the boxes. */
function limitDepth(body: PageElement): void {
  const depths = new Map([[body, 0]]);
  for (const element of body.querySelectorAll('*')) {
    const depth = (depths.get(element.parentElement) ?? 0) + 1;
    if (depth > MAX_DEPTH && element.matches('div, span')) element.replaceWith(...element.childNodes);
    else depths.set(element, depth);
  }
}

function showWhatScriptsWouldShow(document: Page): void {
  for (const image of document.querySelectorAll('img')) {
    const [first = ''] = (image.getAttribute('srcset') ?? '').trim().split(/\s/);
    const source = LAZY_SOURCES.map((name) => image.getAttribute(name)).find((value) =>
      /[./]/.test(value ?? ''),
    );
    if (source || (first && !image.getAttribute('src'))) image.setAttribute('src', source ?? first);
    for (const name of LAZY_SOURCES) image.removeAttribute(name); // the extraction would copy them once more, as they are
  }
  for (const field of document.querySelectorAll('button, select')) {
    if (!AMOUNT.test(field.textContent)) continue;
    for (const option of field.querySelectorAll('option')) rename(option, 'li');
    rename(field, field.matches('select') ? 'ul' : 'span');
  }
}

const absolute = (address: string, base: string): string =>
  URL.canParse(address, base) ? new URL(address, base).href : address;
