import { findHiddenByStyles, DISPLAYED, INVISIBLE, NOT_DISPLAYED, SHOWING } from './hidden-by-styles';
import { findOpenedParts } from './opened-parts';
import { type Page, type PageElement, textLength } from './page-element';

/** Also what stands far outside the page. In a style sheet that says little: another rule brings the current slide back. */
const UNSEEN = new RegExp(`${INVISIBLE.source}|(?:^|;)\\s*(?:left|right|top)\\s*:\\s*-(?:999|\\d{5})`, 'i');

/** What appears when somebody scrolls to it, or on a wide screen. */
const APPEARING =
  /\b(?:wow|aos|reveal|anim\w*|elementor-invisible|translate|transform|(?:sm|md|lg|xl):(?:block|flex|grid|inline|table))\b/i;

/**
 * Removes what nobody sees, as it may be written for models alone. Only what a click shows stays, e.g. the answers of a FAQ.
 */
export function removeHiddenParts(page: Page): void {
  const { body } = page;
  body.removeAttribute('style'); // scripts show the page
  const hidden = findHidden(page);
  const opened = findOpenedParts(body, new Set(hidden));
  const mayBeArticle = (part: PageElement) =>
    UNSEEN.test(part.getAttribute('style') ?? '') || part.querySelector('h1, main, article') !== null;
  const articles = new Set(hidden.filter((part) => !opened.has(part) && mayBeArticle(part)));
  for (const part of hidden) if (!opened.has(part) && !articles.has(part)) part.remove();
  // Some sites hide the whole article until it is laid out.
  const pageLength = textLength(body);
  for (const part of articles) if (textLength(part) <= pageLength / 2) part.remove();
  for (const part of hidden) part.removeAttribute('style'); // the extraction would leave it out
  for (const part of body.querySelectorAll('[hidden]')) part.removeAttribute('hidden');
}

function findHidden(page: Page): PageElement[] {
  const byStyles = findHiddenByStyles(page);
  return Array.from<PageElement>(page.body.querySelectorAll('*')).filter((part) => {
    const style = part.getAttribute('style') ?? '';
    if (NOT_DISPLAYED.test(style)) return true;
    // What a script has shown is seen, whatever the rules of the page say.
    if (part.hasAttribute('hidden')) return !DISPLAYED.test(style);
    const isHidden = UNSEEN.test(style) || (byStyles.has(part) && !SHOWING.test(style));
    return isHidden && !APPEARING.test(`${part.className} ${style}`);
  });
}
