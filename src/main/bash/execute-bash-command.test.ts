/*
 * Runs real shell commands through the bash tool, and in some tests through the functions beneath
 * it, then checks the answer, the events sent to the window and the processes that are left. A
 * test begins with a new vault folder, a session that starts there and an emptied event list.
 * Within one test the calls of `run` share that session, so a cd or an export changes what later
 * ones see, and their order counts. For the background tests, fake timers carry a running command
 * past two minutes, after which its result is fetched in real time.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Writable } from 'node:stream';
import { setTimeout as delay } from 'node:timers/promises';

import { beforeEach, expect, test, vi } from 'vitest';

import { bundleForNode } from '../../../tests/support/bundle-for-node';
import type { DesktopWindow, EventSink } from '../../platform/desktop/types';
import { applyCarriageReturns } from '../../shared/carriage-returns';
import { COMMAND_ENDED } from '../../shared/internal-channels';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { createBashTool } from '../ai-tools/bash-tool';
import { checkTaskTool } from '../ai-tools/check-task-tool';
import type { AgentTool } from '../ai-tools/define-tool';
import { setMainWindow } from '../ipc/main-window';
import { setVaultPath } from '../vault/current-vault';
import { backgroundTaskManager } from './background-tasks';
import { ShellSession } from './bash-session';
import { buildTruncatedOutput, CommandOutput } from './command-output';
import { executeBashCommand } from './execute-bash-command';
import { killAllCommands, startCommand } from './running-command';

vi.setConfig({ testTimeout: 30_000 });

let vault = '';
let session: ShellSession;
const events: unknown[][] = [];
const window: EventSink = {
  send: (channel, ...payload) => events.push([channel, ...payload]),
  sendGrowing: () => {},
  isDestroyed: () => false,
};

beforeEach(() => {
  vault = realpathSync(mkdtempSync(join(tmpdir(), 'vault-')));
  mkdirSync(join(vault, 'sub folder'));
  setVaultPath(vault);
  session = new ShellSession(vault);
  events.length = 0;
});

async function call(tool: AgentTool, params: Record<string, unknown>, signal?: AbortSignal) {
  const { content } = await tool.execute('call_1', params, signal);
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}
const run = (command: string, more: object = {}, signal?: AbortSignal) =>
  call(createBashTool(window, session), { command, ...more }, signal);

/**
 * Signal 0 is not delivered: it asks whether the process exists, and process.kill throws when it
 * does not.
 */
