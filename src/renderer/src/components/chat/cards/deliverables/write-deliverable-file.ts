import { startOf } from '../../../../../../shared/cut-text';
import { noteNameFor } from '../../../../../../shared/note-name';
import type { Deliverable } from '../../../../../../shared/types/deliverables';

/**
 * Maximum length of a file name without number and extension: some file systems limit names in bytes, not characters.
 */
const MAX_STEM_LENGTH = 70;
const MAX_NAMES = 1000;

/** Last written path and text by deliverable, to recognise our own files. */
const written = new Map<string, { path: string; text: string }>();

/**
 * Writes the deliverable's text to a file at the root of the vault and returns its path. The file is named after the
 * title. Never overwrites a file that somebody else wrote or has edited since: it takes the next free name instead.
 */
export async function writeDeliverableFile(deliverable: Deliverable, text: string): Promise<string> {
  const key = `${deliverable.source} ${deliverable.sourceRef ?? deliverable.id}`;
  const own = written.get(key);
  for (const path of [...(own ? [own.path] : []), ...namesFor(deliverable)]) {
    const { content, error } = await window.api.readFileContent(path);
    const isMissing = error?.includes('ENOENT') ?? false;
    const isOwn = !error && (content === text || (path === own?.path && content === own.text));
    if (!isMissing && !isOwn) continue;
    const moved = isMissing ? await window.internal.findMovedNote(path) : null;
    if (moved !== null && (path === own?.path || (await window.api.readFileContent(moved)).content === text))
      return moved;
    if (content !== text || isMissing) await window.api.writeFile(path, text);
    written.set(key, { path, text });
    return path;
  }
  throw new Error(`No free name for "${deliverable.title}"`);
}

/** "Plan.md", "Plan 2.md", "Plan 3.md" and so on. */
function* namesFor({ title }: Deliverable): Generator<string> {
  const name = noteNameFor(title.slice(title.search(/[^/\\]*$/)));
  const [, stem = name, ending = ''] = /^(.+?)(\.\w{1,10})?$/.exec(name) ?? [];
  const start = startOf(stem, MAX_STEM_LENGTH).trim();
  yield `${start}${ending}`;
  for (let number = 2; number <= MAX_NAMES; number++) yield `${start} ${number}${ending}`;
}
