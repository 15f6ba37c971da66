import type { BeforeToolCall } from '../../platform/agent';
import type { EventSink } from '../../platform/desktop/types';
import { FAILURES, textOf } from '../../shared/failures';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Language } from '../../shared/types/settings';
import { textOr } from '../../shared/values';
import { type PendingAnswers, waitForAnswer } from '../ipc/wait-for-answer';
import { getBashYoloMode } from '../settings/config-store';
import { whyAlwaysAsk } from './always-asks';
import { scanQuoteStates, splitOutsideQuotes, WITHOUT_EFFECT, withoutQuoting } from './shell-syntax';
import { describeCall, whyWrittenAsks } from './written-call';

const CONFIRM_TIMEOUT_MS = 60_000;
/** Some of the patterns take quadratic time, which would block the window for seconds on a command of 100 KB. */
const MAX_CHECKED_LENGTH = 30_000;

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
  // Deletion in every form, also as in "xargs rm" and "rsync --delete": there is no trash from which it comes back.
  /(?<![-.\w])rm(?![-.\w/])/i,
  /\bunlink/i,
  /(?<=\s-?)-delete/i,
  /\bgit\s+(?:-\S+\s+(?:[^-\s]\S*\s+)?)*clean\b/i,
  /\bos\.remove|\brmtree\b|\brm(?:dir)?Sync\b|--remove-files\b/i, // scripts in the command line do it as well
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
  const harmless = new Set(
    [...command.matchAll(WITHOUT_EFFECT)].map(({ 0: text, index }) => index + text.indexOf('>')),
  );
  for (const [at, state] of scanQuoteStates(command).entries()) {
    if (state === 'quoted' || harmless.has(at)) continue;
    const operators = state === 'outside' ? HIGH_RISK_OPERATORS : SUBSTITUTIONS;
    const found = operators.find((operator) => command.startsWith(operator, at));
    if (found) return found;
  }
  return undefined;
}

type Translations = Record<Language, string>;
export type CommandSafetyResult =
  | { safe: true }
  | { safe: false; reason: string; translations: Translations };

const unsafe = (translations: Translations): CommandSafetyResult => ({
  safe: false,
  reason: translations.zh,
  translations,
});

/** Whether a command may run without confirmation. The reason is shown to the person who has to confirm it. */
export function checkCommandSafety(sent: string): CommandSafetyResult {
  const command = sent.trim();
  if (command.length > MAX_CHECKED_LENGTH) {
    return unsafe({
      en: `This command is too long to be checked (${command.length} characters). Read it before you allow it.`,
      zh: `命令过长（${command.length} 个字符），无法自动检查。请先看清内容再允许。`,
    });
  }
  const danger = findDanger(command);
  if (danger) return unsafe(danger);
  const operator = findHighRiskOperator(command);
  if (operator) {
    const sign = { en: operator.replace('\n', 'line break'), zh: operator.replace('\n', '换行') };
    return unsafe({
      en: `This command contains "${sign.en}", which can start another command or write to a file. Read it before you allow it.`,
      zh: `命令包含高风险操作符 "${sign.zh}"（命令替换/重定向/分隔符），需要确认`,
    });
  }
  const piped = splitByLogicalOperators(command).flatMap((part) => splitByPipe(part).slice(1));
  const unsafeTarget = piped.find((stage) => !SAFE_PIPE_TARGETS.test(stage));
  if (unsafeTarget === undefined) return { safe: true };
  return unsafe({
    en: `The command after the pipe needs your consent: ${unsafeTarget}`,
    zh: `管道右侧命令需要确认: ${unsafeTarget}`,
  });
}

function findDanger(command: string): Translations | undefined {
  const plain = withoutQuoting(command);
  for (const pattern of DANGEROUS_PATTERNS) {
    const [found] = pattern.exec(command) ?? pattern.exec(plain) ?? [];
    if (!found) continue;
    return { en: `This command can do lasting damage: ${found}`, zh: `检测到高危操作: ${found}` };
  }
  return undefined;
}

function checkBash(command: string, folder: string | undefined): CommandSafetyResult {
  const reason = whyAlwaysAsk(command, folder);
  if (reason) return unsafe(reason);
  return getBashYoloMode() ? { safe: true } : checkCommandSafety(command);
}

/** Lets a risky command, and what a model has only written as text, run only after the person has approved it in the window. */
export function createBashSecurityHook(
  window: EventSink,
  pendingBashConfirms: PendingAnswers<boolean>,
  { id: conversationId, question }: { id?: string; question: string },
  signal?: AbortSignal,
): BeforeToolCall {
  return async ({ id: callId, name, args, tool, isWritten }) => {
    const isBash = name === 'bash';
    const command = isBash ? textOr(args.command, '') : describeCall(name, args);
    const folder = tool.folderOf?.(args);
    const own: CommandSafetyResult = isBash ? checkBash(command, folder) : { safe: true };
    const isDoubtful = isWritten && !(own.safe && (await tool.isHarmless?.(args, question)));
    const safety = isDoubtful ? unsafe(whyWrittenAsks(own.safe ? undefined : own.translations)) : own;
    if (safety.safe) return undefined;
    const ask = (askedAt?: number) => {
      if (window.isDestroyed()) return;
      const { reason, translations } = safety;
      const isAction = isBash ? undefined : true;
      const request = {
        callId,
        conversationId,
        command,
        isAction,
        reason,
        translations,
        folder,
        askedAt,
      };
      window.send(IPC_CHANNELS.AI_BASH_CONFIRM_REQUEST, request);
    };
    const approved = await waitForAnswer(pendingBashConfirms, callId, {
      ask,
      timeoutMs: CONFIRM_TIMEOUT_MS,
      signal,
    });
    if (approved === true) return undefined;
    const unanswered = signal?.aborted ? FAILURES.stoppedBeforeConsent : FAILURES.personSilent;
    const refused = approved === false ? FAILURES.personRefused : unanswered;
    const decision = (pendingBashConfirms ? refused : FAILURES.nobodyToConsent).text;
    const toTell = isDoubtful ? ' Tell the user that it was not done.' : '';
    const reason = `${decision}${toTell} It needs consent for this reason: ${safety.translations.en}`;
    return {
      block: true,
      reason: textOf(FAILURES.commandRefused, { command: isBash ? command : name, reason }),
    };
  };
}
