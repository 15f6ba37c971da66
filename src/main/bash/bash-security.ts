import { resolve, sep } from 'node:path';

import type { BeforeToolCall } from '../../platform/agent';
import type { EventSink } from '../../platform/desktop/types';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { textOr } from '../../shared/values';
import { APP_NAME, appFolders } from '../app-folders';
import { type PendingAnswers, waitForAnswer } from '../ipc/wait-for-answer';
import { getBashYoloMode } from '../settings/config-store';
import { getVaultPath } from '../vault/current-vault';
import { expandHome } from '../vault/files/vault-path';
import { scanQuoteStates, splitOutsideQuotes, withoutQuoting } from './shell-syntax';

const CONFIRM_TIMEOUT_MS = 60_000;
/** Some of the patterns take quadratic time, which would block the window for seconds on a command of 100 KB. */
const MAX_CHECKED_LENGTH = 30_000;
/** The system knows no longer paths. */
const MAX_PATH_LENGTH = 4096;

/** Dangerous commands, whose effect can hardly be undone, at any position in a command line. */
export const DANGEROUS_PATTERNS: readonly RegExp[] = [
  /(?<!--)\brm\s(?:[^;&|\n]*?\s)??(?:-[a-z]*r[a-z]*|--r[a-z]*)/i, // recursive deletion
  /\bsudo\b/i,
  /\b(chmod|chown)\b.*777/i,
  /\b(dd|mkfs|fdisk)\b/i,
  /\b(shred|wipe)\b/i,
  /\bgit\s+(?:-\S+\s+(?:[^-\s]\S*\s+)?)*push\s+(?:.*--force|(?:[^;&|\n]*\s)?(?:-[a-z]*f\b|\+\w))/i,
  /\bnpm\s+(?:-\S+\s+(?:[^-\s]\S*\s+)?)*publish/i,
  /\bdrop\s+(table|database)/i,
  /\btruncate\s+table/i,
];

/** Separators, substitutions and redirections, which let a harmless command do something else. */
export const HIGH_RISK_OPERATORS: readonly string[] = [';', '$(', '`', '>', '<', '\n'];
/** The shell substitutes commands in double quotes too. */
const SUBSTITUTIONS: readonly string[] = ['$(', '`'];

/** Commands that only read or sort what a pipe brings them. */
export const SAFE_PIPE_TARGETS =
  /^(grep|rg|ag|ack|sed|awk|cut|tr|sort|uniq|wc|head|tail|less|more|cat|jq|yq|column|xargs|fmt|fold|expand|unexpand|rev|tac|nl|strings|file|du|df|ls|find|fd|which|whereis|type|tee)\b/i;

export const splitByLogicalOperators = (command: string): string[] =>
  splitOutsideQuotes(command, ['&&', '||']);
export const splitByPipe = (command: string): string[] => splitOutsideQuotes(command, ['|']);

export function findHighRiskOperator(command: string): string | undefined {
  for (const [at, state] of scanQuoteStates(command).entries()) {
    if (state === 'quoted') continue;
    const operators = state === 'outside' ? HIGH_RISK_OPERATORS : SUBSTITUTIONS;
    const found = operators.find((operator) => command.startsWith(operator, at));
    if (found) return found;
  }
  return undefined;
}

export type CommandSafetyResult = { safe: true } | { safe: false; reason: string };

/** Whether a command may run without confirmation. The reason is shown to the person who has to confirm it. */
export function checkCommandSafety(sent: string): CommandSafetyResult {
  const command = sent.trim();
  if (command.length > MAX_CHECKED_LENGTH) {
    return { safe: false, reason: `命令过长（${command.length} 个字符），无法自动检查，需要确认` };
  }
  const plain = withoutQuoting(command);
  for (const pattern of DANGEROUS_PATTERNS) {
    const [found] = pattern.exec(command) ?? pattern.exec(plain) ?? [];
    if (found) return { safe: false, reason: `检测到高危操作: ${found}` };
  }
  const operator = findHighRiskOperator(command)?.replace('\n', '换行');
  if (operator) {
    const reason = `命令包含高风险操作符 "${operator}"（命令替换/重定向/分隔符），需要确认`;
    return { safe: false, reason };
  }
  const piped = splitByLogicalOperators(command).flatMap((part) => splitByPipe(part).slice(1));
  const unsafeTarget = piped.find((stage) => !SAFE_PIPE_TARGETS.test(stage));
  return unsafeTarget ? { safe: false, reason: `管道右侧命令需要确认: ${unsafeTarget}` } : { safe: true };
}

