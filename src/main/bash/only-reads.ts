import { existsSync } from 'node:fs';
import { relative, resolve } from 'node:path';

import { getVaultPath } from '../vault/current-vault';
import { expandHome, withSlashes } from '../vault/files/vault-path';
import { hasOutsideQuotes, splitCommands, splitOutsideQuotes, WITHOUT_EFFECT } from './shell-syntax';

const READS_ONLY =
  /^(?:cat|cd|date|df|du|echo|grep|head|ls|pwd|stat|tail|wc)(?=\s|$)|^sort(?:\s+-[bdfghinruV]+)*\s*$/;
/** Redirections, substitutions and functions, wherever they stand. */
const MAY_DO_MORE = /[<>`(]|\$\{/;

/** Whether a command is known to write nothing. If in doubt, it is not. */
export function onlyReads(command: string): boolean {
  const rest = command.replace(WITHOUT_EFFECT, '');
  return !MAY_DO_MORE.test(rest) && splitCommands(rest).every((part) => READS_ONLY.test(part));
}

/** `find … -exec rm -r {} +` does the same as `find … -delete`, also with folders that are not empty. */
const REMOVES_FOUND = /\s-exec\s+rm(?:\s+-\w+)*\s+(?:--\s+)?(["']?)\{\}\1\s+(?:\+|\\;|';'|";")$/;
/** The tests of `find`, and their values. Other actions than this one may write anywhere. */
const TEST =
  /^(?:-(?:delete|print|not|o|a|depth|empty|type|size|i?(?:name|path)|m(?:in|ax)depth|newer\w*|[mac](?:time|min)|\d\w*)|[^-].*)$/;
/** Wildcards that also match "..", and the home folders of others. */
const LEADS_AWAY = /(?:^|\/)\.+[*?[]|^~[^/]/;

/**
 * Whether a command deletes backups and, apart from that, writes nothing. It needs no guard, which would bring them back, and
 * makes room on a full disk, which has none for a snapshot.
 */
export function onlyDeletesBackups(command: string, startFolder: string): boolean {
  let folder = startFolder;
  const isBackup = (path: string) => {
    const inVault = withSlashes(relative(getVaultPath(), resolve(folder, expandHome(path))));
    return /^\.marigrove\/backups(?:\/|$)/.test(inVault) && !LEADS_AWAY.test(path);
  };
  const parts = splitCommands(command.replace(WITHOUT_EFFECT, '')).filter((part) => !part.startsWith('#'));
  return parts.every((part, index) => {
    const deletion = part.replace(REMOVES_FOUND, ' -delete');
    const [name, ...words] = splitOutsideQuotes(deletion, [' ', '\t']).map((word) =>
      word.replace(/["']/g, ''),
    );
    if (name === 'cd') {
      const next = resolve(folder, expandHome(words.join(' ') || '~'));
      folder = index === 0 && existsSync(next) ? next : '/'; // a later one may fail, or go back
    }
    if (onlyReads(part)) return true;
    if (/[$`\\]/.test(deletion) || hasOutsideQuotes(deletion, /[<>(){}]/)) return false;
    const end = name === 'find' ? words.findIndex((word) => /^[-!]/.test(word)) : words.length;
    const paths = words.slice(0, end).filter((word) => !word.startsWith('-'));
    const isPlain = name === 'rm' || (name === 'find' && words.slice(end).every((word) => TEST.test(word)));
    return isPlain && paths.length > 0 && paths.every(isBackup);
  });
}
