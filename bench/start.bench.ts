/*
 * Measures the time from launch to first contentful paint, for the program and for a bare browser
 * that loads the same built page from a local server. In both cases the page itself tells when it
 * painted, and the launch time is subtracted from that. The bare browser has no DevTools
 * connection, so its page reports the paint with a request to `/painted`. The built pages have to
 * be in `dist/renderer` beforehand.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { findBrowser } from '../src/platform/desktop/system';
import { openApp } from '../tests/support/open-app';
import { removeFolder } from '../tests/support/remove-folder';
import { copySampleVault } from '../tests/support/sample-vault';
import { openScreen } from '../tests/support/screen';
import { compare } from './support/measurement';
import { until } from './support/until';

const PAGES = fileURLToPath(new URL('../dist/renderer', import.meta.url));
const TYPES: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' };

/** Arguments that make the program's browser faster, used here as well for a fair comparison. */
const ARGUMENTS = [
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--disable-features=Translate',
  '--password-store=basic',
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
];

/** In the page: resolves with the time of the first paint that shows something, in epoch milliseconds. */
const FIRST_PAINT = `new Promise((resolve) => new PerformanceObserver((list) => {
  const paint = list.getEntriesByName('first-contentful-paint')[0];
  if (paint) resolve(performance.timeOrigin + paint.startTime);
}).observe({ type: 'paint', buffered: true }))`;

export default async () => {
  const screen = await openScreen();
  const vault = copySampleVault();
  // Node reads these certificates at each start, and most people have none of their own.
  const env = { DISPLAY: screen.display, MARIGROVE_INVISIBLE: '', NODE_EXTRA_CA_CERTS: undefined };
  const bare = await openBareBrowser(env);
  const app = await openApp({ vault, env });
  // Returns a number, which `compare` takes in place of the length of the call; that would include
  // the whole restart and the evaluation.
  const program = async () => {
    await app.restart();
    return Number(await app.page.evaluate(FIRST_PAINT)) - app.startedAt;
  };
  try {
    await bare.start(); // warm-up: now both browsers have created their profiles
    return [
      await compare('from start to first paint', {
        limit: () => bare.start(),
        program,
        goal: 1.25,
        rounds: 7,
      }),
    ];
  } finally {
    // Both browsers go before the display they draw on, and the vault goes last, when the program
    // no longer uses it.
    await app.close();
    await bare.close();
    screen.close();
    await removeFolder(dirname(vault));
  }
};

/** The limit: the browser alone, with the same page from a web server. */
async function openBareBrowser(env: NodeJS.ProcessEnv) {
  const browser = findBrowser();
  if (!browser) throw new Error('No browser is installed');
  const profile = mkdtempSync(join(tmpdir(), 'marigrove-bare-'));
  // The server outlives the single starts, so each start puts its own receiver here.
  let painted = (_at: number) => {};
  const server = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://localhost');
    if (pathname === '/painted') painted(Number(searchParams.get('at')));
    const file = join(PAGES, pathname === '/' ? 'index.html' : pathname);
    response.setHeader('content-type', TYPES[extname(file)] ?? 'application/octet-stream');
    // A path without a file, such as `/painted`, gets an empty body. `/first-look.js` gets its
    // script after whatever the file holds, hence the semicolon in front.
    if (existsSync(file)) response.write(readFileSync(file));
    // The page's Content Security Policy forbids inline scripts.
    response.end(
      pathname === '/first-look.js' ? `;${FIRST_PAINT}.then((at) => fetch('/painted?at=' + at))` : '',
    );
  });
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  return {
    async start(): Promise<number> {
      const open = () => {
        const startedAt = Date.now();
        const window = spawn(browser, [`--app=${address}`, `--user-data-dir=${profile}`, ...ARGUMENTS], {
          env: { ...process.env, ...env },
          stdio: 'ignore',
        });
        return { startedAt, window, ended: once(window, 'exit') };
      };
      let run = open();
      let paintedAt = 0;
      // Set in the same turn as the launch, so no report can arrive before it. The polling below
      // doesn't blur the figure, because the time comes from the page: a launch at 1,000 and a
      // paint at 1,400 give 400 ms, whenever the poll notices.
      painted = (at) => (paintedAt = at);
      await until('the browser alone has painted the page', async () => {
        if (paintedAt > 0) return true;
        // A new run also brings a new `startedAt`, so the failed launch isn't counted.
        if (run.window.exitCode !== null) run = open(); // the last browser, still exiting, closed this window
        return false;
      });
      run.window.kill();
      // The next start uses the same profile, so this browser has to be gone first. `ended` was
      // created at launch and can't miss an early exit.
      await run.ended;
      return paintedAt - run.startedAt;
    },
    close: () => {
      server.close();
      return removeFolder(profile);
    },
  };
}