const WORD_ENDS = [' ', '\t', '<', '>', '(', ')', '='];
const COMMAND_ENDS = [';', '&', '|', '\n'];

// Whether a glob in the command matches a folder or something in it: ~/.local/share/M*/settings.key names the key.
function matchesByPattern(command: string, startFolder: string, path: string): boolean {
  const names = path.split(sep);
  let folder = startFolder;
  const pathOf = (word: string) =>
    resolve(folder, expandHome(withoutQuoting(word).replace(/^\$HOME\b/, '~')));
  return splitOutsideQuotes(command, COMMAND_ENDS).some((part) => {
    const words = splitOutsideQuotes(part, WORD_ENDS);
    const found = words.some((word) => {
      const pattern = /[*?[]/.test(word) ? pathOf(word).split(sep) : [];
      return names.every((name, index) => globOf(pattern[index] ?? '').test(name));
    });
    const next = words[0] === 'cd' ? pathOf(words[1] ?? '~') : folder;
    if (next.length <= MAX_PATH_LENGTH) folder = next;
    return found;
  });
}

/** For one name in a path. A leading wildcard matches no hidden file. */
const globOf = (pattern: string): RegExp => {
  const source = pattern
    .replace(/\[[^\]]*\]/g, '?')
    .replace(/[.+^${}()|\\[\]]/g, '\\$&')
    .replaceAll('*', '.*')
    .replaceAll('?', '.');
  return new RegExp(`^${/^[*?[]/.test(pattern) ? '(?!\\.)' : ''}${source}$`, 'is');
};

/** The program's own data folder holds the settings with all keys, so a command that names it always needs approval. */
function checkSecrets(command: string, folder = ''): (CommandSafetyResult & { isSecret: true }) | undefined {
  const text = `${withoutQuoting(command)}\n${folder}`;
  const isNamed = (text: string) => text.toLowerCase().includes(APP_NAME.toLowerCase());
  // A vault may have that name too.
  const isMeant = isNamed(getVaultPath() ? text.replaceAll(getVaultPath(), '') : text);
  if (!isMeant && !matchesByPattern(command, folder, appFolders().data)) return undefined;
  return { safe: false, isSecret: true, reason: `命令涉及应用数据目录（含密钥）: ${appFolders().data}` };
}

/** Lets a risky command run only after the person has approved it in the window. */
export function createBashSecurityHook(
  window: EventSink,
  pendingBashConfirms: PendingAnswers<boolean>,
  signal?: AbortSignal,
): BeforeToolCall {
  return async ({ id: callId, name, args, tool }) => {
    if (name !== 'bash') return undefined;
    const command = textOr(args.command, '');
    const folder = tool.folderOf?.(args);
    const safety = checkSecrets(command, folder) ?? checkCommandSafety(command);
    if (getBashYoloMode() && !('isSecret' in safety)) return undefined;
    if (safety.safe) return undefined;
    const ask = (askedAt?: number) => {
      if (window.isDestroyed()) return;
      const request = { callId, command, reason: safety.reason, folder, askedAt };
      window.send(IPC_CHANNELS.AI_BASH_CONFIRM_REQUEST, request);
    };
    const approved = await waitForAnswer(pendingBashConfirms, callId, {
      ask,
      timeoutMs: CONFIRM_TIMEOUT_MS,
      signal,
    });
    return approved === true ? undefined : { block: true, reason: `命令被用户拒绝: ${command}` };
  };
}
