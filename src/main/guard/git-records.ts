import { createHash } from 'node:crypto';
import { existsSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';

import { tryTo } from '../../shared/values';
import { askGit, UNDECIDED } from '../vault/files/ask-git';
import { type Change, type Fate, kindOf, OWN_FOLDER } from './rules';

/** Git is in the middle of something while one of them lies in its folder. */
const MARKS = ['index.lock', ...UNDECIDED];

const SESSIONS = `${OWN_FOLDER}/sessions`;
const MAKES_STASH = /\bgit\s+stash\b(?!\s+[a-z])|\bgit\s+stash\s+(?:push|save)\b/;
const TAKES_BACK_STASH = /\bgit\s+stash\s+(?:pop|apply)\b(?:\s+-[\w-]+)*(?:\s+["']?(?:stash@\{)?(\d+))?/;
const GOES_ON = /\bgit\s+rebase\s+--(?:continue|skip|abort)\b/;
/** One that commits before takes the new lines with it. */
const REBASES = /^(?![^]*\bgit\s+(?:add|commit|stash)\b)[^]*\bgit\s+(?:pull|rebase)\b/;
const GOES_TO_COMMIT =
  /\bgit\s+(?:checkout|switch)(?:\s+-(?:q|f|d|-\w+))*\s+["']?([^\s"';&|]+)["']?\s*(?:$|[;&|\n])/;

const isRecord = (path: string): boolean => ['record', 'conversation'].includes(kindOf(path));

/**
 * What git says about the program's records. Undefined where it has none in its commits, as by default: then it is asked nothing
 * more, and touches none of them.
 */
export function followGit(vault: string) {
  const list = (...args: string[]) => askGit(vault, args).split('\0').filter(Boolean);
  if (!tryTo(() => list('ls-files', '-z', '--', OWN_FOLDER))?.some(isRecord)) return undefined;
  const gitFolder = resolve(vault, askGit(vault, ['rev-parse', '--git-dir']).trim());
  const commitNow = () => tryTo(() => askGit(vault, ['rev-parse', '--verify', 'HEAD']).trim());
  let commitBefore = commitNow();

  /** Which content each record has in a commit, by the name that git gives it. */
  const recordsIn = (commit: string) =>
    new Map(
      (tryTo(() => list('ls-tree', '-r', '-z', commit, '--', OWN_FOLDER)) ?? []).map((line) => {
        const [stats = '', path = ''] = line.split('\t');
        return [path, stats.split(' ')[2]] as const;
      }),
    );
  const changedSince = (commit: string) =>
    tryTo(() =>
      list('log', '--format=', '--name-only', '--relative', '-z', `${commit}..HEAD`, '--', OWN_FOLDER),
    );
  const branches = () =>
    (tryTo(() => askGit(vault, ['for-each-ref', '--format=%(refname)', 'refs/heads'])) ?? '')
      .trim()
      .split('\n');

  /** All contents that the records have had in the commits up to now. */
  const history = () =>
    new Set(askGit(vault, ['rev-list', '--objects', 'HEAD', '--', OWN_FOLDER]).match(/^[\da-f]+/gm) ?? []);

  const isIgnored = (path: string) => tryTo(() => askGit(vault, ['check-ignore', path])) !== undefined;

  const look = () => ({
    isBusy: MARKS.some((name) => existsSync(join(gitFolder, name))),
    committed: recordsIn('HEAD'),
    onBranches: branches().map(recordsIn),
    changed: new Set(changedSince(commitBefore ?? 'HEAD')),
  });

  return {
    /** Tells what becomes of a record as far as git has changed it; undefined when the rules for all records hold. */
    fateNow(): (change: Change) => Fate | undefined {
      let found: ReturnType<typeof look> | undefined;
      let former: ReadonlySet<string> | undefined;
      return (change) => {
        const { path, now } = change;
        const { isBusy, committed, onBranches, changed } = (found ??= look());
        const content = contentId(change.former);
        const isOnBranch = onBranches.some((records) => records.get(path) === content); // an earlier day is looked at
        // Another computer has done it. One that takes records out of git ignores them there, or takes all of their kind.
        const isDeleted = () =>
          [...committed.keys()].some((other) => kindOf(other) === kindOf(path)) && !isIgnored(path);
        const isReplaced = () =>
          changed.has(path) && (former ??= history()).has(content) && (now || isDeleted());
        if (committed.get(path) !== content && (isOnBranch || isReplaced())) return 'in git';
        if (isBusy && [committed, ...onBranches].some((records) => records.has(path))) return 'waits';
        const isTakenBack = now && !changed.has(path) && committed.get(path) === contentId(now);
        return isTakenBack && kindOf(path) === 'record' ? 'back' : undefined;
      };
    },

    /** To be called when a command begins. */
    begin: (): void => void (commitBefore = commitNow()),

    /**
     * Git refuses to write over a conversation that has gone on, and the one in which somebody asks for it always has. So they
     * step aside before such a command, and for a stash the lists, too. They must be in the snapshot. Returns the paths.
     */
    stepAside(command: string): string[] {
      const stash = MAKES_STASH.test(command) ? null : TAKES_BACK_STASH.exec(command); // its own holds the records
      const [, target = ''] = GOES_TO_COMMIT.exec(command) ?? [];
      const commit = target === '-' ? '@{-1}' : target;
      const isCommit = () =>
        commit && tryTo(() => askGit(vault, ['rev-parse', '--verify', `${commit}^{commit}`]));
      if (!stash && !GOES_ON.test(command) && !REBASES.test(command) && !isCommit()) return [];
      const place = stash ? OWN_FOLDER : SESSIONS;
      const changed = list('diff-files', '--name-only', '--diff-filter=M', '--relative', '-z', '--', place);
      const records = changed.filter(isRecord);
      askGit(vault, ['checkout-index', '-f', '-z', '--stdin'], records.map((path) => `${path}\0`).join(''));
      const stashed = stash ? [...recordsIn(`stash@{${stash[1] ?? 0}}^3`).keys()] : [];
      const onBranches = branches().map(recordsIn);
      const untracked = list('ls-files', '--others', '-z', '--', place);
      const held = untracked.filter((path) => onBranches.some((found) => found.has(path)));
      const inTheWay = [...stashed, ...held].filter(isRecord);
      for (const path of inTheWay) rmSync(join(vault, path), { force: true });
      return [...records, ...inTheWay];
    },
  };
}

export type GitRecords = NonNullable<ReturnType<typeof followGit>>;

/** As git names the content of a file. */
const contentId = (content: Uint8Array): string =>
  createHash('sha1').update(`blob ${content.length}\0`).update(content).digest('hex');
