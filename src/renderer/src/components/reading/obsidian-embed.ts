import { decodeAddress } from '../../lib/decode-address';

/** Begins the address of a picture that a note embeds by its name in the vault. */
const EMBED_ADDRESS = 'obsidian-local-image:';
const EMBED = /!\[\[([^\]]{1,9999})\]\]/g;

/** Reads "folder/picture.png#part|300x200". */
export function parseObsidianEmbedTarget(raw: string): { target: string; options: string } {
  const [link = '', ...options] = raw.split('|');
  return { target: link.split('#', 1)[0]!.trim(), options: options.join('|').trim() };
}

/** Turns embedded pictures into Markdown pictures, whose addresses say that they are to be found in the vault. */
export const preprocessObsidianImageEmbeds = (markdown: string): string =>
  markdown.replace(EMBED, (written, raw: string) => {
    const { target, options } = parseObsidianEmbedTarget(raw);
    return target ? `![${options}](${toEmbedAddress(target)})` : written;
  });

export const toEmbedAddress = (link: string): string => `${EMBED_ADDRESS}${encodeURIComponent(link)}`;

export const isEmbedAddress = (address: string): boolean => address.startsWith(EMBED_ADDRESS);

/** The link as the note has it. */
export const readEmbedAddress = (address: string): string =>
  decodeAddress(address.slice(EMBED_ADDRESS.length));
