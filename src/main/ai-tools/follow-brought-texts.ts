import { existsSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

import { tryTo } from '../../shared/values';
import { splitCommands, withoutHereDocuments } from '../bash/shell-syntax';
import { askGit, findGitFolder } from '../vault/files/ask-git';
import { expandHome } from '../vault/files/vault-path';

const MAX_NAMED_FILES = 50;
/** Commands that may put texts of other times or computers into any file. */
const BRINGS_TEXTS =
  /^\W*(?:(?:do|else|if|then)\s+)?(?:rclone|rsync|git(?:\s+-[Cc]\s+(?:"[^"]*"|[^\s"]\S*)|\s+-(?![Cc]\s)\S+)*\s+(?:am|apply|checkout|cherry-pick|clone|merge|pull|rebase|reset\s.*--hard|restore|revert|stash|submodule|switch)(?!.*\s(?:-[bc]|--staged)\s))(?=\W|$)/;
/** The notes of git on each move from one commit to another. A new commit holds only what was there. */
const MOVES = /^(\S+) (?!\1)(\S+) [^\t\n]*\t(?!commit)/gm;

/**
 * To be called before a command, and the answer after it: tells which files may hold texts that come from elsewhere, if there
 * are any. What the command names beside that is its own work, unless git has changed it.
 */
export function followBroughtTexts(command: string, folder: string) {
  const parts = splitCommands(withoutHereDocuments(command));
  const others = parts.filter((part) => !BRINGS_TEXTS.test(part));
  const named = filesNamedIn(others.join('\n'), folder);
  const places = [...new Set([folder, ...[...named].map(dirname)])].map(followGit);
  return () => {
    const moved = new Set(places.flatMap((findMoved) => findMoved()));
    if (others.length === parts.length && moved.size === 0) return undefined;
    return (path: string) => !named.has(path) || moved.has(path);
  };
}

/** Git knows what it has brought into a folder, also when a script has called it; the folder is then named, too. */
function followGit(folder: string): () => string[] {
  const gitFolder = tryTo(() => findGitFolder(realpathSync(folder)));
  if (!gitFolder) return () => [];
  const [log, merge] = [join(gitFolder, 'logs/HEAD'), join(gitFolder, 'MERGE_HEAD')];
  const [size, wasMerging] = [tryTo(() => statSync(log).size) ?? 0, existsSync(merge)];
  return () => {
    const news = tryTo(() => readFileSync(log).toString('utf8', size)) ?? '';
    const moves = [...news.matchAll(MOVES)];
    const isMerging = !wasMerging && existsSync(merge);
    if (moves.length === 0 && !isMerging) return [];
    const range = isMerging ? ['HEAD...MERGE_HEAD'] : [moves[0]?.[1] ?? '', moves.at(-1)?.[2] ?? ''];
    const question = ['diff', '--relative', '--name-only', '--no-renames', '-z', ...range];
    const names = tryTo(() => askGit(folder, question)) ?? '';
    return names.split('\0').map((name) => resolve(folder, name));
  };
}

/** All words of a command as paths, because any of them may be a file. */
export function filesNamedIn(command: string, startFolder: string): Set<string> {
  const words = withoutHereDocuments(command).match(/(?:\\.|"[^"]*"|'[^']*'|[^\s"'\\|&;<>()])+/g) ?? [];
  const files = new Set<string>();
  let folder = startFolder;
  for (const [index, word] of words.slice(0, MAX_NAMED_FILES).entries()) {
    const path = resolve(folder, expandHome(word.replace(/\\(.)|["']/g, '$1')));
    if (words[index - 1] === 'cd') folder = path;
    else files.add(path);
  }
  return files;
}
