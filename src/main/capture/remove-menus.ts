import { isMostlyLinks } from './judge-links';
import type { PageElement } from './page-element';

/**
 * Removes the lists of links with one to the start page, or between such a link and the first heading. The extraction keeps
 * them on pages with little text.
 */
export function removeMenus(body: PageElement, startPage: string): void {
  const leadsHome = (link: PageElement) =>
    (link.getAttribute('href') ?? '').replace(/index\.\w+$/, '') === startPage;
  const parts = Array.from<PageElement>(body.querySelectorAll('h1, h2, h3, a[href], nav, ul, ol, p, div'));
  const start = parts.findIndex((part) => part.matches('a') && leadsHome(part));
  const end = parts.findIndex((part, index) => index > start && part.matches('h1, h2, h3'));
  for (const [index, part] of parts.entries()) {
    if (
      !part.matches('nav, ul, ol, p') &&
      !(part.matches('div') && !part.querySelector('div, p, ul, ol, table'))
    )
      continue;
    const links = Array.from<PageElement>(part.querySelectorAll('a[href]'));
    const isMenu =
      part.matches('nav') || links.some(leadsHome) || (start !== -1 && start < index && index < end);
    if (links.length < 3 || !isMenu || !isMostlyLinks(part, false) || part.closest('main, article')) continue;
    const linked = links.reduce((sum, link) => sum + countLetters(link), 0);
    if (countLetters(part) < linked * 1.2) part.remove();
  }
}

/** Menus have bars, dots and arrows between their links. */
const countLetters = ({ textContent }: PageElement): number =>
  textContent.replace(/[^\p{L}\p{N}]+/gu, '').length;
