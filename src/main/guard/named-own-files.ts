/**
 * Ways to leave the folder out: ":!.marigrove" (git), "-e .marigrove" (git clean), "--exclude-dir=.marigrove" (grep, rsync),
 * "-not -path './.marigrove/*'" and "-path ./.marigrove -prune" (find), "grep -v .marigrove".
 */
const LEFT_OUT =
  /(?::(?:!|\^|\(exclude\))|\s-(?:e|v|-exclude(?:-dir)?)[\s=]+|(?:!|-not)\s+-(?:i?path|i?name|wholename)\s+)["']?[^\s"']*\.marigrove[^\s"']*["']?|-i?(?:path|name)\s+\S*\.marigrove\S*\s+-prune/g;

/** The path below the folder as far as it has no pattern in it. */
const NAMED = /\.marigrove\b(?:[/\\]([^\s"'`;|&<>()*?[\]{}$]*))?/g;

/** What a text names in `.marigrove`, as the beginnings of paths below it, "" for the folder itself. */
export const namedOwnFiles = (text: string): string[] =>
  [...text.replace(LEFT_OUT, ' ').matchAll(NAMED)].map(([, path = '']) => path.replaceAll('\\', '/'));
