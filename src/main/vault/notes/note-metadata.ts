import { startOf } from '../../../shared/cut-text';
import type { NoteMetadata } from '../../../shared/types/notes';
import { withoutEmphasis } from '../../../shared/without-emphasis';
import { type Frontmatter, type ParsedFrontmatter, parseFrontmatter, removeCode } from './frontmatter';
import { withoutAlias } from './note-figures';
import { splitTags } from './note-tags';

/** Properties that may contain the cover image, in order of priority. */
export const COVER_PROPERTIES = ['thumbnail', 'cover', 'image', 'feature-image', 'feature', 'header-image'];

// The last alternative of each pattern consumes the text on which the others have failed. Without it, a page full of
// "[[[[" would cause catastrophic backtracking and block for minutes.
export const WIKI_IMAGE_RE = /!\[\[([^\]]+)\]\]|!\[\[[^\]]*/g;
export const MD_IMAGE_RE = /!\[[^\]]*\]\(([^\s)]+)(?:\s+"[^"]*")?\)|!\[[^\]]*(?:\]\([^\s)]*)?/g;
const MD_IMAGE = /!\[[^\]]*\]\([^)]*\)|(!\[[^\]]*(?:\]\([^)]*)?)/g;
const MD_LINK = /\[([^\]]*)\]\([^)]*\)|(\[[^\]]*(?:\]\([^)]*)?)/g;
const WIKI_LINK = /\[\[([^\]]+)\]\]|(\[\[[^\]]*)/g;
const HTML_TAG = /<[^>]+>|(<[^>]*)/g;
const LINE_START = /^(?:#{1,6}\s+)?(?:[^\S\r\n]*>\s?)?(?:[^\S\r\n]*[-*+]\s+)?/gm;

const IMAGE_FILE = /\.(?:png|jpe?g|gif|webp|svg|avif|bmp|heic|heif)$/i;
const PREVIEW_LENGTH = 110;

export const extractNoteMetadata = (raw: string): NoteMetadata => metadataOf(parseFrontmatter(raw));

export function metadataOf({ frontmatter, body }: ParsedFrontmatter): NoteMetadata {
  const title = nonBlank(frontmatter.title)?.replace(/\s+/g, ' ');
  const tags = extractTags(frontmatter.tags);
  const coverRef = extractCoverRef(frontmatter, body);
  const preview = extractPreview(body);
  return {
    ...(title && { title }),
    ...(tags.length > 0 && { tags }),
    ...(coverRef && { coverRef }),
    ...(preview && { preview }),
  };
}

/** Tags for display: split at commas in every form, with duplicates. The index has its own `extractTags`. */
export function extractTags(value: string | string[] | undefined): string[] {
  return [value ?? []].flat().flatMap(splitTags);
}

export function extractCoverRef(frontmatter: Frontmatter, body: string): string | undefined {
  for (const property of COVER_PROPERTIES) {
    const named = nonBlank(frontmatter[property]);
    if (named) return named;
  }
  const embed = firstGroup(body, WIKI_IMAGE_RE);
  return (embed === undefined ? firstGroup(body, MD_IMAGE_RE) : withoutAlias(embed)) || undefined;
}

/** Preview text: the beginning of a note as one line of plain text. */
function extractPreview(body: string): string | undefined {
  // Enough for most notes. Markup may lead beyond the beginning, and then all of the note is read.
  const beginning = body.slice(0, 4 * PREVIEW_LENGTH);
  const text = /[`<[]/.test(beginning) ? '' : toPlainLine(beginning);
  const line = text.length > PREVIEW_LENGTH ? text : toPlainLine(body);
  return line.length > PREVIEW_LENGTH ? `${startOf(line, PREVIEW_LENGTH)}…` : line || undefined;
}

const toPlainLine = (markdown: string): string =>
  withoutEmphasis(
    removeCode(markdown)
      .replace(MD_IMAGE, '$1')
      .replace(WIKI_IMAGE_RE, (embed, inner?: string) => {
        if (inner === undefined) return embed;
        return IMAGE_FILE.test(withoutAlias(inner)) ? '' : inner;
      })
      .replace(MD_LINK, '$1$2')
      .replace(LINE_START, '')
      .replace(WIKI_LINK, '$1$2')
      .replace(HTML_TAG, '$1'),
  )
    .replace(/\s+/g, ' ')
    .trim();

const nonBlank = (value: string | string[] | undefined): string | undefined =>
  typeof value === 'string' ? value.trim() || undefined : undefined;

function firstGroup(text: string, pattern: RegExp): string | undefined {
  for (const match of text.matchAll(pattern)) if (match[1] !== undefined) return match[1];
  return undefined;
}
