import { beginWords, queryWords, spellingsOf, withoutAccents } from '../../../../../../shared/match-words';
import type { ToolCatalogEntry } from '../../../../../../shared/types/chat';
import type { SkillListItem } from '../../../../../../shared/types/skills';

/** Available tools whose name, label or description contains the query, case-insensitive. */
export const filterTools = (
  catalog: ToolCatalogEntry[],
  query: string,
  byNameOnly = false,
): ToolCatalogEntry[] =>
  catalog.filter(
    ({ isAvailable, name, label, description }) =>
      isAvailable && matchesQuery(byNameOnly ? [name, label] : [name, label, description], query),
  );

/** Skills whose name or description contains the query. The best match of the name comes first, because Enter chooses it. */
export const filterSkills = (skills: SkillListItem[], query: string, byNameOnly = false): SkillListItem[] =>
  skills
    .filter(({ name, description }) => matchesQuery(byNameOnly ? [name] : [name, description], query))
    .toSorted((a, b) => distanceOf(a.name, query) - distanceOf(b.name, query));

/** 0 for the whole name, then for its beginning, that of a word in it, any part of it, and 4 for a name without the query. */
function distanceOf(name: string, query: string): number {
  const [text, wanted] = [name.toLowerCase(), query.trim().toLowerCase()];
  const isMatch = [
    text === wanted,
    text.startsWith(wanted),
    wordsOf(text).some((word) => word.startsWith(wanted)),
    text.includes(wanted),
    true,
  ];
  return isMatch.indexOf(true);
}

const wordsOf = (text: string): string[] => text.toLowerCase().split(/[\s\p{P}]+/u);

/** Case-insensitive search. A blank query matches everything; any other one is not trimmed. */
export const matchesQuery = (texts: (string | undefined)[], query: string): boolean =>
  !query.trim() || texts.some((text) => text?.toLowerCase().includes(query.toLowerCase()));

/** Fuzzy match, as in the note search: the query's characters occur in this order, case-insensitive. */
export function matchesFuzzily(text: string, query: string): boolean {
  const letters = plain(query).split('');
  return spelledOut(text).some((spelling) => {
    let at = -1;
    return letters.every((letter) => {
      at = spelling.indexOf(letter, at + 1);
      return at >= 0;
    });
  });
}

/** Whether somebody may be typing this name: it contains the query, or has words that begin like those of the query. */
export function matchesName(name: string, query: string): boolean {
  const hasWords = (spelling: string): boolean => {
    const words = wordsOf(spelling);
    let at = 0;
    return plain(query)
      .split(' ')
      .every((typed) => {
        at = 1 + words.findIndex((word, index) => index >= at && word.startsWith(typed));
        return at > 0;
      });
  };
  return matchesQuery([name], query) || spelledOut(name).some(hasWords);
}

/** Whether each word of the query begins a word in the folder or the name, in any order. */
export function matchesPath(path: string, query: string): boolean {
  const text = path.replace(/\.md$/, '');
  const words = queryWords(query);
  // A blank at the end says that a further word follows, unless the name is complete: then the text goes on.
  const isComplete =
    /\s$/.test(query) && words.length >= wordsOf(text.slice(text.lastIndexOf('/') + 1)).length;
  const fits = (spelling: string) => beginWords(words, spelling, spelling.toLowerCase(), 0, spelling.length);
  return !isComplete && spellingsOf(text).some(fits);
}

const plain = (text: string): string => withoutAccents(text).toLowerCase();

const spelledOut = (text: string): string[] => spellingsOf(text).map((spelling) => spelling.toLowerCase());

export const beginsName = (name: string, query: string): boolean =>
  spelledOut(name).some((spelling) => spelling.startsWith(plain(query)));

export const isWholeName = (name: string, query: string): boolean =>
  spelledOut(name).includes(plain(query.trim()));
