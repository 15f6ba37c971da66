import { decodeAddress } from '../../../../lib/decode-address';
import { isEmbedAddress, toEmbedAddress } from '../../obsidian-embed';
import { CODE } from '../code-in-text';
import { isLocalImage } from './use-image-data';

/** "/…" or "C:…". What begins with two slashes is another computer, which would learn who is reading. */
const ON_THIS_COMPUTER = /^(?:[a-z]:|[/\\](?![/\\]))/i;

/**
 * Where the picture of a text lies. The parser has put percent signs into the paths of files, and those that are no
 * whole paths are looked for like embedded pictures: beside the note, then in the vault.
 */
export function readPictureAddress(written: string): string {
  if (!isLocalImage(written) || isEmbedAddress(written)) return written;
  const path = decodeAddress(written);
  return ON_THIS_COMPUTER.test(path) ? path : toEmbedAddress(path);
}

/** A picture by its path, which may hold pairs of brackets, as "photo (1).png" does. */
const PICTURE = String.raw`(!\[[^\]\n]{0,999}\]\()((?:[^\n<>"()]|\([^\n()]*\)){1,999}\.(?:png|jpe?g|gif|webp|svg|bmp))\)`;
const CODE_OR_PICTURE = new RegExp(`${CODE}|${PICTURE}`, 'gi');

/** Markdown wants "<>" around an address with spaces; models and people who copy a path leave them out. */
export const bracketSpacedPictures = (markdown: string): string =>
  markdown.replace(CODE_OR_PICTURE, (found, _fence, _code, before?: string, path?: string) =>
    before && path?.includes(' ') ? `${before}<${path}>)` : found,
  );
