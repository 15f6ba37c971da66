import { CODE } from '../../../../../shared/code-in-text';

const MARKS = '，。；：！？、（）《》「」【】“”‘’…—';
const BRACKETED = String.raw`<[^<>\n]*>|\[[^[\]\n]{0,999}\](?:\([^)\n]*\)|\[)|\[(?!\^)[^[\]\n]{1,999}\]:\s*\S+`;
const BARE = String.raw`(?<![\da-z])((?:https?:\/\/|www\.)[^\s<>|\x60${MARKS}]{1,2000})(?=[${MARKS}])`;
const ADDRESS = new RegExp(`${CODE}|${BRACKETED}|${BARE}`, 'gi');
const ANY_MARK = new RegExp(`[${MARKS}]`);
/** Signs at the end of an address that belong to the sentence. */
const LAST_SIGNS = /[?!.,:;*_~'"\]]+$/;

/**
 * Ends web addresses at Chinese punctuation, typographic quotes, dashes and ellipses. The Markdown parser ends them only
 * at a blank, which Chinese sentences do not have, and would take the rest of the sentence along.
 */
export function endBareAddresses(markdown: string): string {
  if (!/:\/\/|www\./i.test(markdown) || !ANY_MARK.test(markdown)) return markdown;
  return markdown.replace(ADDRESS, (found, _fence, _code, bare?: string) => {
    if (!bare) return found;
    let address = bare.replace(LAST_SIGNS, '');
    if (address.endsWith(')') && !address.includes('('))
      address = address.slice(0, -1).replace(LAST_SIGNS, '');
    const link = /^www/i.test(address)
      ? `[${address.replace(/[*_~]/g, '\\$&')}](http://${address})`
      : `<${address}>`;
    return link + bare.slice(address.length);
  });
}
