import { existsSync } from 'node:fs';
import { resolve } from 'node:path';

import { expandHome } from '../vault/files/vault-path';
import { hasOutsideQuotes, splitCommands, splitOutsideQuotes, WITHOUT_EFFECT } from './shell-syntax';

const READS_ONLY =
  /^(?:cat|cd|date|df|du|echo|grep|head|ls|pwd|stat|tail|wc)(?=\s|$)|^sort(?:\s+-[bdfghinruV]+)*\s*$/;
/** Redirections, substitutions and functions, wherever they stand. */
const MAY_DO_MORE = /[<>`(]|\$\{/;

/**
 * Whether a command is known to write nothing. If in doubt, it is not: an operator counts also in quotes, which a shell may read
 * otherwise than we do.
 */
export function onlyReads(command: string): boolean {
  const rest = command.replace(WITHOUT_EFFECT, '');
  const parts = rest.split(/[;&|\n]/).map((part) => part.trim());
  return !MAY_DO_MORE.test(rest) && parts.every((part) => !part || READS_ONLY.test(part));
}

/** All other actions of `find` may write anywhere. */
const DELETES = /^rm(?:\s+-\S+)*\s+([^-].*)$|^find(?!.*\s["']?-(?:exec|ok|f))\s+([^-!].*?)(?:\s+[-!].*)?$/;
const DELETES_FOUND = /\s-exec\s+rm(?:\s+-\S+)*\s+(["']?)\{\}\1\s+(?:\+|\\;|';'|";")$/;
const BACKUPS = /[\\/]\.marigrove[\\/]backups(?![^\\/])/;
/** Wildcards that also match "..", and the home folders of others. */
const LEADS_AWAY = /(?:^|\/)\.+[*?[]|^~[^/]/;

/**
 * Whether a command deletes backups and, apart from that, writes nothing. Only such a one may delete them, and it runs also on a
 * full disk, which has no room for a snapshot.
 */
export function onlyDeletesBackups(command: string, startFolder: string): boolean {
  let folder = startFolder;
  const fullPathOf = (word: string) => resolve(folder, expandHome(word.replace(/["']/g, '')));
  const isBackup = (word: string) => BACKUPS.test(fullPathOf(word)) && !LEADS_AWAY.test(word);
  const parts = splitCommands(command.replace(WITHOUT_EFFECT, '')).filter((part) => !part.startsWith('#'));
  return parts.every((part, index) => {
    const [isMove, target] = /^cd\b\s*(.*)$/.exec(part) ?? [];
    const next = fullPathOf(target || '~');
    if (isMove) folder = index === 0 && existsSync(next) ? next : '/'; // a later one may fail, or go back
    if (onlyReads(part)) return true;
    const deletion = part.replace(DELETES_FOUND, '');
    const [, removed, searched = '/'] = DELETES.exec(deletion) ?? [];
    const isPlain = !/[$`\\]/.test(deletion) && !hasOutsideQuotes(deletion, /[<>(){}]/);
    return isPlain && splitOutsideQuotes(removed ?? searched, [' ', '\t']).every(isBackup);
  });
}
