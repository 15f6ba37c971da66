import { type PageElement, rename, withoutSpaces, words } from './page-element';

/** Icons whose name is a word of their font, the mark beside a heading that links to it, and closed dialogs. */
const UNSEEN =
  '[class*=material-icons], [class*=material-symbols], a[href^="#"][aria-hidden=true], dialog:not([open]), [role=dialog][aria-hidden=true], .modal[aria-hidden=true]';

const SIGNS = ['td', 'th', 'li', 'dd']
  .flatMap((box) => ['svg', 'i', '[role=img]'].map((sign) => `${box} ${sign}`))
  .join();
/** The names that icons have for "yes" and "no". */
const YES = /(?:^|[\s#-])(?:check|checkmark|tick|ok)(?:$|[\s-])/i;
const NO = /(?:^|[\s#-])(?:x|xmark|times|cross|close|remove)(?:$|[\s-])/i;

/** Makes text of what is seen and yet no text, or hidden from screen readers, which the extraction would leave out. */
export function showSigns(body: PageElement): void {
  for (const part of body.querySelectorAll(UNSEEN)) part.remove();
  for (const formula of body.querySelectorAll('annotation[encoding="application/x-tex"]')) {
    const code = body.ownerDocument.createElement('code');
    code.textContent = words(formula.textContent);
    (formula.closest('.katex, mjx-container') ?? formula.closest('math'))?.replaceWith(code);
  }
  const unread = new Set<PageElement>(body.querySelectorAll('[aria-hidden=true]'));
  for (const part of unread) {
    const text = withoutSpaces(part.textContent);
    const others = [part.previousElementSibling, part.nextElementSibling]; // a price may stand there again to be read aloud
    if (
      text &&
      others.some((other) => other && !unread.has(other) && withoutSpaces(other.textContent) === text)
    )
      part.remove();
    else part.removeAttribute('aria-hidden');
  }
  for (const question of body.querySelectorAll('summary')) rename(question, 'div');
  for (const box of body.querySelectorAll('li input[type=checkbox]')) {
    if (box.hasAttribute('checked') || box.hasAttribute('disabled'))
      box.replaceWith(box.hasAttribute('checked') ? '[x] ' : '[ ] ');
  }
  for (const sign of body.querySelectorAll(SIGNS)) {
    const name = sign.closest('a, button') ? '' : nameOfSign(sign);
    if (name) sign.replaceWith(`${name} `);
  }
}

/** A tick in a table of prices is a picture or an icon. */
function nameOfSign(sign: PageElement): string {
  const title = sign.querySelector('title')?.textContent;
  if (words(sign.textContent) !== words(title ?? '')) return '';
  const name = words(sign.getAttribute('aria-label') ?? title ?? sign.getAttribute('title') ?? '');
  if (name) return name;
  const icon = `${sign.getAttribute('class')} ${sign.querySelector('use')?.getAttribute('href')}`;
  return YES.test(icon) ? '✓' : NO.test(icon) ? '✗' : '';
}
