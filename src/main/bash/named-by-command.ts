import { namedOwnFiles } from '../guard/named-own-files';
import type { Named } from '../guard/rules';
import { onlyReads } from './only-reads';
import { splitOutsideQuotes } from './shell-syntax';

/** Ways to delete or move what one names: commands, and functions of scripts. */
const DELETES =
  /(?<![-.\w])(?:rm|mv)(?![-.\w]|\s+(?:-\S+\s+)*--cached)|\s-delete\b|\bunlink\s|\.(?:rm|remove|rename|move|unlink)\w*\(/m;
/** These hand a name on to a later part. */
const HANDS_ON = /^\(?\s*(?:for\b|\w+\s*=)|\|\s*while\b/m;

/** In the folder itself, as after "cd .marigrove", this is a path, too. */
const BACKUPS = /(?<!\.marigrove[/\\])\bbackups\b/g;

const namedToDelete = (part: string): string[] =>
  namedOwnFiles(namedOwnFiles(part).includes('') ? part.replace(BACKUPS, '.marigrove/backups') : part);

/** What a command names in `.marigrove`, in parts that do more than to read it, or in the folder where they run. */
export function namedByCommand(command: string, startFolder = ''): Named {
  let folder = startFolder;
  const parts = splitOutsideQuotes(command, ['&&', '||', ';', '&', '\n']).flatMap((part) => {
    if (/^\(?\s*cd\b/.test(part)) folder = part;
    return onlyReads(part) ? [] : `${folder}\n${part}`;
  });
  // `git clean`, for example, deletes whatever it finds.
  const deleting = parts.some((part) => DELETES.test(part))
    ? parts.filter((part) => DELETES.test(part) || HANDS_ON.test(part))
    : [];
  return { toChange: parts.flatMap(namedOwnFiles), toDelete: deleting.flatMap(namedToDelete) };
}
