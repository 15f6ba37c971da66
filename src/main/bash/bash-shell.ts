import { existsSync } from 'node:fs';
import { join } from 'node:path';

export interface ShellConfig {
  shell: string;
  /** The arguments before the text of the command. */
  args: string[];
}

export function getShellConfig(): ShellConfig {
  if (process.platform !== 'win32') {
    return { shell: existsSync('/bin/bash') ? '/bin/bash' : '/bin/sh', args: ['-c'] };
  }
  const gitBash = process.env.ProgramFiles && join(process.env.ProgramFiles, 'Git', 'bin', 'bash.exe');
  if (gitBash && existsSync(gitBash)) return { shell: gitBash, args: ['-c'] };
  if (existsSync('C:\\Windows\\System32\\bash.exe')) return { shell: 'bash', args: ['-c'] };
  return { shell: 'cmd.exe', args: ['/c'] };
}

export function getShellName(): 'bash' | 'cmd' | 'sh' {
  const { shell } = getShellConfig();
  if (shell.includes('bash')) return 'bash';
  return shell === 'cmd.exe' ? 'cmd' : 'sh';
}
