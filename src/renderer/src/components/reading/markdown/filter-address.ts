import { defaultUrlTransform } from 'react-markdown';

import { isEmbedAddress } from '../obsidian-embed';

/**
 * URL filter against unsafe schemes (XSS). Also allows file paths with a drive letter, images that a note embeds and,
 * as the source of an image only, images that are written out in the text (data URLs).
 */
export const filterAddress = (address: string, attribute?: string): string =>
  /^[a-z]:/i.test(address) ||
  isEmbedAddress(address) ||
  (attribute === 'src' && /^data:image\//i.test(address))
    ? address
    : defaultUrlTransform(address);
