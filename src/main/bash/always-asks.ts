import { homedir } from 'node:os';
import { relative, resolve } from 'node:path';

import type { Language } from '../../shared/types/settings';
import { appFolders } from '../app-folders';
import { expandHome, safeJoinVault } from '../vault/files/vault-path';

const SETTINGS = /\bsettings\.(?:enc\b|key\b|\*)/i;
const DELETION = /(?<![-.\w])rm\s([^;&|\n]*)/g;

/** Only letters and digits, so that quotes and `join(home, '.local', …)` make no difference. */
const lettersOf = (text: string): string => text.toLowerCase().replace(/[^\p{L}\p{M}\d]/gu, '');

const holds = (folder: string, path: string): boolean => safeJoinVault(folder, path) !== undefined;

/**
 * Why a command needs consent in every mode: it names the settings with the API keys, or deletes the home folder or one
 * above it.
 */
export function whyAlwaysAsk(command: string, folder = homedir()): Record<Language, string> | undefined {
  const { data } = appFolders();
  const plain = command.replace(/["'\\]/g, '');
  // The way from the home folder, because projects and vaults may bear the program's name.
  const namesFolder = lettersOf(command).includes(lettersOf(relative(homedir(), data)));
  if (SETTINGS.test(plain) || namesFolder || holds(data, folder)) {
    return {
      en: `This command touches the folder with your API keys: ${data}`,
      zh: `此命令涉及存放 API Key 的文件夹：${data}`,
    };
  }
  const said = plain.replace(/\$\{?HOME\b\}?/g, '~').replace(/\bcd(?=\s*[;&|\n])/g, 'cd ~ ');
  const pathsIn = (text: string) =>
    text.split(/[\s;&|]+/).map((word) => word && resolve(folder, expandHome(word.replace(/\*$/, ''))));
  const deletions = Array.from(said.matchAll(DELETION), ({ 1: names = '', index }) => ({
    index,
    paths: pathsIn(names),
  }));
  // "rm *" deletes all of the folder to which the command has gone by then.
  const ofAll = deletions.findLast(({ paths }) => paths.includes(resolve(folder)));
  const before = pathsIn(said.slice(0, ofAll?.index ?? 0));
  const mayBeDeleted = new Set([...before, ...deletions.flatMap(({ paths }) => paths)]);
  if (![...mayBeDeleted].some((path) => path && holds(path, homedir()))) return undefined;
  return {
    en: 'This command deletes your home folder with everything in it.',
    zh: '此命令会删除你的主目录及其中的所有文件。',
  };
}
