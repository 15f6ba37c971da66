import { spawnSync } from 'node:child_process';

/**
 * For programs that show or take file names: with any other character set the folder dialogs write "?" for letters that it
 * lacks, and the browser ends when such a file is pasted. The system is asked, because a language that the environment
 * names but nobody has installed leaves it with ASCII.
 */
export function utf8Locale(): { LC_ALL?: string } {
  const { stdout } = spawnSync('locale', ['charmap'], { encoding: 'utf8', windowsHide: true });
  return !stdout || /utf-?8/i.test(stdout) ? {} : { LC_ALL: 'C.UTF-8' };
}
