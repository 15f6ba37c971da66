import { decodeAddress } from '../../../lib/decode-address';

const HEADINGS = 'h1, h2, h3, h4, h5, h6';
const BLOCKS = 'p, li, td, pre, blockquote';

/**
 * Scrolls to the heading that a link names: "Harvest", "2026#Harvest" for the one below another heading, "first-harvest"
 * as in web addresses, or "^id" for a paragraph with that mark at its end. Returns whether there is one.
 */
export function scrollToHeading(text: Element | null, link: string): boolean {
  const wanted = decodeAddress(link).split('#').filter(Boolean);
  const candidates = [...(text?.querySelectorAll(wanted.at(-1)?.startsWith('^') ? BLOCKS : HEADINGS) ?? [])];
  let at = -1;
  for (const name of wanted) {
    const next = candidates.findIndex((element, index) => index > at && isNamed(element, name));
    if (next >= 0) at = next;
    else if (name === wanted.at(-1)) return false;
  }
  candidates[at]?.scrollIntoView({ block: 'start' });
  return at >= 0;
}

function isNamed({ textContent }: Element, name: string): boolean {
  return name.startsWith('^')
    ? textContent.trimEnd().endsWith(` ${name}`)
    : plain(textContent) === plain(name);
}

/** Links leave out punctuation, or have hyphens in place of it. */
const plain = (text: string): string =>
  text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[\p{P}\p{Z}\s^|`]+/gu, '');
