/*
 * Merges new property values into the frontmatter of a note and writes the file only if its text
 * changes by that.
 */
import { readUtf8, writeFileAtomic } from '../../platform/files';
import { changeFile } from './change-file';
import { resolve } from './file-service';
import { editFrontmatter, type FrontmatterValues, readTags } from './frontmatter';

/** Sets properties of a note. Tags are added to those it has; null removes a property; undefined changes nothing. */
export async function updateFrontmatter(path: string, values: FrontmatterValues): Promise<void> {
  const file = resolve(path);
  await changeFile(file, async () => {
    const raw = await readUtf8(file);
    const edited = editFrontmatter(raw, changesFor(raw, values));
    if (edited !== raw) await writeFileAtomic(file, edited);
  });
}

function changesFor(raw: string, values: FrontmatterValues): FrontmatterValues {
  const { tags, ...others } = values;
  // Drops undefined but keeps null, which must get through to remove a property.
  const changes = Object.fromEntries(Object.entries(others).filter(([, value]) => value !== undefined));
  if (tags === null) return { ...changes, tags };

  const existing = readTags(raw);
  const added = new Set(
    [tags ?? []]
      .flat()
      .map(String)
      .filter((tag) => tag !== '' && !existing.includes(tag)),
  );
  // With a and b in the note, the tags b, c and c give a, b, c. When nothing is new, tags are left
  // out of the changes and stay as they are written.
  return added.size === 0 ? changes : { ...changes, tags: [...existing, ...added] };
}
