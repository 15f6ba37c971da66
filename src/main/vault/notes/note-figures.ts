import type { Stats } from 'node:fs';

import { CODE } from '../../../shared/code-in-text';
import { dayOf } from '../../local-day';
import type { Frontmatter } from './frontmatter';
import { tagsOf } from './note-tags';

/**
 * Metadata that the note index computes from the text of a note. Whoever counts a figure differently has to raise `RULES`
 * in `note-index/database.ts`: the notes that are in the index already would keep their old figures.
 */

export const normalizeRelativePath = (path: string): string => path.replaceAll('\\', '/').replace(/^\/+/, '');

/** Tags for the index, without duplicates. A plain text is a single tag, even with commas, but "#a #b" are two. */
export function extractTags({ tags = '' }: Frontmatter): string[] {
  const found = typeof tags === 'string' && !tags.startsWith('#') ? [tags] : tagsOf(tags);
  return [...new Set(found.map((tag) => tag.trim()).filter((tag) => tag !== ''))];
}

/** Splits a wiki link at its alias. In a table the stroke is written as "\|". */
export const withoutAlias = (link: string): string => (link.split(/\\?\|/, 1)[0] ?? '').trim();

const ALL_CODE = new RegExp(CODE, 'g');

/** Targets of the wiki links in a text, as written there, including images. In code, "[[ -f x ]]" is no link. */
export function extractWikiTargets(body: string): string[] {
  const targets = new Set<string>();
  // The second alternative skips an unclosed "[[" in one step, to avoid quadratic time.
  for (const [, inner] of body.replace(ALL_CODE, '').matchAll(/\[\[([^\]]+)\]\]|\[\[[^\]]*/g)) {
    const name = inner && withoutAlias(inner).split('#', 1)[0]?.trim();
    if (!name) continue;
    const path = normalizeRelativePath(name);
    targets.add(path.endsWith('.md') ? path : `${path}.md`);
  }
  return [...targets];
}

export const countExternalLinks = (body: string): number => body.match(/https?:\/\/[^\s)\]]+/g)?.length ?? 0;

export function countTasks(body: string): { total: number; done: number } {
  const boxes = body.match(/^[^\S\r\n]*-\s\[[ xX]\]\s/gm) ?? [];
  return { total: boxes.length, done: boxes.filter((box) => /x\]/i.test(box)).length };
}

/** When a note was written: a copied file is created today, but keeps the time of its last change. */
export const creationTimeOf = ({ birthtimeMs, mtimeMs }: Pick<Stats, 'birthtimeMs' | 'mtimeMs'>): number =>
  Math.min(birthtimeMs || mtimeMs, mtimeMs); // some file systems have no creation time

/** The day by the person's clock, not in UTC: what somebody in New York writes in the evening belongs to that day. */
export const toDateString = (instant: Date | number): string => dayOf(new Date(instant));
