import { readEntry, splitEntries, splitNote } from '../../shared/frontmatter';

/** The properties of a SKILL.md as texts. The keys inside a key are none: the name of an author is not that of the skill. */
export function readSkillProperties(text: string): Map<string, string> {
  const own = splitEntries(splitNote(text).properties).flatMap((entry) =>
    readEntry(entry, (value) => value).slice(0, 1),
  );
  return new Map(own.map(([key, value]) => [key, [value].flat().join(', ').trim()]));
}
