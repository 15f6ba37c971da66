import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { FAILURES, errorOf } from '../../shared/failures';

export interface ShellConfig {
  shell: string;
  /** The arguments before the text of the command. */
  args: string[];
}

export function getShellConfig(): ShellConfig {
  if (process.platform !== 'win32') {
    return { shell: existsSync('/bin/bash') ? '/bin/bash' : '/bin/sh', args: ['-c'] };
  }
  const { ProgramFiles, LOCALAPPDATA } = process.env;
  const gitBash = [ProgramFiles, LOCALAPPDATA && join(LOCALAPPDATA, 'Programs')]
    .flatMap((folder) => (folder ? [join(folder, 'Git', 'bin', 'bash.exe')] : []))
    .find((file) => existsSync(file));
  if (gitBash) return { shell: gitBash, args: ['-c'] };
  if (existsSync('C:\\Windows\\System32\\bash.exe')) return { shell: 'bash', args: ['-c'] };
  // cmd.exe would run lines made for bash in another folder than meant, and lose their exit codes.
  throw errorOf(FAILURES.noGit);
}

/** The model is told of bash in any case: without one, each command says what is missing. */
export const getShellName = (): 'bash' | 'sh' =>
  process.platform === 'win32' || getShellConfig().shell.includes('bash') ? 'bash' : 'sh';
