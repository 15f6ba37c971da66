import { log } from '../logging/logger';

const logger = log.scope('bash-session');

const CONTROL = String.fromCharCode(1);
const CWD_MARKER_BEGIN = `${CONTROL}__MG_CWD__`;
const CWD_MARKER_END = CONTROL;
const CWD_MARKER_RE = new RegExp(`${CWD_MARKER_BEGIN}([^]*?)${CWD_MARKER_END}`, 'g');

const EXPORTS = /\bexport\s+([A-Za-z_]\w*)=(?:"([^"]*)"|'([^']*)'|([^\s;&|]+))/g;

/**
 * Every command gets a shell of its own; what one conversation's commands share is kept here. So a command that hangs
 * or leaves with `exit` spoils nothing for the next one.
 */
export class ShellSession {
  readonly state: { cwd: string; customEnv: Record<string, string> };

  constructor(cwd: string) {
    this.state = { cwd, customEnv: {} };
  }

  /**
   * Lets the shell say at the end which folder it is in. On lines of their own, or they would become part of a text
   * that the command gives to a program; and the command's own exit code remains the shell's.
   */
  wrapCommand(command: string): string {
    const pwd = process.platform === 'win32' ? 'pwd -W' : 'pwd';
    return [
      command.endsWith('\n') ? command.slice(0, -1) : command,
      '__mg_exit=$?',
      `printf '${CWD_MARKER_BEGIN}%s${CWD_MARKER_END}' "$(${pwd})"`,
      'exit $__mg_exit',
    ].join('\n');
  }

  /** Takes the folder out of a command's output. The last one counts: a file that was shown may hold another. */
  extractCwd(output: string): { cwd: string | null; cleaned: string } {
    const last = [...output.matchAll(CWD_MARKER_RE)].at(-1);
    if (!last) return { cwd: null, cleaned: output };
    return { cwd: last[1]?.trim() || null, cleaned: output.replace(CWD_MARKER_RE, '').replace(/\n+$/, '') };
  }

  /** Remembers the variables that a command exports, unless only the shell can tell their value. */
  applyExports(command: string): void {
    for (const [, name = '', ...values] of command.matchAll(EXPORTS)) {
      const value = values.find((one) => one !== undefined) ?? '';
      const isKnown = !/[$`]/.test(value);
      if (isKnown) this.state.customEnv[name] = value;
      logger.debug(isKnown ? 'tracked export:' : 'skipped export:', name);
    }
  }

  setCwd(cwd: string): void {
    if (cwd) this.state.cwd = cwd;
  }
}

const sessions = new Map<string, ShellSession>();
const keyOf = (sessionKey: string | undefined): string => sessionKey || '__default__';

/** The shell of a conversation, which stays where it is when it exists already. */
export function getShellSession(sessionKey: string | undefined, initialCwd: string): ShellSession {
  const key = keyOf(sessionKey);
  const existing = sessions.get(key);
  if (existing) return existing;
  const session = new ShellSession(initialCwd);
  sessions.set(key, session);
  logger.debug(`created shell session: ${key} cwd=${initialCwd}`);
  return session;
}

export function disposeShellSession(sessionKey: string | undefined): void {
  sessions.delete(keyOf(sessionKey));
}
