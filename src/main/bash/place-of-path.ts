import { homedir } from 'node:os';
import { sep } from 'node:path';

/** A wildcard for what a variable or the alternatives in braces may be: unlike "*" it matches hidden names too. */
export const ANY = '\u0001';

/** "near" is a folder between the home folder and the data folder, "above" the home folder or one that holds it. */
export type Place = 'inside' | 'near' | 'above' | 'elsewhere';

/**
 * Where a path lies, seen from the data folder. It may hold wildcards, and its last name may be only the beginning of one.
 */
export function placeOf(path: string, data: string): Place {
  const names = data.split(sep).filter(Boolean);
  const patterns = path.split(sep, names.length + 1).filter(Boolean);
  const depthOfHome = homedir().split(sep).filter(Boolean).length;
  const isOnTheWay = patterns.every((pattern, index) => {
    const isBeginning = index === patterns.length - 1 && index >= depthOfHome;
    return matchesGlob(isBeginning ? `${pattern}*` : pattern, names[index] ?? '');
  });
  if (!isOnTheWay) return 'elsewhere';
  if (patterns.length >= names.length) return 'inside';
  return patterns.length > depthOfHome ? 'near' : 'above';
}

/** A glob for one name in a path. Takes linear time, unlike a regular expression with many wildcards. */
function matchesGlob(glob: string, name: string): boolean {
  if (/^[*?[]/.test(glob) && name.startsWith('.')) return false;
  const pattern = glob
    .replace(/\[[!^]?[^][^\]]*(\]|$)/g, '?')
    .replaceAll(ANY, '*')
    .toLowerCase();
  const wanted = name.toLowerCase();
  let [at, star, retryAt] = [0, -1, 0];
  for (let index = 0; index < wanted.length;) {
    if (pattern[at] === '*') {
      star = at++;
      retryAt = index;
    } else if (pattern[at] === '?' || pattern[at] === wanted[index]) {
      at++;
      index++;
    } else if (star !== -1) {
      at = star + 1;
      index = ++retryAt;
    } else {
      return false;
    }
  }
  while (pattern[at] === '*') at++;
  return at === pattern.length;
}
