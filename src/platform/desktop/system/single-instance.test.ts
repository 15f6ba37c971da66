/*
 * Checks claimSingleInstance with real processes, because the lock it takes belongs to a process
 * and ends with it. A small starter program is bundled once, and start() runs it on the current
 * data folder. The tests then read what each process printed: its role, the messages it was told
 * and whether it got an answer. The folder and the list of started processes are renewed before
 * each test, and whatever still runs afterwards is killed.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  realpathSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { createConnection } from 'node:net';
import { homedir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { bundleForNode } from '../../../../tests/support/bundle-for-node';

vi.setConfig({ testTimeout: 20_000 }); // each start is a process, and the machine may be busy

let script: string;
beforeAll(async () => {
  const starter = join(mkdtempSync(join(homedir(), 'starter-')), 'starter.ts');
  // The owner stays alive through its interval, while a second start has nothing left to do and
  // ends by itself. The role is printed last, after the garbage collection that FORGET asks for,
  // so a test that has seen the role knows that this step is over.
  writeFileSync(
    starter,
    `import { claimSingleInstance } from ${JSON.stringify(join(import.meta.dirname, 'single-instance.ts'))};
     let claim = await claimSingleInstance(process.env.DATA, {
       message: process.argv.slice(2),
       onSecondStart(message) {
         console.log('told', JSON.stringify(message));
         if (!message.includes('--newer')) return 'stay';
         setTimeout(() => process.exit(), 1500); // longer than a second start waits for an answer
         return 'make room';
       },
     });
     const role = 'release' in claim ? 'owner' : 'second';
     if (role === 'owner') setInterval(() => {}, 1000);
     else console.log(claim.hasAnswered ? 'answered' : 'unanswered', claim.processId);
     if (process.env.FORGET) {
       claim = undefined;
       await new Promise((resolve) => setTimeout(resolve, 50));
       gc();
     }
     console.log(role);
     process.on('SIGTERM', () => { claim.release(); process.exit(); });`,
  );
  script = await bundleForNode(starter);
});

let folder: string;
let started: Started[] = [];
beforeEach(() => {
  folder = mkdtempSync(join(homedir(), 'claims-'));
  started = [];
});
// SIGKILL also ends a process that SIGSTOP has frozen; SIGTERM would wait until it continues.
afterEach(() => started.forEach(({ child }) => child.kill('SIGKILL')));

interface Started {
  child: ChildProcess;
  lines: string[];
  role(): string | undefined;
  /**
   * Resolves with exit code and signal, so [0, null] means that the process ended by itself and
   * without an error.
   */
  exit: Promise<unknown[]>;
}

/**
 * Folder and environment are read at this moment, so a test has to change them before it calls
 * this. The flag provides the gc() that the starter calls.
 */
