import { defaultUrlTransform } from 'react-markdown';

import { isEmbedAddress } from '../obsidian-embed';

/**
 * URL filter against unsafe schemes (XSS). Also allows file paths with a drive letter and images that a note embeds.
 */
export const filterAddress = (address: string): string =>
  /^[a-z]:/i.test(address) || isEmbedAddress(address) ? address : defaultUrlTransform(address);
