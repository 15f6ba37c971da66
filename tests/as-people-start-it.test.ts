import { execFile, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';

import { afterAll, beforeAll, expect, test } from 'vitest';

import { startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';
import { PROGRAM } from './support/open-app';
import { prepareHome } from './support/prepare-home';
import { removeFolder } from './support/remove-folder';
import { copySampleVault } from './support/sample-vault';
import { openScreen, type Screen } from './support/screen';

/**
 * The other stories drive the page through a debugger and run as the user of the tests, in containers often root. People
 * do neither, and the browser behaves differently for them.
 */

const PINK = 0xff00aa; // nothing else on the screen has this colour
const CHART = {
  aria: { enabled: true },
  xAxis: { type: 'category', data: ['a', 'b'] },
  yAxis: {},
  series: [{ type: 'bar', data: [5, 8], itemStyle: { color: '#ff00aa' } }],
};
/** The user "nobody", for tests that run as root. */
const ORDINARY_USER = process.getuid?.() === 0 ? { uid: 65534, gid: 65534 } : {};

const xdotool = promisify(execFile).bind(null, 'xdotool');
let screen: Screen | undefined;
beforeAll(async () => {
  screen = await openScreen().catch(() => undefined);
});
afterAll(() => screen?.close());

test('an ordinary user without a debugger sees charts in an answer, and no bar above the window', async (context) => {
  if (!screen) return context.skip('Xvfb and xdotool are needed');
  const { display, picture } = screen;
  const model = await startModelEndpoint();
  const vault = copySampleVault();
  const { home, env } = prepareHome({
    vault,
    settings: { ...modelSettings(model), theme: 'dark', colorTheme: 'gruvbox' },
  });
  const { uid, gid } = ORDINARY_USER;
  if (uid) execFileSync('chown', ['-R', `${uid}:${gid}`, home, dirname(vault)]);
  const answer = `Look:\n\n\`\`\`echarts\n${JSON.stringify(CHART)}\n\`\`\``;
  model.reply(...Array.from({ length: 30 }, () => answer)); // a slow window hears the question more than once

  const program = spawn(process.execPath, [PROGRAM], {
    env: { ...env, DISPLAY: display },
    cwd: home,
    stdio: ['ignore', 'inherit', 'inherit'],
    ...ORDINARY_USER,
  });
  try {
    const hands = (...args: string[]) => xdotool(args, { env: { ...env, DISPLAY: display } });
    await hands('mousemove', '700', '600');
    // Typed again and again, since nothing tells when the window listens.
    const ask = async () => {
      await hands('type', 'Draw a chart');
      await hands('key', 'Return');
      return model.requests.length;
    };
    await expect.poll(ask, { interval: 1_000, timeout: 30_000 }).toBeGreaterThan(0);
    await expect.poll(() => picture().count(PINK)).toBeGreaterThan(1_000);

    // Without a window manager the window stands at 10, 10. The rail at its left edge begins at the very top.
    const { colorAt } = picture();
    expect([colorAt(12, 12), colorAt(12, 40)]).toEqual([colorAt(12, 400), colorAt(12, 400)]);
    expect(colorAt(12, 12)).not.toBe(0);
  } finally {
    const ended = once(program, 'exit');
    program.kill();
    await ended;
    await model.close();
    await removeFolder(home);
    await removeFolder(dirname(vault));
  }
});

test('a program that lives on from a Wayland session shows its window where it is started again', async (context) => {
  if (!screen) return context.skip('Xvfb is needed');
  const { display, picture } = screen;
  const { home, env } = prepareHome({ settings: { theme: 'light' } });
  const start = (variables: NodeJS.ProcessEnv) =>
    spawn(process.execPath, [PROGRAM], {
      env: { ...env, WAYLAND_DISPLAY: '', ...variables },
      stdio: 'ignore',
    });
  const program = start({ DISPLAY: '', XDG_SESSION_TYPE: 'wayland' });
  try {
    await expect.poll(() => existsSync(join(home, '.local/share/Marigrove AI/instance/socket'))).toBe(true);
    expect(picture().colorAt(400, 400)).toBe(0);
    await once(start({ DISPLAY: display, XDG_SESSION_TYPE: 'tty' }), 'exit');
    await expect.poll(() => picture().colorAt(400, 400)).not.toBe(0);
    const [entry = ''] = readdirSync(join(home, '.local/share/applications'));
    expect(readFileSync(join(home, '.local/share/applications', entry), 'utf8')).toContain('Marigrove AI');
  } finally {
    const ended = once(program, 'exit');
    program.kill();
    await ended;
    await removeFolder(home);
  }
});
