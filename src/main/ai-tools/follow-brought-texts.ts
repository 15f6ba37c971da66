import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';

import { tryTo } from '../../shared/values';
import { splitCommands, withoutHereDocuments } from '../bash/shell-syntax';
import { askGit } from '../vault/files/ask-git';

/** Commands that may put texts of other times or computers into any file, while git notes no move to another commit. */
const BRINGS_TEXTS =
  /^(?:rclone|rsync|git\s+(?:apply|restore|stash\s+(?:apply|pop)|checkout(?!\s+-b).*(?:\s--|\.\w*["']?)))(?=\s|$)/;
/** The notes of git on each move from one commit to another. A new commit holds only what was there. */
const MOVES = /^(\S+) (?!\1)(\S+) [^\t\n]*\t(?!commit)/gm;

/**
 * To be called before a command, and the answer after it: tells which files hold texts that come from elsewhere, if there are
 * any. Git knows what it has brought, also when a script has called it.
 */
export function followBroughtTexts(
  command: string,
  folder: string,
): () => ((path: string) => boolean) | undefined {
  const ask = (...question: string[]) => tryTo(() => askGit(folder, question)) ?? '';
  const [top = '', gitFolder] = ask('rev-parse', '--show-cdup', '--git-dir').split('\n');
  const read = (name: string) =>
    (gitFolder && tryTo(() => readFileSync(resolve(folder, gitFolder, name), 'utf8'))) || '';
  const [log, merge] = [read('logs/HEAD'), read('MERGE_HEAD')];
  return () => {
    if (splitCommands(withoutHereDocuments(command)).some((part) => BRINGS_TEXTS.test(part)))
      return () => true;
    const moves = [...read('logs/HEAD').slice(log.length).matchAll(MOVES)];
    const isMerging = !merge && read('MERGE_HEAD');
    if (moves.length === 0 && !isMerging) return undefined;
    const range = isMerging ? ['HEAD...MERGE_HEAD'] : [moves[0]?.[1] ?? '', moves.at(-1)?.[2] ?? ''];
    const names = ask('diff', '--name-only', '--no-renames', '-z', ...range).split('\0');
    const paths = new Set(names.map((name) => resolve(folder, top, name)));
    return (path) => paths.has(path);
  };
}
