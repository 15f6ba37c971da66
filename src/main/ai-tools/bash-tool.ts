/*
 * Gives the model a shell that is bound to one ShellSession and one window. The session is handed
 * to executeBashCommand for each command and is also what folderOf consults, so both start from
 * the same state. The text that the model reads is put together once, when the module loads, from
 * the platform that the process runs on. A run limits the timeout, waits for the command and
 * copies the fields of its result into the answer.
 */
import { Type } from 'typebox';

import type { EventSink } from '../../platform/desktop/types';
import { textOr } from '../../shared/values';
import type { ShellSession } from '../bash/bash-session';
import { DEFAULT_TIMEOUT, executeBashCommand, workingFolder } from '../bash/execute-bash-command';
import { onlyReads } from '../bash/only-reads';
import { defineTool, type AgentTool } from './define-tool';

/**
 * Platforms without an entry get the Linux sentence at the end of DESCRIPTION.
 */
const PLATFORMS: Partial<Record<NodeJS.Platform, string>> = {
  win32:
    'Platform: Windows. Unix commands (ls, grep, find, cat) are provided by Git Bash. Prefer forward slashes in paths.',
  darwin: 'Platform: macOS (bash/zsh).',
};

/**
 * Elsewhere DESCRIPTION falls back to `xdg-open`.
 */
const OPENERS: Partial<Record<NodeJS.Platform, string>> = { win32: 'start', darwin: 'open' };

/**
 * The times in this text are typed out, not taken from DEFAULT_TIMEOUT, so a change of that
 * constant has to be repeated here and in the description of `timeout`.
 */
const DESCRIPTION = `Run a shell command in the vault directory: file operations, git, npm, python, scripts.

- Each command runs in a new shell. Only the folder (\`cd\`) and plain values (\`export NAME=value\`) carry over to later calls in the same chat; put \`source …/activate\` and \`export PATH=…:$PATH\` before each command that needs them, with \`&&\`. Use \`cwd\` only for a one-off working folder, relative to the vault root.
- On a non-zero exit code, read the error output, find the cause and retry with a focused fix; never run the same failing command again. Usual causes: wrong path, command not found, permission denied, missing dependency.
- Only non-interactive commands (no vim, no top, no password prompts).
- Large outputs are truncated: prefer narrower commands. Read a stored output in parts, e.g. \`sed -n '1,300p' FILE\`.
- Commands that take longer than 120s go to the background; fetch their results with check_task. The window tells the user when they end. Start servers, and what takes over 10 minutes, with \`&\`.
- Open files and pages for the user with \`${OPENERS[process.platform] ?? 'xdg-open'}\`. Programs started in another way end with Marigrove.
- The window asks the user before a command deletes, so don't ask for that yourself. It also asks at \`;\`, line breaks, \`$(…)\`, \`<\` and \`>\`: join commands with \`&&\`. Before you change or move many notes, ask.
- Copy pictures and films before you write over them: not all are backed up, and nothing outside the vault is. To gather files use \`mv -n\`, which skips existing names.
- Add lines to a note with edit_file, not \`>>\`. After renaming one, wait for the result before you change the links to it.
- Conversations and backups lie in \`.marigrove\`, which \`find\` and \`grep -r\` skip unless you name it. What a command deletes there comes back, unless it names the path. Only a command that does nothing else may delete backups.

${PLATFORMS[process.platform] ?? 'Platform: Linux (bash).'}`;

/** Runs commands in the shell session of one conversation and streams their output to the window. */
export const createBashTool = (window: EventSink, session: ShellSession): AgentTool => ({
  // Worked out anew for each call, because the session's folder may have changed since the tool
  // was made.
  folderOf: ({ cwd }) => workingFolder(textOr(cwd, ''), session),
  // callFrom uses this when it forks a tool; one without `fork` is passed on as it is. The new
  // tool holds the forked session but still writes to the same window.
  fork: () => createBashTool(window, session.fork()),
  ...defineTool({
    name: 'bash',
    label: 'Execute Command',
    description: DESCRIPTION,
    parameters: Type.Object({
      command: Type.String({ description: 'The bash command to execute' }),
      timeout: Type.Optional(
        Type.Number({
          default: DEFAULT_TIMEOUT,
          description:
            'Hard timeout in seconds (default 600, max 600). Commands still auto-background after 120s.',
        }),
      ),
      cwd: Type.Optional(Type.String({ description: 'Working directory relative to vault root' })),
    }),
    // Judged by the command alone: neither `cwd` nor `timeout` plays a part.
    isHarmless: ({ command }) => onlyReads(command),
    failsCall: true,
    async run({ command, timeout, cwd }, signal, toolCallId) {
      // A missing timeout or 0 becomes the default, and anything else is held between 1 and
      // DEFAULT_TIMEOUT. With the 600 that the schema names, 5000 gives 600 and -3 gives 1.
      const result = await executeBashCommand({
        command,
        timeout: Math.min(Math.max(timeout || DEFAULT_TIMEOUT, 1), DEFAULT_TIMEOUT),
        cwd,
        sender: window,
        toolCallId,
        signal,
        session,
      });
      // A non-zero exit code is returned as a field beside the output, so the model can read the
      // error text with it. Empty outputs become undefined, which JSON leaves out.
      return {
        exitCode: result.exitCode,
        timedOut: result.timedOut,
        stalled: result.stalled,
        backgrounded: result.backgrounded,
        taskId: result.taskId,
        stdout: result.stdout || undefined,
        stderr: result.stderr || undefined,
      };
    },
  }),
});
