import type { Frontmatter } from './frontmatter';

/** What the note index stores about a note, worked out from its text. */

export const normalizeRelativePath = (path: string): string => path.replaceAll('\\', '/').replace(/^\/+/, '');

/** Tags as they are counted: a plain text is one tag, commas and all, and no tag counts twice. */
export function extractTags(frontmatter: Frontmatter): string[] {
  const tags = [frontmatter.tags ?? []].flat().map((tag) => tag.trim());
  return [...new Set(tags.filter((tag) => tag !== ''))];
}

/** The notes that a text links to, as they are written there; pictures are among them. */
export function extractWikiTargets(body: string): string[] {
  const targets = new Set<string>();
  // The second choice skips what no "]]" closes, instead of trying it again from every "[[" inside.
  for (const [, inner] of body.matchAll(/\[\[([^\]]+)\]\]|\[\[[^\]]*/g)) {
    const name = inner?.split('|', 1)[0]?.trim().split('#', 1)[0]?.trim();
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

/** The date in UTC, so that an index reads the same wherever the vault is opened. */
export const toDateString = (instant: Date | number): string => new Date(instant).toISOString().slice(0, 10);
