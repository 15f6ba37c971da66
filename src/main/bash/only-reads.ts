import { relative, resolve } from 'node:path';

import { getVaultPath } from '../vault/current-vault';
import { withSlashes } from '../vault/files/vault-path';
import { splitCommands, WITHOUT_EFFECT } from './shell-syntax';

const READS_ONLY =
  /^(?:cat|cd|date|df|du|echo|grep|head|ls|pwd|stat|tail|wc)(?=\s|$)|^sort(?:\s+-[bdfghinruV]+)*\s*$/;
/** Redirections, substitutions and functions, wherever they stand. */
const MAY_DO_MORE = /[<>`(]|\$\{/;

/** Whether a command is known to write nothing. If in doubt, it is not. */
export function onlyReads(command: string): boolean {
  const rest = command.replace(WITHOUT_EFFECT, '');
  return !MAY_DO_MORE.test(rest) && splitCommands(rest).every((part) => READS_ONLY.test(part));
}

const DELETES =
  /^rm(?:\s+-[rfvdi]+)*((?:\s+[\w.,:/*?[\]-]+)+)$|^find(\s+[\w.,:/-]+)(?:\s+-(?:m|a|c)time\s+\S+|\s+-type\s+f|\s+-i?name\s+\S+)*\s+-delete$/;

/** Whether a command only deletes backups. It makes room on a full disk, which has none for a snapshot before that. */
export function onlyDeletesBackups(command: string, startFolder: string): boolean {
  let folder = startFolder;
  return splitCommands(command).every((part) => {
    const [, next] = /^cd\s+([\w./-]+)$/.exec(part) ?? [];
    if (next) return Boolean((folder = resolve(folder, next)));
    const [, names, place] = DELETES.exec(part) ?? [];
    const paths = (names ?? place ?? '..').trim().split(/\s+/);
    return paths.every((path) => {
      const inVault = withSlashes(relative(getVaultPath(), resolve(folder, path)));
      return /^\.marigrove\/backups(?:\/|$)/.test(inVault) && !/[*?]\/|\.\./.test(path);
    });
  });
}
