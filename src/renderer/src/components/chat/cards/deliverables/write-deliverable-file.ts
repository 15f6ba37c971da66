import { startOf } from '../../../../../../shared/cut-text';
import { noteNameFor } from '../../../../../../shared/note-name';
import type { Deliverable } from '../../../../../../shared/types/deliverables';

/** Leaves room for a number and an ending, in systems that count bytes. */
const LONGEST_STEM = 70;
const MOST_NAMES = 1000;

/** What was written for each deliverable, to know its file again. */
const written = new Map<string, { path: string; text: string }>();

/**
 * Keeps a file of the deliverable's text at the root of the vault and answers its path. It is named after the title; a
 * file of that name that somebody else wrote or has changed since stays as it is, and the next free name is taken.
 */
export async function writeDeliverableFile(deliverable: Deliverable, text: string): Promise<string> {
  const key = `${deliverable.source} ${deliverable.sourceRef ?? deliverable.id}`;
  const own = written.get(key);
  for (const path of [...(own ? [own.path] : []), ...namesFor(deliverable.title)]) {
    const { content, error } = await window.api.readFileContent(path);
    const isMissing = error?.includes('ENOENT') ?? false;
    const isOwn = !error && (content === text || (path === own?.path && content === own.text));
    if (!isMissing && !isOwn) continue;
    if (content !== text || isMissing) await window.api.writeFile(path, text);
    written.set(key, { path, text });
    return path;
  }
  throw new Error(`No free name for "${deliverable.title}"`);
}

/** "Plan.md", "Plan 2.md", "Plan 3.md" and so on. */
function* namesFor(title: string): Generator<string> {
  const name = noteNameFor(title.slice(title.search(/[^/\\]*$/)));
  const [, stem = name, ending = ''] = /^(.+?)(\.\w{1,10})?$/.exec(name) ?? [];
  const start = startOf(stem, LONGEST_STEM).trim();
  yield `${start}${ending}`;
  for (let number = 2; number <= MOST_NAMES; number++) yield `${start} ${number}${ending}`;
}