const isAlive = (pid: number): boolean => {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

/** A killed process remains as a zombie until the system has reaped it, which may take a second. */
const untilGone = (pid: number) => vi.waitFor(() => expect(isAlive(pid)).toBe(false), 10_000);

const ended = { timedOut: false, stalled: false, backgrounded: false };

test('a command answers with its output and its own exit code', async () => {
  // `(exit 3)` sets the status in a subshell, so the lines that wrapCommand appends still run and
  // pass the 3 on. With `exit 4` below, the shell ends before it reaches them, and its own exit
  // code counts.
  expect(await run('echo out; echo err >&2; (exit 3)')).toEqual({
    exitCode: 3,
    ...ended,
    stdout: 'out\nerr',
  });
  expect(await run('true')).toEqual({ exitCode: 0, ...ended });
  expect(await run('cat <<END\nline\n\nEND')).toEqual({ exitCode: 0, ...ended, stdout: 'line' });
  expect(await run('exit 4')).toEqual({ exitCode: 4, ...ended });
  expect(await run('x\0')).toMatchObject({ exitCode: -1, stderr: expect.stringContaining('null bytes') });
});

test('a text without its end word is written to its file as it is', async () => {
  // The END after a space is not the end word, so the here-document runs to the end of its input.
  // Through eval that input is the command alone; otherwise the lines appended by wrapCommand
  // would land in a.md.
  expect(await run("cat > a.md <<'END'\nIt's $HOME\n END")).toMatchObject({ exitCode: 0 });
  expect(readFileSync(join(vault, 'a.md'), 'utf8')).toBe("It's $HOME\n END\n");
  expect((await run('cd "sub folder"; echo a \\')).stdout).toMatch(/^a/);
  expect((await run('pwd')).stdout).toBe(join(vault, 'sub folder'));
});

test('the working directory and exported variables stay for the next command of a conversation', async () => {
  // C is skipped for its $ and D for want of an export, so the next command prints 1, two words
  // and two empty values.
  await run('cd "sub folder" && export A=1 && export B="two words" && export C=$A-$A; D=4');
  expect(await run('pwd; echo "$A/$B/$C/$D"')).toMatchObject({
    stdout: `${vault}/sub folder\n1/two words//`,
  });
  // A cwd argument counts for one command: neither it nor the `cd /` moves the session, so the
  // next pwd is in the sub folder again.
  expect(await run('pwd; cd /', { cwd: '.' })).toMatchObject({ stdout: vault });
  expect(await run('pwd')).toMatchObject({ stdout: `${vault}/sub folder` });
  // A working directory marker in printed text does not change the session.
  await run(`printf '\\001__MG_CWD__/\\001'`);
  expect(session.state.cwd).toBe(`${vault}/sub folder`);
});

test.runIf(process.platform !== 'win32')(
  'in a vault behind a symbolic link `pwd` prints paths that the file tools accept',
  async () => {
    const link = join(mkdtempSync(join(tmpdir(), 'home-')), 'Notes');
    symlinkSync(vault, link);
    setVaultPath(link);
    session = new ShellSession(link);
    expect((await run('pwd && cd "sub folder"')).stdout).toBe(link);
    expect((await run('pwd')).stdout).toBe(join(link, 'sub folder'));
  },
);

test('a command never runs in another folder than the one that was meant', async () => {
  // The bait: an `rm -f *.md` that fell back to the vault would delete this file.
  writeFileSync(join(vault, 'keep.md'), '');
  const refused = (folder: string) => ({
    exitCode: -1,
    stderr: expect.stringContaining(`The working folder does not exist: ${folder}. The command was not run.`),
  });
  expect(await run('rm -f *.md', { cwd: 'misspelt' })).toMatchObject(refused(join(vault, 'misspelt')));
  expect(await run('rm -f *.md', { cwd: '~/gone' })).toMatchObject(refused(join(homedir(), 'gone')));
  expect(await run('pwd', { cwd: '~' })).toMatchObject({ stdout: realpathSync(homedir()) });

  await run('mkdir drafts && cd drafts');
  rmSync(join(vault, 'drafts'), { recursive: true });
  expect(await run('rm -f *.md')).toMatchObject(refused(join(vault, 'drafts')));
  expect(await run('pwd')).toMatchObject({ stdout: vault });
  expect(existsSync(join(vault, 'keep.md'))).toBe(true);
});

test('the answer says where the shell is when it could not follow a command', async () => {
  const notice = `[The shell is still in ${vault}]`;
  // Both commands end before the marker is printed, one at its time limit, the other by its own
  // exit, so the session does not learn of the cd. In the second, extractCwd finds no marker and
  // leaves the line feed of pwd in place, hence three of them before the notice.
  expect(await run('cd "sub folder" && sleep 60', { timeout: 0.3 })).toMatchObject({ stdout: notice });
  expect(await run('cd "sub folder"; pwd; exit')).toMatchObject({
    stdout: `${vault}/sub folder\n\n\n${notice}`,
  });
  expect(await run('pwd')).toMatchObject({ stdout: vault });
});

test('a sub-agent has a shell of its own that starts where the one of its parent is', async () => {
  await run('cd "sub folder"; export NAME=Ada');
  const tool = createBashTool(window, session).fork!();
  expect(await call(tool, { command: 'echo $NAME; pwd; cd /' })).toMatchObject({
    stdout: `Ada\n${vault}/sub folder`,
  });
  expect(await run('pwd')).toMatchObject({ stdout: `${vault}/sub folder` });
});

test('the window sees the output while the command runs, with letters whole and without colours', async () => {
  const stop = new AbortController();
  // The octal bytes 345, 255 and 227 together are 字 in UTF-8. The first comes 0.2 seconds early,
  // longer than the 50 ms between two sends, so decoding piece by piece would show a broken
  // letter. The last sleep keeps the command running while the event is checked.
  const command = String.raw`printf '\345'; sleep 0.2; printf '\255\227 \033[31mred\033[0m\r\n'; sleep 60`;
  const running = run(command, {}, stop.signal);
  await vi.waitFor(() => expect(events).toHaveLength(1), 10_000);
  const chunk = { callId: 'call_1', data: '字 red\n', stream: 'stdout' };
  expect(events).toEqual([[IPC_CHANNELS.AI_BASH_OUTPUT_STREAM, chunk]]);
  stop.abort();
  await running;
});

test('a command ends with all it started when its time is up or its run is stopped', async () => {
  const late = await run('sleep 60 & echo $!; wait', { timeout: 0.1 });
  expect(late).toEqual({ exitCode: null, ...ended, timedOut: true, stdout: expect.any(String) });
  await untilGone(Number(late.stdout));

  const stop = new AbortController();
  const running = run('sleep 60 & echo $!; wait', {}, stop.signal);
  // The first event is the process id printed by the run above. Aborting before the second arrives
  // could leave no id to check.
  await vi.waitFor(() => expect(events).toHaveLength(2), 10_000);
  stop.abort();
  const stopped = await running;
  expect(stopped).toEqual({ exitCode: null, ...ended, stdout: expect.any(String) });
  await untilGone(Number(stopped.stdout));
  expect(await run('echo never', {}, stop.signal)).toEqual({ exitCode: null, ...ended });
});

const NODE_DETACHED = `const { pid } = require("child_process").spawn("sleep", ["60"], { detached: true }); console.log(pid)`;
const PYTHON_SESSION = `import subprocess as s; p = s.Popen(["sleep", "60"], start_new_session=True); print(p.pid, flush=True); p.wait()`;

// These commands move a sleep out of the process group of the shell, into a new group or a new
// session, so a signal to the shell's group would miss it. The last one also ignores TERM, which
// its children inherit. The `:` is there because some shells replace themselves with their last
// command; with it, sh and sleep stay two processes.
test.runIf(process.platform === 'linux').each([
  `timeout 60 sh -c 'echo $$; sleep 60; :'`,
  `setsid -w sh -c 'echo $$; sleep 60; :'`,
  `(setsid sh -c 'echo $$; sleep 60; :' &); sleep 60`, // has lost its parent
  `set -m; timeout 60 sleep 60 & echo $!; wait`,
  `"${process.execPath}" -e '${NODE_DETACHED}'`,
  `python3 -c '${PYTHON_SESSION}'`,
  `timeout 60 sh -c 'trap "" TERM; echo $$; sleep 60; sleep 60'`,
])('a stopped command ends with its processes in other groups: %s', async (command) => {
  const stop = new AbortController();
  const running = run(command, {}, stop.signal);
  await vi.waitFor(() => expect(events).not.toEqual([]), 10_000);
  stop.abort();
  await untilGone(parseInt((await running).stdout));
});

test('a command that ignores the signal to end is killed', async () => {
  // An ignored signal stays ignored in child processes, so TERM does not end the sleep either, and
  // KILL has to follow.
  const late = await run("(trap '' TERM; sleep 60) & echo $!; wait", { timeout: 0.3 });
  await untilGone(Number(late.stdout));
});

test.each([0.9, 0.1])(
  'a command ends with its shell; a server that it left running, and that prints every %d s, goes on',
  async (seconds) => {
    const start = Date.now();
    // The loop inherits the output of the command, which therefore does not close when the shell
    // exits. Waiting for its end would last as long as the server.
    const server = `(trap '' HUP; while sleep ${seconds}; do echo tick; done)`;
    const { stdout, exitCode } = await run(`${server} & echo $!`);
    expect(exitCode).toBe(0);
    expect(Date.now() - start).toBeLessThan(10_000);
    // Time for at least one more tick, even at 0.9 seconds. Were the pipe closed by now, writing
    // to it would end the loop.
    await delay(2000);
    const pid = parseInt(stdout);
    expect(isAlive(pid)).toBe(true);
    process.kill(pid);
  },
);

test.each([String.raw`\r`, String.raw`\033[2K\033[1G`])(
  'a progress bar that begins its line anew with %s is one line, for the agent and in the window',
  async (begin) => {
    // Each `Loading` is overwritten from the first column, which leaves done and half. The agent's
    // text drops the last carriage return, while the window gets it and has to apply it, as
    // applyCarriageReturns does here.
    const command = String.raw`for i in 1 2 3; do printf "${begin}Loading $i%%"; done; printf "${begin}done\r\n"; printf 'half\r'`;
    expect(await run(command)).toMatchObject({ stdout: 'done\nhalf' });
    const data = events.map(([, chunk]) => (chunk as { data: string }).data).join('');
    expect(applyCarriageReturns(data)).toBe('done\nhalf\r');
  },
);

test('what only reads tells of lines that end with a carriage return, and how to see them', async () => {
  // As on a terminal, a carriage return lets the next record overwrite the one before, so of
  // old.csv just c;3 is left, and the notice appears. In new.csv a line feed follows, so nothing
  // is lost and no notice is needed.
  writeFileSync(join(vault, 'old.csv'), 'a;1\rb;2\rc;3\r');
  writeFileSync(join(vault, 'new.csv'), 'a;1\r\nb;2\r\n');
  expect((await run('cat old.csv')).stdout).toMatch(/^c;3\n\n\[Text .+ \| tr '\\r' '\\n'\]$/);
  expect((await run("cat old.csv | tr '\\r' '\\n'")).stdout).toBe('a;1\nb;2\nc;3');
  expect((await run('cat new.csv')).stdout).toBe('a;1\nb;2');
});

test('a command that prints for ever stays bounded', async () => {
  const { stdout } = await executeBashCommand({
    command: 'yes 一二三',
    timeout: 1,
    sender: window,
    toolCallId: '1',
  });
  expect(stdout.length).toBeLessThan(1_100_000);
  // One send every 50 ms makes about 20 events in the one second.
  expect(events.length).toBeLessThan(30);

  const long = await executeBashCommand({
    command: 'head -c 2000000 /dev/zero | tr "\\0" x; echo; echo end',
    timeout: 10,
  });
  expect(long.stdout).toMatch(
    /^\[输出已截断: 总计 1953KB, 仅保留最后 512KB\]\n\[提示: 使用更精确的命令缩小输出范围\]\n\nx+\nend\n$/,
  );
});

/** Runs a command for longer than the two minutes after which it moves to the background, with fake timers. */
async function runForLong(command: string, more: object = {}) {
  backgroundTaskManager.setSender(window);
  // Just these two functions are faked, so the child process runs in real time while the two
  // minutes pass in a moment. The command must therefore take a little real time, as `sleep 0.3`
  // does, or it could end before the jump. The caller goes back to real timers afterwards.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const running = run(command, more);
  await vi.advanceTimersByTimeAsync(120_000);
  return running;
}

test('the end of a long output is kept, in however large pieces it comes', async () => {
  const command = 'seq 1 300000; sleep 0.1';
  const { stdout } = await executeBashCommand({ command, timeout: 10, session });
  const kept = stdout.split('\n').filter((line) => /^\d+$/.test(line));
  // The numbers make 1,988,895 characters. The last 512 KB of them hold about 74,900 lines of
  // seven characters. Dropping one huge chunk whole would leave far fewer.
  expect(kept.length).toBeGreaterThan(60_000);
  expect(kept.at(-1)).toBe('300000');
});

test('an error after a long output stands at its end', async () => {
  const { stdout } = await executeBashCommand({ command: 'seq 1 90000; echo failed >&2', timeout: 10 });
  expect(stdout.slice(-13)).toBe('90000\nfailed\n');
});

test('the end of a long output begins with a whole character', () => {
  const output = new CommandOutput('', undefined);
  // A 🌿 takes two UTF-16 units, and the x before them makes each pair begin at an odd index. A cut
  // at an even index would thus leave half a character, which the pattern below does not accept.
  output.add(`x${'🌿'.repeat(600_000)}`, 'stdout');
  output.close();
  expect(buildTruncatedOutput(output)).toMatch(/\n\n🌿+$/u);
});

test('a long command goes on in the background, where its output can be fetched', async () => {
  const { taskId, ...answer } = await runForLong('sleep 0.3; echo done; exit 5');
  vi.useRealTimers();
  const hint = `[Command moved to background. Call check_task({ task_id: "${taskId}" }) to wait for the result.]`;
  expect(answer).toEqual({ exitCode: null, ...ended, backgrounded: true, stdout: hint });
  expect(taskId).toMatch(/^bg-[0-9a-f]{8}$/);

  const state = { taskId, status: 'running', exitCode: null, elapsed: expect.any(Number) };
  expect(await call(checkTaskTool, { task_id: taskId, block: false })).toEqual({
    ...state,
    outputPreview: '',
  });
  const result = await call(checkTaskTool, { task_id: taskId });
  expect(result).toEqual({
    ...state,
    retrievalStatus: 'completed',
    status: 'failed',
    exitCode: 5,
    command: 'sleep 0.3; echo done; exit 5',
    totalBytes: 5,
    truncated: 'done\n',
    output: 'done\n',
  });
  const completion = { taskId, toolCallId: 'call_1', status: 'failed', exitCode: 5, output: 'done\n' };
  expect(events.at(-1)).toEqual([IPC_CHANNELS.TASK_COMPLETED, completion]);
  expect(backgroundTaskManager.kill(taskId)).toBe(false);

  const told: unknown[] = [];
  setMainWindow({ sendWhenHeard: (...event: unknown[]) => told.push(event) } as unknown as DesktopWindow);
  const other = await runForLong('sleep 0.3; echo done');
  vi.useRealTimers();
  expect(await call(checkTaskTool, { task_id: other.taskId })).toMatchObject({
    output: 'done\n',
    exitCode: 0,
  });
  expect(JSON.stringify(events)).not.toContain('__MG_CWD__');
  expect(told).toEqual([]); // the agent was waiting

  // Nobody calls check_task while this one runs, so the main window is told of its end.
  await runForLong('sleep 0.3; echo done');
  vi.useRealTimers();
  await vi.waitFor(() => expect(told).toHaveLength(1), 20_000);
  const notice = { command: 'sleep 0.3; echo done', outcome: 'completed' };
  expect(told).toEqual([[COMMAND_ENDED, notice]]);
  const task = 'sleep 12 > /dev/null &';
  // The sleep 12 in this command ends as well, but its sleep 60 goes on, so no notice comes of it.
  // The second notice belongs to the command below, and killAllCommands then ends the rest without
  // a further one.
  await run(`${task} sleep 60 > /dev/null &`); // goes on
  await run(task);
  await vi.waitFor(() => expect(told).toHaveLength(2), 20_000);
  expect(told.at(-1)).toEqual([COMMAND_ENDED, { command: task, outcome: 'ended' }]);
  await killAllCommands();
  await delay(100);
  expect(told).toHaveLength(2);
});

test('a background command ends at its limit, by hand, or with the program', async () => {
  const late = await runForLong('sleep 60', { timeout: 121 });
  // This comes before the return to real timers, because the limit was set on the fake clock. The
  // command moved to the background at 120 seconds, so the jump passes its limit of 121.
  vi.advanceTimersByTime(121_000);
  vi.useRealTimers();
  const message = '\n[Command timed out after moving to background and was killed.]';
  const result = await call(checkTaskTool, { task_id: late.taskId });
  expect(result).toMatchObject({ status: 'failed', exitCode: null, output: message });

  const { taskId } = await runForLong('sleep 60');
  vi.useRealTimers();
  expect(backgroundTaskManager.kill(taskId)).toBe(true);
  const completion = { taskId, toolCallId: 'call_1', status: 'killed', exitCode: null, output: '' };
  await vi.waitFor(() => expect(events).toContainEqual([IPC_CHANNELS.TASK_COMPLETED, completion]), 10_000);

  const awaited = await runForLong('timeout 60 sleep 60');
  vi.useRealTimers();
  const stopped = await call(checkTaskTool, { task_id: awaited.taskId }, AbortSignal.abort());
  expect(stopped).toMatchObject({ retrievalStatus: 'aborted', status: 'killed' });

  const last = await runForLong('sleep 60');
  vi.useRealTimers();
  // Fetched before killAll, which empties the list at once, while the process itself ends later.
  const child = backgroundTaskManager.getTask(last.taskId)?.running.child;
  const killed = backgroundTaskManager.killAll();
  expect(backgroundTaskManager.list()).toEqual([]);
  await killed;
  await untilGone(child?.pid ?? 0);

  // From the vault, as after a restart.
  const ask = (taskId: string | undefined) => call(checkTaskTool, { task_id: taskId });
  expect(await ask(last.taskId)).toMatchObject({ status: 'killed', command: 'sleep 60', output: '' });
  expect(await ask(late.taskId)).toMatchObject({ status: 'failed', exitCode: null, output: message });
  const yesterday = Date.now() / 1000 - 25 * 3600;
  utimesSync(join(vault, `.marigrove/background-tasks/${last.taskId}.json`), yesterday, yesterday);
  const notFound = { error: expect.stringMatching(/^Task not found/) };
  expect([await ask(last.taskId), await ask('../../x')]).toEqual([notFound, notFound]);
});

test.each([
  ['wait', 'sleep 60'],
  ['exit', 'sleep 60'],
  ['exit', 'sleep 60 > /dev/null 2>&1'],
  ['wait', 'timeout 60 sleep 60'],
  ['exit', 'setsid sleep 60'],
])('no command outlives a program that is killed, after %j: %s', async (last, command) => {
  const module = await bundleForNode(join(import.meta.dirname, 'execute-bash-command.ts'));
  const script = `
    const { executeBashCommand } = await import(process.argv[1]);
    await executeBashCommand({ command: process.argv[2], timeout: 60, toolCallId: '1', sender: {
      send: (_, { data }) => process.stdout.write(data), isDestroyed: () => false } });
    setTimeout(() => {}, 60_000);`;
  const both = `${command} & echo $! >&2; ${last}`;
  const program = spawn(process.execPath, ['--input-type=module', '-e', script, module, both]);
  const [pid] = await once(program.stdout, 'data');
  await delay(300);
  expect(isAlive(Number(pid))).toBe(true);
  // KILL leaves the program no chance to clean up, so something outside it has to end the command.
  program.kill('SIGKILL');
  await untilGone(Number(pid));
});

test('the watchdog of a server that prints nothing does not outlive the server for long', async () => {
  const start = async (command: string) => {
    const output = new CommandOutput('', window);
    const { child, ended } = startCommand(command, { cwd: vault, customEnv: {}, output });
    await ended;
    return child.stdio[3] as Writable;
  };
  // The stream at index 3 is the program's pipe to the watchdog. The server's output goes to
  // /dev/null, so the program cannot notice its end from that.
  const toWatchdog = await start('sleep 1 > /dev/null 2>&1 &');
  await delay(300);
  expect(toWatchdog.writableEnded).toBe(false);
  // By now the sleep of one second is over. The pipe is expected to close after another command
  // has started.
  await delay(1000);
  await start('true');
  await expect.poll(() => toWatchdog.writableEnded).toBe(true);
});
