import { bareTag } from '../../../shared/tags';
import { resolve } from '../current-vault';
import { changeText } from '../files/change-text';
import { editFrontmatter, type FrontmatterValues, readTags } from './frontmatter';
import { quoteForYaml } from './yaml-text';

/** Sets properties of a note. Tags are added to those it has; null removes a property; undefined changes nothing. */
export async function updateFrontmatter(path: string, values: FrontmatterValues): Promise<void> {
  await changeText(resolve(path), (raw) => editFrontmatter(raw, changesFor(raw, values)));
}

function changesFor(raw: string, values: FrontmatterValues): FrontmatterValues {
  const { tags, ...others } = values;
  const changes = Object.fromEntries(
    Object.entries(others).flatMap(([key, value]) =>
      value === undefined ? [] : [[key, quoteForYaml(value)]],
    ),
  );
  if (tags === null) return { ...changes, tags };

  const existing = readTags(raw);
  const known = new Set(['', ...existing.map(bareTag)]);
  const added: string[] = [];
  for (const tag of [tags ?? []].flat().map(String)) {
    if (known.has(bareTag(tag))) continue;
    known.add(bareTag(tag));
    added.push(tag);
  }
  return added.length === 0 ? changes : { ...changes, tags: quoteForYaml([...existing, ...added]) };
}
