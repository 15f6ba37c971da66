/*
 * Writes the section that tells the model where it runs and what it should know of the program
 * itself. The text is put together at each build from the platform, the shell and the current
 * settings, so lines come and go as tools are switched off or picture providers become ready.
 */
import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

import { isImageProviderReady } from '../../../shared/image-provider-links';
import { getShellName } from '../../bash/bash-shell';
import { quoteForShell } from '../../bash/shell-syntax';
import { getDisabledBuiltinTools, getImageGenConfig, getProviders } from '../../settings/config-store';
import { inWindowLanguage } from '../../settings/window-language';
import { withSlashes } from '../../vault/files/vault-path';
import { builtSection } from '../section';

const README = fileURLToPath(new URL('../../README.md', import.meta.url)); // relative to dist/main
/**
 * The path becomes part of a shell command that the model copies, so it is quoted: a folder name
 * with a space would otherwise split it in two.
 */
const READ = `cat ${quoteForShell(withSlashes(README))}`;

export const environmentSection = builtSection(
  { id: 'environment', title: 'Environment', editMode: 'auto', cacheable: false },
  () => [describeEnvironment(process.platform, getShellName()), ...describeProgram()].join('\n'),
);

/** The screen where the user stops scheduled tasks, too. */
export const nameOfSchedules = (): string => inWindowLanguage({ en: 'Schedules', zh: '定时任务' });

/** What the program does that no tool tells. */
function describeProgram(): string[] {
  const images = inWindowLanguage({ en: 'Settings > Images', zh: '设置 > 图片' });
  // One ready provider is enough to drop the hint about setting up a service.
  const hasImages = getImageGenConfig().providers.some((one) => isImageProviderReady(one, getProviders()));
  // The hint tells the model to run cat, which it can do only with the bash tool, and only if the
  // file is there.
  const hasReadme = existsSync(README) && !getDisabledBuiltinTools().includes('bash');
  return [
    ...(hasReadme
      ? [`- Questions about Marigrove, its settings or your model: first \`${READ}\`. Do not guess.`]
      : []),
    '- If asked about privacy: only files are local. Whatever you read or are told is sent to the provider of your model, unless that runs on this computer.',
    `- Reminders and repeated tasks: the user creates them under ${nameOfSchedules()}. Offer the text and the times, repeated ones as cron. Their answers appear in this program's window only, never on a phone.`,
    ...(hasImages ? [] : [`- Generated images: the user first sets up a service under ${images}.`]),
    '- Formulas: LaTeX is not typeset. In answers write `A = P · (1 + r/n)ⁿᵗ`; in notes leave formulas as they are, and write new ones like them.',
  ];
}

/**
 * Takes platform and shell as parameters, so that the test can build the same text and cut it out.
 * For darwin and zsh it gives four lines with macOS as the platform; whatever is neither win32 nor
 * darwin is called Linux.
 */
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
