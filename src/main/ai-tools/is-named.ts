import { escapeForRegExp } from '../../shared/escape-for-reg-exp';

const ADDRESS = /^(?:https?:\/\/)?(?:www\.)?([^/?#]+\.[^/?#]+)(.*?)\/?$/is;

/**
 * Whether a text names this address as people write one: without "https://", with "www.", with a last slash, in capitals. All of it
 * has to stand there, so that it can lead to nobody else and carry nothing away.
 */
export function isNamed(address: string, text: string): boolean {
  const [, site, page = ''] = ADDRESS.exec(address) ?? [];
  if (!site) return false;
  const start = String.raw`(?:https?://|(?<![\wÀ-ɏ.@/-]))(?:www\.)?`;
  const end = String.raw`(?![-.:@%&=+~]*\w)`;
  const isThere = new RegExp(start + escapeForRegExp(site + page) + end, 'i').test(text);
  return isThere && [text, text.toLowerCase()].some((written) => written.includes(page)); // "/Soup" is another page than "/soup"
}
