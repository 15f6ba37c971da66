import { isImageProviderReady } from '../../../shared/image-provider-links';
import { getShellName } from '../../bash/bash-shell';
import { getImageGenConfig, getProviders } from '../../settings/config-store';
import { inWindowLanguage } from '../../settings/window-language';
import { builtSection } from '../section';

export const environmentSection = builtSection(
  { id: 'environment', title: 'Environment', editMode: 'auto', cacheable: false },
  () => [describeEnvironment(process.platform, getShellName()), ...describeProgram()].join('\n'),
);

/** The screen where the user stops scheduled tasks, too. */
export const nameOfSchedules = (): string => inWindowLanguage({ en: 'Schedules', zh: '定时任务' });

/** What the program does that no tool tells. */
function describeProgram(): string[] {
  const images = inWindowLanguage({ en: 'Settings > Images', zh: '设置 > 图片' });
  const hasImages = getImageGenConfig().providers.some((one) => isImageProviderReady(one, getProviders()));
  return [
    `- Reminders and repeated tasks: the user creates them under ${nameOfSchedules()}. Offer the times and the text.`,
    ...(hasImages ? [] : [`- Generated images: the user first sets up a service under ${images}.`]),
    '- Formulas: LaTeX is not typeset. In answers write `A = P · (1 + r/n)ⁿᵗ`; in notes leave formulas as they are, and write new ones like them.',
  ];
}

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
