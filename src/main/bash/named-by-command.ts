import { onlyReads } from './only-reads';
import { splitOutsideQuotes } from './shell-syntax';

/** A path below the folder as far as it has no pattern in it. */
const NAMED = /\.marigrove[/\\]([^\s"'`;|&<>()*?[\]{}$]+)/g;

/** What a command names below `.marigrove` in parts that do more than to read it, as the beginnings of paths. */
export const namedByCommand = (command: string): string[] =>
  splitOutsideQuotes(command, ['||', ';', '&', '\n'])
    .filter((part) => !onlyReads(part))
    .flatMap((part) => Array.from(part.matchAll(NAMED), ([, path = '']) => path.replaceAll('\\', '/')));
