/*
 * Checks what a ShellSession keeps between commands, without starting a shell: exports go in as
 * command text, directories as marked output, and late notices as promises. Each test makes its
 * own session, so no variable or notice passes from one case to another.
 */
import { expect, test, vi } from 'vitest';

import { cpuTime } from '../../../tests/support/cpu-time';
import { ShellSession } from './bash-session';

test.each<[command: string, exported: Record<string, string>]>([
  ['export A=1 && export B="two words"; export C=\'3\'', { A: '1', B: 'two words', C: '3' }],
  ['export A=1 B=2', { A: '1', B: '2' }],
  ['if test -d x; then export A=1; fi', { A: '1' }],
  ['export PATH=/x:$PATH; export LATER="$(date)"; D=4', {}],
  // None of these is run by the shell of the command.
  ["echo 'export PATH=/x' >> ~/.profile", {}],
  ['echo "first\nexport PATH=/x\n" > .envrc', {}],
  ['cat > env.sh <<END\nexport PATH=/x\nEND\nexport A=1', { A: '1' }],
  ["cat <<-'THE END' > env.sh\nexport PATH=/x\n\tTHE END", {}],
  ['# export PATH=/x', {}],
  ['(export PATH=/x)', {}],
  ['(cd app && export PATH=/x && (make; export B=1)); export A="a)b"', { A: 'a)b' }],
])('%j sets %j for the next commands', (command, exported) => {
  const session = new ShellSession('/');
  session.applyExports(command);
  expect(session.state.customEnv).toEqual(exported);
});

test('long commands and outputs are read without delay', () => {
  const session = new ShellSession('/');
  const start = cpuTime();
  // Inputs on which a pattern that starts anew at every position would take quadratic time.
  expect(session.extractCwd(`${'\n'.repeat(400_000)}x\u0001__MG_CWD__/a\u0001`).cwd).toBe('/a');
  session.extractCwd('\u0001__MG_CWD__'.repeat(50_000));
  session.applyExports('cat <<A <<B\n'.repeat(30_000));
  session.applyExports(`export ${'A=1"'.repeat(50_000)}`);
  session.applyExports(`export${' '.repeat(200_000)}x`);
  expect(cpuTime() - start).toBeLessThan(1500);
});

test('what is known of a stopped command only after the next question is told with the one after it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const session = new ShellSession('/');
  let tell = (_notice: string) => {};
  session.addLateNotice(new Promise((resolve) => (tell = resolve)));
  // The notice is still pending after the 3 seconds that takeLateNotices waits, so the first call
  // gives an empty text and puts it back. The second call delivers it, and the third finds
  // nothing. The fake clock passes that wait at once.
  const [first] = await Promise.all([session.takeLateNotices(), vi.advanceTimersByTimeAsync(10_000)]);
  tell('[The former texts lie in "x"]');
  expect([first, await session.takeLateNotices(), await session.takeLateNotices()]).toEqual([
    '',
    '[The former texts lie in "x"]',
    '',
  ]);
  vi.useRealTimers();
});
