import { defaultUrlTransform } from 'react-markdown';

import { isEmbedAddress } from '../obsidian-embed';

/** Lets through what the parser takes for safe, files by their drive letter, and pictures that a note embeds. */
export const filterAddress = (address: string): string =>
  /^[a-z]:/i.test(address) || isEmbedAddress(address) ? address : defaultUrlTransform(address);