function start(...args: string[]): Started {
  const child = spawn(process.execPath, ['--expose-gc', script, ...args], {
    env: { ...process.env, DATA: folder },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const lines: string[] = [];
  // One chunk may hold several lines. Without trimEnd, the final line break would add an empty
  // entry and upset the exact comparisons of the tests.
  child.stdout.setEncoding('utf8').on('data', (text: string) => lines.push(...text.trimEnd().split('\n')));
  // The exit is listened for from the beginning, since once() would wait forever for an exit that
  // has already happened.
  const one = {
    child,
    lines,
    role: () => lines.find((line) => line === 'owner' || line === 'second'),
    exit: once(child, 'exit'),
  };
  started.push(one);
  return one;
}

/**
 * A role of "owner" also means that the socket is open: the claim is returned only after listen()
 * has finished.
 */
async function startAndSettle(...args: string[]) {
  const one = start(...args);
  await vi.waitFor(() => expect(one.role()).toBeDefined(), 10_000);
  return one;
}

test('a second start hands its arguments to the first and ends', async () => {
  const owner = await startAndSettle();
  // The quotes, the line break and the Japanese letters test the encoding: a raw line break would
  // end the message early, but JSON writes it as an escape.
  const second = await startAndSettle('--quick-capture', 'a "b"\n日本');
  expect([owner.role(), second.role()]).toEqual(['owner', 'second']);
  expect(await second.exit).toEqual([0, null]);
  expect(second.lines).toEqual([`answered ${owner.child.pid}`, 'second']);
  expect(owner.lines).toEqual(['owner', `told ${JSON.stringify(['--quick-capture', 'a "b"\n日本'])}`]);

  // SIGTERM makes the starter call release(), after which the same folder can be claimed again.
  owner.child.kill('SIGTERM');
  await owner.exit;
  expect((await startAndSettle()).role()).toBe('owner');
});

test('a newer version takes the place of the first one, which ends', async () => {
  const old = await startAndSettle();
  // The old owner ends 1,500 ms after its answer, later than the usual limit of 1,200 ms. This
  // start succeeds because "make room" restarts the stopwatch with a limit of 10 seconds.
  const newer = await startAndSettle('--newer');
  expect(newer.role()).toBe('owner');
  expect(await old.exit).toEqual([0, null]);
});

test('of many starts at once exactly one becomes the owner, also over what a killed one left', async () => {
  // The rounds share one folder, so from the second round on the starts find the socket and
  // process file of a killed owner.
  for (let round = 0; round < 3; round++) {
    const before = started.length;
    for (let n = 0; n < 4; n++) start(String(n)); // more of them may pass their time limit on a busy machine
    const fresh = started.slice(before);
    await vi.waitFor(() => expect(fresh.every((one) => one.role())).toBe(true), 20_000);
    const owners = fresh.filter((one) => one.role() === 'owner');
    expect(owners).toHaveLength(1);
    // Four lines are the owner's own role and one "told" for each of the three others.
    await vi.waitFor(() => expect(owners[0]?.lines).toHaveLength(4), 5_000); // each of the others was heard once
    owners[0]?.child.kill('SIGKILL');
    await owners[0]?.exit;
    // A killed owner cannot remove its socket. The next round has to replace it, which is allowed
    // because the lock itself ended with the process.
    expect(existsSync(join(folder, 'instance', 'socket'))).toBe(true);
  }
}, 60_000);

test('neither garbage collection nor half a message releases the owner’s lock', async () => {
  // Makes the starter drop its claim and collect garbage. Only the reference in heldLocks then
  // keeps the database open, and with it the lock.
  vi.stubEnv('FORGET', 'yes');
  const owner = await startAndSettle();
  // Half a message cannot be parsed, so the owner closes the connection without calling
  // onSecondStart, and no "told" line appears for it.
  for (const message of ['', '["--quick-cap']) {
    const connection = createConnection(join(folder, 'instance', 'socket')).end(message); // ended while it spoke
    // Without resume() the unread stream would not reach its end, and "close" would not come.
    await once(connection.resume(), 'close');
  }
  const second = await startAndSettle('whole');
  vi.unstubAllEnvs();
  expect(second.role()).toBe('second');
  expect(owner.lines).toEqual(['owner', 'told ["whole"]']);
});

test('an owner that does not answer keeps the folder, and the second start still ends in time', async () => {
  const owner = await startAndSettle();
  // A stopped process keeps its lock and its listening socket. The system still accepts the
  // connection, so the second start runs into its timeout after connecting and reports
  // "unanswered".
  owner.child.kill('SIGSTOP');
  const began = Date.now();
  const second = await startAndSettle('late');
  await second.exit;
  expect(Date.now() - began).toBeLessThan(3_000);
  expect(second.lines).toEqual([`unanswered ${owner.child.pid}`, 'second']);
  owner.child.kill('SIGCONT');
  // The message waited in the socket's buffer, although its sender has long ended.
  await vi.waitFor(() => expect(owner.lines).toContain('told ["late"]'), 20_000);
});

test('a data folder with a very long name works, and only its user gets to the socket', async () => {
  // Each "ä" takes two bytes, so this folder name alone has 200 and the socket path exceeds the
  // 100 bytes up to which withAddress() uses it directly.
  folder = join(folder, 'ä'.repeat(100), 'data');
  mkdirSync(folder, { recursive: true });
  const owner = await startAndSettle();
  await startAndSettle('hello');
  expect(owner.lines).toEqual(['owner', 'told ["hello"]']);
  expect(statSync(join(folder, 'instance')).mode & 0o777).toBe(0o700);
  expect(statSync(join(folder, 'instance', 'socket')).isSocket()).toBe(true);
  // Other programs or tests may have links of this name in /tmp, so only those that lead into this
  // test's folder count as left behind.
  const links = readdirSync('/tmp').filter((name) => name.startsWith('instance-'));
  const leadHere = links.filter(
    (name) =>
      existsSync(join('/tmp', name, 'f', 'socket')) &&
      realpathSync(join('/tmp', name, 'f')).startsWith(folder),
  );
  expect(leadHere).toEqual([]);
});
