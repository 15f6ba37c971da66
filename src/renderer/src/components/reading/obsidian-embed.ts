import { CODE } from '../../../../shared/code-in-text';
import { decodeAddress } from '../../lib/decode-address';
import { isPictureFile } from '../../lib/picture-files';

/** URL prefix of a file that a note embeds by its name in the vault. */
const EMBED_ADDRESS = 'obsidian-local-image:';
const EMBED_OR_CODE = new RegExp(String.raw`!\[\[(?<link>(?:[^[\]]|\[(?!\[)){1,9999})\]\]|${CODE}`, 'g');

/** Parses "folder/picture.png#part|300x200"; in tables the line before the size is escaped. */
export function parseObsidianEmbedTarget(raw: string): { target: string; options: string } {
  const [link = '', ...options] = raw.split(/\\?\|/);
  return { target: link.split('#', 1)[0]!.trim(), options: options.join('|').trim() };
}

/**
 * Converts embedded files to Markdown images, whose URL prefix says that they have to be searched in the vault. Notes
 * and other files keep the heading or page of their link.
 */
export const preprocessObsidianImageEmbeds = (markdown: string): string =>
  markdown.replace(EMBED_OR_CODE, (written, raw?: string) => {
    const { target, options } = parseObsidianEmbedTarget(raw ?? '');
    if (!raw || !target) return written;
    const link = isPictureFile(target) ? target : raw.split(/\\?\|/, 1)[0]!.trim();
    return `![${options}](${toEmbedAddress(link)})`;
  });

export const toEmbedAddress = (link: string): string => `${EMBED_ADDRESS}${encodeURIComponent(link)}`;

export const isEmbedAddress = (address: string): boolean => address.startsWith(EMBED_ADDRESS);

/** The link as it is written in the note. */
export const readEmbedAddress = (address: string): string =>
  decodeAddress(address.slice(EMBED_ADDRESS.length));
