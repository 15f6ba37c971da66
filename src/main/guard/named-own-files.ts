import { splitOutsideQuotes } from '../bash/shell-syntax';

/**
 * Ways to leave the folder out: ":!.marigrove" (git), "-e .marigrove" (git clean), "--exclude-dir=.marigrove" (grep, rsync),
 * "-not -path './.marigrove/*'" and "-path ./.marigrove -prune" (find), "grep -v .marigrove".
 */
const LEFT_OUT =
  /(?::(?:!|\^|\(exclude\))|\s-(?:e|v|-exclude(?:-dir)?)[\s=]+|(?:!|-not)\s+-(?:i?path|i?name|wholename)\s+)["']?[^\s"']*\.marigrove[^\s"']*["']?|-i?(?:path|name)\s+\S*\.marigrove\S*\s+-prune/g;

/** The path below the folder as far as it has no pattern in it. */
const NAMED = /\.marigrove\b(?:[/\\]([^\s"'`;|&<>()*?[\]{}$]*))?/g;

/** What a command names in `.marigrove`, as the beginnings of paths below it, "" for the folder itself. */
export const namedOwnFiles = (command: string): string[] =>
  [...command.replace(LEFT_OUT, ' ').matchAll(NAMED)].map(([, path = '']) => path.replaceAll('\\', '/'));

/** Ways to delete or move what one names: commands, functions of scripts, and the tools of other programs. */
const DELETES =
  /(?<![-.\w])(?:rm|mv)\s+(?!(?:-\S+\s+)*--cached)|\s-delete\b|\bunlink\s|\.(?:rm|remove|rename|move|unlink)\w*\(|^\{"/m;
/** These hand names on to a later part. */
const HANDS_ON = /^\(?\s*(?:cd\b|for\b|\w+\s*=)|\|\s*while\b/;

/** The same of those parts alone that delete by name. `git clean`, for example, takes whatever it finds. */
export function ownFilesToDelete(command: string): string[] {
  const parts = splitOutsideQuotes(command, ['&&', '||', ';', '&', '\n']);
  const deleting = parts.filter((part) => DELETES.test(part));
  return deleting.length > 0
    ? [...deleting, ...parts.filter((part) => HANDS_ON.test(part))].flatMap(namedOwnFiles)
    : [];
}
