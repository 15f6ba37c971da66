import { FAILURES, errorOf } from '../../../shared/failures';
import { type Entry, readEntry, splitComments } from '../../../shared/frontmatter';
import { bareTag } from '../../../shared/tags';
import { resolve } from '../current-vault';
import { changeText } from '../files/change-text';
import { editFrontmatter, findProperty, formatList, type FrontmatterValues } from './frontmatter';
import { tagsOf } from './note-tags';
import { quoteForYaml, toListItem } from './yaml-text';

/** Sets properties of a note. Tags are added to those it has; null removes a property; undefined changes nothing. */
export async function updateFrontmatter(path: string, values: FrontmatterValues): Promise<void> {
  const file = resolve(path);
  const isEmpty = Object.values(values).every((value) => [value].flat().every((item) => item === undefined));
  if (isEmpty) return; // not even read: it may be no text that could be written back
  await changeText(file, (raw) => editFrontmatter(raw, changesFor(raw, values)));
}

function changesFor(raw: string, { tags, ...others }: FrontmatterValues): FrontmatterValues {
  const changes = Object.fromEntries(
    Object.entries(others).flatMap(([key, value]) =>
      value === undefined ? [] : [[key, quoteForYaml(value)]],
    ),
  );
  if (tags === null) return { ...changes, tags };
  const merged = addTags(findProperty(raw, 'tags'), [tags ?? []].flat().map(String));
  return merged === undefined ? changes : { ...changes, tags: merged };
}

/** The new value of the property, or undefined when the note has all of these tags. */
function addTags(property: Entry = { key: 'tags', text: 'tags:' }, tags: string[]): unknown {
  const [own, ...inner] = readEntry(property, (text) => text);
  const existing = tagsOf(own?.[1]);
  const known = new Set(['', ...existing.map(nameOf)]);
  const added: string[] = [];
  for (const tag of tags) {
    if (known.has(nameOf(tag))) continue;
    known.add(nameOf(tag));
    added.push(tag);
  }
  if (added.length === 0) return undefined;
  // Other properties may refer to an anchor ("&name"), and a list in one line holds no quotes and no keys.
  const isPlain = !/[\s,[:]&\S/.test(property.text) && !existing.some((tag) => /["\\]|^[*{[]|:\s/.test(tag));
  if (inner.length > 0 || !isPlain) throw errorOf(FAILURES.foreignProperties);
  const all = quoteForYaml([...existing, ...added]);
  const comments = splitComments(property.text).comments.join(' ');
  return comments && Array.isArray(all) ? `${formatList(all)}  ${comments}` : all;
}

/** A tag as it is written into a list. A quote of it is changed there, and the tag would be added again each time. */
const nameOf = (tag: string): string => bareTag(toListItem(tag));
