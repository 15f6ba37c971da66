import { onlyReads } from '../bash/only-reads';
import { splitOutsideQuotes } from '../bash/shell-syntax';
import type { Named } from './rules';

/**
 * Ways to leave the folder out: ":!.marigrove" (git), "-e .marigrove" (git clean), "--exclude-dir=.marigrove" (grep, rsync),
 * "-not -path './.marigrove/*'" and "-path ./.marigrove -prune" (find), "grep -v .marigrove".
 */
const LEFT_OUT =
  /(?::(?:!|\^|\(exclude\))|\s-(?:e|v|-exclude(?:-dir)?)[\s=]+|(?:!|-not)\s+-(?:i?path|i?name|wholename)\s+)["']?[^\s"']*\.marigrove[^\s"']*["']?|-i?(?:path|name)\s+\S*\.marigrove\S*\s+-prune/g;

/** The path below the folder as far as it has no pattern in it. */
const NAMED = /\.marigrove\b(?:[/\\]([^\s"'`;|&<>()*?[\]{}$]*))?/g;

const namesIn = (text: string): string[] =>
  [...text.replace(LEFT_OUT, ' ').matchAll(NAMED)].map(([, path = '']) => path.replaceAll('\\', '/'));

/** Ways to delete or move what one names: commands, functions of scripts, and the tools of other programs. */
const DELETES =
  /(?<![-.\w])(?:rm|mv)\s+(?!(?:-\S+\s+)*--cached)|\s-delete\b|\bunlink\s|\.(?:rm|remove|rename|move|unlink)\w*\(|^\{"/m;
/** These hand a name on to a later part. */
const HANDS_ON = /^\(?\s*(?:for\b|\w+\s*=)|\|\s*while\b/m;

/** What a command names in `.marigrove`, in parts that do more than to read it, or in the folder where they run. */
export function namedOwnFiles(command: string): Named {
  let folder = '';
  const parts = splitOutsideQuotes(command, ['&&', '||', ';', '&', '\n']).flatMap((part) => {
    if (/^\(?\s*cd\b/.test(part)) folder = part;
    return onlyReads(part) ? [] : `${folder}\n${part}`;
  });
  // `git clean`, for example, deletes whatever it finds.
  const deleting = parts.some((part) => DELETES.test(part))
    ? parts.filter((part) => DELETES.test(part) || HANDS_ON.test(part))
    : [];
  return { toChange: parts.flatMap(namesIn), toDelete: deleting.flatMap(namesIn) };
}
