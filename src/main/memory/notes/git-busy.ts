import { existsSync, readFileSync, realpathSync } from 'node:fs';
import { join, relative } from 'node:path';

import { fileState } from '../../../platform/files';
import { tryTo } from '../../../shared/values';
import { askGit, findGitFolder, UNDECIDED } from '../../vault/files/ask-git';
import { withSlashes } from '../../vault/files/vault-path';

/**
 * Whether git is in the middle of something in this vault, or somebody looks at an older commit. The notes are not the newest
 * ones then, and git could not go on or back if they were changed.
 */
export function isGitBusy(vaultPath: string): boolean {
  const folder = findGitFolderOf(vaultPath);
  return folder !== undefined && (isUndecided(vaultPath) || isOlder(vaultPath, join(folder, 'HEAD')));
}

export function isUndecided(vaultPath: string, marks = UNDECIDED): boolean {
  const folder = findGitFolderOf(vaultPath);
  return folder !== undefined && marks.some((name) => existsSync(join(folder, name)));
}

/** Unlike all else, a rebase does not go on while a file of its commits is missing. */
export const isRebasing = (vaultPath: string): boolean =>
  isUndecided(vaultPath, ['rebase-merge', 'rebase-apply']);

const findGitFolderOf = (vaultPath: string): string | undefined =>
  tryTo(() => findGitFolder(realpathSync(vaultPath)));

/** Whether a file is as git has put it there, or git still asks what it shall be. */
export const isFromGit = (vaultPath: string, path: string): boolean => isPutByGit(stateOf(vaultPath, path));

/** Whether git still asks what a file shall be. */
export const isAskedAbout = (vaultPath: string, path: string): boolean =>
  /U|AA|DD/.test(stateOf(vaultPath, path) ?? '');

function stateOf(vaultPath: string, path: string): string | undefined {
  const question = ['status', '--porcelain', '--ignored', '--', relative(vaultPath, path)];
  return tryTo(() => askGit(vaultPath, question).slice(0, 2));
}

const isPutByGit = (state = '??'): boolean => !/^(\?\?|!!|.[MT])$/.test(state);

/** The same for all files of a folder. Git is asked once, at the first of them: for each, it would take a while to start. */
export function askAboutAll(folder: string): (path: string) => boolean {
  let states: Map<string, string> | null | undefined;
  const ask = () => {
    const prefix = askGit(folder, ['rev-parse', '--show-prefix']).replace(/\n$/, '');
    const question = ['status', '--porcelain', '-z', '--ignored', '--untracked-files=all', '--', '.'];
    const changed = askGit(folder, question).split('\0');
    return new Map(changed.map((line) => [line.slice(3 + prefix.length).normalize(), line.slice(0, 2)]));
  };
  return (path) => {
    states ??= tryTo(ask) ?? null;
    const name = withSlashes(relative(folder, path)).normalize(); // some systems take accents apart
    return states !== null && isPutByGit(states.get(name) ?? '');
  };
}

/** Whether git has this folder on another branch alone. It comes back with that, unless files are in its place. */
export function isOnOtherBranch(vaultPath: string, folder: string): boolean {
  const hold = (...args: string[]) =>
    Boolean(tryTo(() => askGit(vaultPath, [...args, '--', relative(vaultPath, folder)])));
  return !hold('ls-files') && hold('log', '-1', '--format=%h', '--branches');
}

/** When the text was committed that git has put there; the file only says when git did so. */
export function committedAt(vaultPath: string, path: string): number {
  const question = ['log', '-1', '--format=%at', '--', relative(vaultPath, path)];
  const time = isFromGit(vaultPath, path) ? tryTo(() => Number(askGit(vaultPath, question)) * 1000) : 0;
  return time || Infinity;
}

let lastAnswer: { state: string | undefined; isOlder: boolean } = { state: undefined, isOlder: false };

/** Submodules and some programs never have a branch checked out, so the commit counts: a branch has gone on from it. */
function isOlder(vaultPath: string, headPath: string): boolean {
  const head = tryTo(() => readFileSync(headPath, 'utf8').trim());
  if (!head || head.startsWith('ref:')) return false;
  const state = fileState(headPath);
  if (lastAnswer.state !== state) {
    const question = ['for-each-ref', '--format=%(objectname)', '--contains', head, 'refs/heads'];
    const tips = tryTo(() => askGit(vaultPath, question).match(/\S+/g)) ?? [];
    lastAnswer = { state, isOlder: tips.some((tip) => tip !== head) };
  }
  return lastAnswer.isOlder;
}
