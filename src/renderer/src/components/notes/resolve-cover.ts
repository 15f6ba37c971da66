import { type CoverTarget, resolveUrlOrPath } from '../../lib/note-covers';

const NONE: CoverTarget = { kind: 'none', target: '' };

/** Finds the image that a cover property names: as a wiki link, as a Markdown image, as an address or as a path. */
export function resolveCover(coverRef: string | undefined): CoverTarget {
  const text = coverRef?.trim() ?? '';
  const [, link] = /^!?\[\[([\s\S]*)\]\]$/.exec(text) ?? [];
  if (link !== undefined) {
    const target = link.split('|', 1)[0]?.trim();
    return target ? { kind: 'local', target } : NONE;
  }
  const [, address] = /^!\[[^\]]*\]\(([^\s)]+)(?:\s+"[^"]*")?\)$/.exec(text) ?? [];
  return text ? resolveUrlOrPath(address ?? text) : NONE;
}
