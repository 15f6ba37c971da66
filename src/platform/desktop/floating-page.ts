import { execFile } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { delimiter, join } from 'node:path';

import { waitAtMost } from '../../shared/wait-at-most';
import type { PointerArea, WorkArea } from '../../shared/wire';
import { type FreshPage, WINDOW_ARGUMENTS } from './browser';
import { type BrowserProcess, startBrowserProcess } from './browser-process';
import type { DevtoolsPipe, DevtoolsSession } from './devtools-pipe';
import { openFloatingWindow } from './system/floating-window';

/**
 * A window without a frame, transparent, above all others and on every workspace. Chromium offers it only to packaged
 * apps, an old kind of app that it may drop one day. This file is all that knows of them: where none can be opened, the
 * caller opens a plain window instead.
 */

export interface FloatingPageOptions {
  program: string;
  /** Folder of the app and of the profile of its own browser process; the main one would start later with apps. */
  folder: string;
  /** Of the program, to which the desktop counts the window. */
  windowClass: string;
  title: string;
  width: number;
  height: number;
  place: (workArea: WorkArea) => { x: number; y: number };
}

/** For the app to start, and again for its window to open. A busy computer needs several seconds. */
const STEP_TIMEOUT_MS = 8_000;

const BLANK_PAGE = 'blank.html';

/** For a window that stays open all day: fewer processes, and fewer threads that wake up for nothing. */
const SMALL_ARGUMENTS = [
  '--disable-gpu',
  '--in-process-gpu',
  '--disable-features=EnableHangWatcher,SpareRendererForSitePerProcess',
];

interface Target {
  targetId: string;
  type: string;
  url: string;
}

/** Opens an empty floating window. Undefined where the browser or the desktop cannot do it. */
export async function openFloatingPage(options: FloatingPageOptions): Promise<FreshPage | undefined> {
  // Under Wayland a window cannot be placed, so it needs an X server. Other systems are not tried: there the browser
  // would also add the app to the person's start menu.
  if (process.platform !== 'linux' || !process.env.DISPLAY) return undefined;
  const app = await writeApp(options);
  const { child, pipe, ended } = await startBrowser(options, app);
  const page = await openWindow(pipe, options).catch(() => undefined);
  if (!page) {
    child.kill();
    return undefined;
  }
  const closed = new Promise<void>((resolve) =>
    pipe.on('Target.targetDestroyed', ({ targetId }: Target) => targetId === page.targetId && resolve()),
  );
  void closed.then(() => pipe.tell('Browser.close'));
  const gone = Promise.race([closed, ended]);
  const { appId, show, position, ...target } = page;
  const window = openFloatingWindow(`crx_${appId}`, show).catch(() => undefined); // it was closed again
  void window.then(() => placeInSway(`crx_${appId}`, position));
  void gone.then(async () => (await window)?.close());
  const setPointerAreas = (areas: PointerArea[]) =>
    void window.then((floating) => floating?.setPointerAreas(areas));
  return { pipe, ...target, isFloating: true, gone, setPointerAreas };
}

async function writeApp({ folder, title }: FloatingPageOptions): Promise<string> {
  const app = join(folder, 'app');
  await mkdir(app, { recursive: true, mode: 0o700 });
  const manifest = {
    name: title,
    version: '1',
    manifest_version: 2,
    permissions: ['alwaysOnTopWindows', 'app.window.alpha', 'system.display'],
    app: { background: { scripts: ['background.js'] } },
  };
  await writeFile(join(app, 'manifest.json'), JSON.stringify(manifest));
  await writeFile(join(app, 'background.js'), 'chrome.app.runtime.onLaunched.addListener(() => {});');
  await writeFile(join(app, BLANK_PAGE), `<!doctype html><title>${title}</title>`);
  return app;
}

