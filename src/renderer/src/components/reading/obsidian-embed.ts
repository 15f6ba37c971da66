import { decodeAddress } from '../../lib/decode-address';

/** URL prefix of an image that a note embeds by its name in the vault. */
const EMBED_ADDRESS = 'obsidian-local-image:';
const EMBED = /!\[\[([^\]]{1,9999})\]\]/g;

/** Parses "folder/picture.png#part|300x200". */
export function parseObsidianEmbedTarget(raw: string): { target: string; options: string } {
  const [link = '', ...options] = raw.split('|');
  return { target: link.split('#', 1)[0]!.trim(), options: options.join('|').trim() };
}

/** Converts embedded images to Markdown images, whose URL prefix says that they have to be searched in the vault. */
export const preprocessObsidianImageEmbeds = (markdown: string): string =>
  markdown.replace(EMBED, (written, raw: string) => {
    const { target, options } = parseObsidianEmbedTarget(raw);
    return target ? `![${options}](${toEmbedAddress(target)})` : written;
  });

export const toEmbedAddress = (link: string): string => `${EMBED_ADDRESS}${encodeURIComponent(link)}`;

export const isEmbedAddress = (address: string): boolean => address.startsWith(EMBED_ADDRESS);

/** The link as it is written in the note. */
export const readEmbedAddress = (address: string): string =>
  decodeAddress(address.slice(EMBED_ADDRESS.length));
