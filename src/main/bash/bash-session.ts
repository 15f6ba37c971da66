import { endsWithin } from '../../shared/wait-at-most';
import { log } from '../logging/logger';
import { extractCwd, printCwdMarker } from './cwd-marker';
import { quoteForShell, splitCommands, withoutHereDocuments, withoutSubshells } from './shell-syntax';

const logger = log.scope('bash-session');

const MAX_WAIT_MS = 3000;

const EXPORT = /^(?:(?:then|do|else|[{!])\s+)*export(?=\s)/;
const ASSIGNMENTS = /\s+([A-Za-z_]\w*)=(?:"([^"]*)"|'([^']*)'|([^\s"']+))(?=\s|$)/gy;

/** What is written after these may become a part of the command: a here-document without its end word goes on. */
const TAKES_NEXT_LINES = /<<|\\\s*$/;

/**
 * The working directory and environment variables that the commands of one conversation share. Each command runs in a
 * new shell process, so that one that hangs or calls `exit` does not affect the next.
 */
export class ShellSession {
  readonly state: { cwd: string; customEnv: Record<string, string> };
  /** What the agent has to know of commands that were stopped; it is told with the next question. */
  private lateNotices: Promise<string>[] = [];
  isOfSubagent = false;

  /** `onCwdChange` stores the working directory with the conversation. */
  constructor(
    cwd: string,
    private readonly onCwdChange: (cwd: string) => void = () => {},
  ) {
    this.state = { cwd, customEnv: {} };
  }

  /** A shell for a sub-agent: it starts in the same place, and neither of the two moves the other. */
  fork(): ShellSession {
    const copy = new ShellSession(this.state.cwd);
    Object.assign(copy.state.customEnv, this.state.customEnv);
    copy.lateNotices = this.lateNotices;
    copy.isOfSubagent = true;
    return copy;
  }

  /**
   * Appends commands that print the working directory and keep the exit code. They stand on lines of their own, or they
   * would become part of a here-document at the end of the command.
   */
  wrapCommand(command: string): string {
    const pwd = process.platform === 'win32' ? 'pwd -W' : 'pwd';
    return [
      TAKES_NEXT_LINES.test(command) ? `eval ${quoteForShell(` ${command}`)}` : command.replace(/\n$/, ''),
      '__mg_exit=$?',
      printCwdMarker(pwd),
      'exit $__mg_exit',
    ].join('\n');
  }

  /** The output without working directory markers, and the directory that the last one names. */
  extractCwd(output: string): { cwd: string | null; cleaned: string } {
    return extractCwd(output);
  }

  /**
   * Remembers exported environment variables, except those whose value only the shell can work out. An "export" in
   * quotes, in a subshell or in a text that is written to a file does not count.
   */
  applyExports(command: string): void {
    const commands = splitCommands(withoutSubshells(withoutHereDocuments(command)));
    for (const [, name = '', ...values] of commands.flatMap(assignmentsOf)) {
      const value = values.find((one) => one !== undefined) ?? '';
      const isKnown = !/[$`]/.test(value);
      if (isKnown) this.state.customEnv[name] = value;
      logger.debug(isKnown ? 'tracked export:' : 'skipped export:', name);
    }
  }

  addLateNotice(notice: Promise<string>): void {
    this.lateNotices.push(notice);
  }

  /** A command that was stopped ends soon, and is waited for. What comes later is told with the question after this one. */
  async takeLateNotices(): Promise<string> {
    const notices = this.lateNotices.splice(0);
    await endsWithin(MAX_WAIT_MS, Promise.all(notices));
    const texts = await Promise.all(notices.map((notice) => Promise.race([notice, Promise.resolve()])));
    this.lateNotices.push(...notices.filter((_, index) => texts[index] === undefined));
    return texts.filter(Boolean).join('\n');
  }

  setCwd(cwd: string): void {
    if (!cwd || cwd === this.state.cwd) return;
    this.state.cwd = cwd;
    this.onCwdChange(cwd);
  }
}

function assignmentsOf(command: string): RegExpExecArray[] {
  const [word] = EXPORT.exec(command) ?? [];
  return word ? [...command.slice(word.length).matchAll(ASSIGNMENTS)] : [];
}

const sessions = new Map<string, ShellSession>();
const keyOf = (sessionKey: string | undefined): string => sessionKey || '__default__';

/** Returns the shell session of a conversation. `initialCwd` only applies when it is created. */
export function getShellSession(
  sessionKey: string | undefined,
  initialCwd: string,
  onCwdChange?: (cwd: string) => void,
): ShellSession {
  const key = keyOf(sessionKey);
  const existing = sessions.get(key);
  if (existing) return existing;
  const session = new ShellSession(initialCwd, onCwdChange);
  sessions.set(key, session);
  logger.debug(`created shell session: ${key} cwd=${initialCwd}`);
  return session;
}

/** What the agent has to know of commands of this conversation that were stopped. */
export const takeLateNotices = async (sessionKey: string | undefined): Promise<string> =>
  (await sessions.get(keyOf(sessionKey))?.takeLateNotices()) ?? '';

export function disposeShellSession(sessionKey: string | undefined): void {
  sessions.delete(keyOf(sessionKey));
}

/** For a change of the vault, whose new shell sessions must start in its own folder. */
export const disposeAllShellSessions = (): void => sessions.clear();