async function startBrowser(
  { program, folder, windowClass }: FloatingPageOptions,
  app: string,
): Promise<BrowserProcess> {
  const args = [
    `--class=${windowClass}`,
    '--silent-launch',
    '--ozone-platform=x11',
    `--disable-extensions-except=${app}`,
    `--load-and-launch-app=${app}`,
    ...WINDOW_ARGUMENTS,
    ...SMALL_ARGUMENTS,
  ];
  const env = { ...process.env, PATH: [await silenceMenuTools(folder), process.env.PATH].join(delimiter) };
  return startBrowserProcess({ program, profile: join(folder, 'profile'), args, env }, async (browser) => {
    const giveUp = setTimeout(() => browser.child.kill('SIGKILL'), STEP_TIMEOUT_MS);
    await browser.pipe
      .send('Target.setDiscoverTargets', { discover: true })
      .finally(() => clearTimeout(giveUp));
    return browser;
  });
}

/**
 * The browser puts every app into the person's application menu, through two commands of the desktop. This browser finds
 * commands of the same name that do nothing.
 */
async function silenceMenuTools(folder: string): Promise<string> {
  const commands = join(folder, 'commands');
  await mkdir(commands, { recursive: true });
  for (const name of ['xdg-desktop-menu', 'xdg-icon-resource']) {
    await writeFile(join(commands, name), '#!/bin/sh\n', { mode: 0o755 });
  }
  return commands;
}

/** The app's background page may do what pages may not: ask for the screen and open the window. */
async function openWindow(pipe: DevtoolsPipe, options: FloatingPageOptions) {
  const background = await attach(pipe, ({ type }) => type === 'background_page');
  const run = async <Value>(expression: string) => {
    const answer = await background.session.send<{ result: { value: Value } }>('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    });
    return answer.result.value;
  };
  const { left, top, ...size } = await run<Record<'left' | 'top' | 'width' | 'height', number>>(
    `new Promise((resolve) => chrome.system.display.getInfo((displays) =>
      resolve((displays.find(({ isPrimary }) => isPrimary) ?? displays[0]).workArea)))`,
  );
  const { width, height } = options;
  const position = options.place({ x: left, y: top, ...size });
  const look = {
    id: 'window', // the browser opens it again where the person left it
    frame: 'none',
    alphaEnabled: true,
    alwaysOnTop: true,
    visibleOnAllWorkspaces: true,
    resizable: false,
    hidden: true,
    outerBounds: { left: position.x, top: position.y, width, height },
    // Tiling window managers leave a window alone whose size is fixed.
    innerBounds: { minWidth: width, maxWidth: width, minHeight: height, maxHeight: height },
  };
  const opened = attach(pipe, ({ url }) => url.endsWith(`/${BLANK_PAGE}`));
  await run(`void chrome.app.window.create('${BLANK_PAGE}', ${JSON.stringify(look)})`);
  const show = () => run("void chrome.app.window.get('window').show(true)");
  return { ...(await opened), appId: await run<string>('chrome.runtime.id'), show, position };
}

/** Sway moves every floating window into the middle of the screen. */
function placeInSway(windowClass: string, { x, y }: { x: number; y: number }): void {
  if (!process.env.SWAYSOCK) return;
  const orders = `move absolute position ${x} ${y}, sticky enable, urgent disable`;
  execFile('swaymsg', [`[instance="${windowClass}"] ${orders}`], () => {});
}

/** Waits for a target and attaches to it. Rejects when it does not appear in time. */
async function attach(
  pipe: DevtoolsPipe,
  isWanted: (target: Target) => boolean,
): Promise<{ targetId: string; session: DevtoolsSession }> {
  const found = new Promise<Target>((resolve, reject) => {
    const check = (target: Target) => isWanted(target) && resolve(target);
    for (const event of ['Target.targetCreated', 'Target.targetInfoChanged']) {
      pipe.on(event, ({ targetInfo }: { targetInfo: Target }) => check(targetInfo));
    }
    pipe
      .send<{ targetInfos: Target[] }>('Target.getTargets')
      .then(({ targetInfos }) => targetInfos.forEach(check), reject);
  });
  const { targetId } = await waitAtMost({ limitMs: STEP_TIMEOUT_MS }, found, 'Opening the page');
  const { sessionId } = await pipe.send<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  });
  return { targetId, session: pipe.session(sessionId) };
}
