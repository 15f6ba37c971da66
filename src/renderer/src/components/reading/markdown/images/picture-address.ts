import { CODE } from '../../../../../../shared/code-in-text';
import { decodeAddress } from '../../../../lib/decode-address';
import { isEmbedAddress, toEmbedAddress } from '../../obsidian-embed';
import { isLocalImage } from './use-image-data';

/**
 * Absolute path, "/…" or "C:…". Two slashes at the start are a network path (UNC): that computer would learn who is
 * reading.
 */
const ON_THIS_COMPUTER = /^(?:[a-z]:|[/\\](?![/\\]))/i;

/**
 * Resolves the address of an image in Markdown. Decodes the percent-encoding that the parser adds to file paths.
 * Relative paths are searched like embedded images: next to the note, then in the vault.
 */
export function readPictureAddress(written: string): string {
  if (!isLocalImage(written) || isEmbedAddress(written)) return written;
  const path = decodeAddress(written);
  return ON_THIS_COMPUTER.test(path) ? path : toEmbedAddress(path);
}

/** Regex source for an image whose path may contain pairs of parentheses, as "photo (1).png" does. */
const PICTURE = String.raw`(!\[[^\]\n]{0,999}\]\()((?:[^\n<>"()]|\([^\n()]*\)){1,999}\.(?:png|jpe?g|gif|webp|svg|bmp))\)`;
const CODE_OR_PICTURE = new RegExp(`${CODE}|${PICTURE}`, 'gi');

/** Wraps image paths with spaces in "<>", which Markdown requires; models and people who copy a path leave it out. */
export const bracketSpacedPictures = (markdown: string): string =>
  markdown.replace(CODE_OR_PICTURE, (found, _fence, _code, before?: string, path?: string) =>
    before && path?.includes(' ') ? `${before}<${path}>)` : found,
  );
