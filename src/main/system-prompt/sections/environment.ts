import { getShellName } from '../../bash/bash-shell';
import { builtSection } from '../section';

export const environmentSection = builtSection(
  { id: 'environment', title: 'Environment', editMode: 'auto', cacheable: false },
  () => describeEnvironment(process.platform, getShellName()),
);

export function describeEnvironment(platform: NodeJS.Platform, shell: string): string {
  const lines = [
    '# Environment',
    '- 运行模式: Desktop 本地模式',
    `- 平台: ${platform === 'win32' ? 'Windows' : platform === 'darwin' ? 'macOS' : 'Linux'}`,
    `- Shell: ${shell}`,
  ];
  if (platform === 'win32') {
    lines.push('- 注意: Unix 命令（ls/grep/find/cat）由 Git Bash 提供，路径建议用正斜杠');
  }
  return lines.join('\n');
}
