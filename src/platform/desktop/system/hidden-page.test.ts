/*
 * Loads pages in a real browser from a local HTTP server and checks what comes back, what is
 * refused and what is left behind. One handler serves the whole suite: the path picks status and
 * headers, and a table supplies the body where it has one. Each test gets an empty folder as
 * TMPDIR, where the browser profiles appear; tests count its entries to see how many browsers run,
 * and it must be empty again at the end.
 */
import { spawn } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';

import { bundleForNode } from '../../../../tests/support/bundle-for-node';
import { findBrowser } from './find-browser';
import { loadHiddenPage } from './hidden-page';

// Vitest's default of 5 seconds is too short: reading '/busy' alone waits out a limit of that
// length.
vi.setConfig({ testTimeout: 60_000 });

/**
 * The 300 ms of settling must outlast the 50 ms after which '/scripted' writes its text, or that
 * text would be missing from the HTML.
 */
const options = { userAgent: 'Visitor/1.0', width: 1280, height: 800, timeoutMs: 20_000, settleMs: 300 };

/**
 * Page bodies by path; PORT becomes the server's port when they are sent. Two sizes depend on
 * limits in `hidden-page.ts`: '/refused-but-filled' shows 30 × 20 = 600 characters, above the 500
 * that let a refused page pass, and '/huge' grows to 21,000,000, above the limit of 20,000,000.
 * '/busy' starts its loop only after the load event, so loading succeeds and reading is what
 * hangs.
 */
const PAGES: Record<string, string> = {
  '/scripted': `<title>Late</title><body><script>
      addEventListener('load', () => setTimeout(() => {
        document.body.append([navigator.userAgent, innerWidth + 'x' + innerHeight, typeof window.api].join(' '));
      }, 50));
    </script>`,
  '/languages': `<script>document.write('<p>' + navigator.languages)</script>`,
  '/moves-on': `<script>location.replace('/scripted')</script>`,
  '/intruder': `<p id="mine">Still here</p><iframe src="file:///etc/passwd"></iframe><iframe src="/to-file"></iframe><script>
      Object.defineProperty(Element.prototype, 'outerHTML', { get: () => 'forged' });
      const seen = (text) => document.body.append(' [' + text + ']');
      addEventListener('load', async () => {
        alert('stop');
        for (const address of ['mailto:a@example.com', 'file:///etc/passwd', 'any-app://open']) location.href = address;
        seen('window ' + window.open('/scripted'));
        seen('location ' + (await navigator.permissions.query({ name: 'geolocation' })).state);
        seen('notices ' + (await Notification.requestPermission()));
        const link = Object.assign(document.createElement('a'), { href: '/download', download: 'x' });
        document.body.append(link);
        link.click();
      });
    </script>`,
  '/curious': `<p>Shown</p><iframe src="http://localhost:PORT/frame"></iframe><script>
      fetch('http://localhost:PORT/read', { mode: 'no-cors' }).catch(() => document.body.append('refused'));
    </script>`,
  '/refused-but-filled': `<script>document.write('<p>' + 'Shown all the same. '.repeat(30))</script>`,
  '/huge': `<script type="data"></script><script>document.scripts[0].append('x'.repeat(2.1e7))</script>`,
  '/busy': `<body><script>addEventListener('load', () => setTimeout(() => { for (;;); }))</script>`,
};

const answer: RequestListener = (request, response) => {
  const { url = '' } = request;
  // Leaves the request open without an answer, so that only a timeout, an abort or the end of the
  // browser finishes the load.
  if (url === '/endless') return;
  if (url === '/to-file') response.writeHead(302, { location: 'file:///etc/passwd' });
  else if (url === '/to-localhost')
    response.writeHead(302, { location: `http://localhost:${portOf(request)}/` });
  else if (url === '/to-mail') response.writeHead(302, { location: 'mailto:a@example.com' });
  else if (url.startsWith('/refused')) response.writeHead(403, { 'content-type': 'text/html' });
  else if (url === '/gone') response.writeHead(404, { 'content-type': 'text/html' });
  else if (url === '/download') response.writeHead(200, { 'content-disposition': 'attachment' });
  else response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' });
  // A path without an entry shows its own name. For '/refused' that is 8 characters, few enough to
  // count as the site's refusal.
  response.end(PAGES[url]?.replaceAll('PORT', portOf(request)) ?? `<p>${url}</p>`);
};
/**
 * The port is known only once the server listens, so it is taken from the Host header of the
 * request.
 */
const portOf = ({ headers }: IncomingMessage) => headers.host?.split(':')[1] ?? '';

describe.runIf(findBrowser())('a hidden page', () => {
  const server = createServer(answer);
  let at: string;
  beforeAll(async () => {
    // Port 0 lets the system pick a free one.
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    at = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  });
  afterAll(() => {
    // Closing alone would wait for connections that are still in use, such as an unanswered
    // '/endless'.
    server.closeAllConnections();
    server.close();
  });

  test('asks for a page in the preferred language', async () => {
    const languages = 'zh-CN,en';
    expect(await loadHiddenPage(`${at}/languages`, { ...options, languages })).toContain(`<p>${languages}`);
  });

  let temporary: string;
  // Hooks belong to the whole describe block, so this one also runs before the test above it.
  beforeEach(() => {
    temporary = mkdtempSync(join(homedir(), 'hidden-'));
    vi.stubEnv('TMPDIR', temporary);
    // Vitest runs the returned function after each test. It also restores PATH, HOME and
    // CHROME_PATH for the tests that replace them.
    return () => {
      vi.unstubAllEnvs();
      expect(readdirSync(temporary)).toEqual([]); // no profile is left, however it ended
    };
  });

  test('is read after its scripts have worked, also when it has moved on or was refused', async () => {
    const [scripted, moved, refused] = await Promise.all(
      ['/scripted', '/moves-on', '/refused-but-filled'].map((path) => loadHiddenPage(at + path, options)),
    );
    // The page reports its user agent, its window size and the type of `window.api`, which must be
    // undefined: a page finds no such object. The `s` flag lets the dots match across line breaks.
    expect(scripted).toMatch(/^<html>.*<title>Late<\/title>.*Visitor\/1\.0 1280x800 undefined.*<\/html>$/s);
    // Equal down to the base element, because its address is read from the page after the move.
    expect(moved).toBe(scripted);
    expect(moved).toContain(`<base href="${at}/scripted">`);
    expect(refused).toContain('<p>Shown all the same.');
  });

  test('gets at nothing of the person’s: no files, mail, downloads, further windows or permissions', async () => {
    const programs = mkdtempSync(join(process.env.HOME ?? '', 'programs-'));
    for (const name of ['xdg-open', 'xdg-email', 'gio']) {
      writeFileSync(join(programs, name), `#!/bin/sh\necho "$0 $@" >> ${programs}/started\n`);
      chmodSync(join(programs, name), 0o755);
    }
    vi.stubEnv('PATH', programs + delimiter + process.env.PATH);
    // Set only after `programs` was made from the old HOME. A download to the default folder would
    // now show up as `Downloads` in here.
    vi.stubEnv('HOME', join(programs, 'home'));
    mkdirSync(join(programs, 'home'));

    // The page's attempts run one after another once it has loaded, some of them asynchronous, so
    // they get longer than the usual 300 ms.
    const html = await loadHiddenPage(`${at}/intruder`, { ...options, settleMs: 1_500 });
    expect(html).toContain('<p id="mine">Still here</p>');
    // Had the page's own `outerHTML` been used, the result would be "forged" and none of these
    // texts would appear.
    expect(html).toContain('[window null] [location denied] [notices denied]');
    expect(html).not.toContain('root:');
    await expect(loadHiddenPage(`${at}/to-mail`, options)).rejects.toThrow('could not be loaded');
    expect(existsSync(join(programs, 'started'))).toBe(false);
    expect(existsSync(join(programs, 'home', 'Downloads'))).toBe(false);
  });

  test('loads nothing that the guard refuses, whichever way leads there', async () => {
    const asked: string[] = [];
    server.on('request', ({ headers }) => asked.push(headers.host?.split(':')[0] ?? ''));
    const guard = (address: string) => {
      if (new URL(address).hostname === 'localhost') throw new Error('Not there');
    };
    const html = await loadHiddenPage(`${at}/curious`, { ...options, guard });
    expect(html).toMatch(/<p>Shown<\/p>.*refused/s);
    // The first request goes to an allowed host and only the redirect leads to localhost, so the
    // guard has to be asked again for the new address.
    await expect(loadHiddenPage(`${at}/to-localhost`, { ...options, guard })).rejects.toThrow('BLOCKED');
    expect(new Set(asked)).toEqual(new Set(['127.0.0.1']));
  });

  test('every failure says what went wrong', async () => {
    // The first two are rejected by their protocol before a browser starts; the others need one
    // and share the three slots.
    const failures: Record<string, string> = {
      'file:///etc/passwd': 'Only http and https pages can be loaded, not file:',
      'javascript:alert(1)': 'Only http and https pages can be loaded, not javascript:',
      '/to-file': 'The page could not be loaded: net::ERR_UNSAFE_REDIRECT',
      '/download': 'The page could not be loaded: net::ERR_ABORTED',
      '/endless': 'Loading the page timed out after 2s',
      '/gone': 'There is no page at this address (404)',
      '/refused': 'The site does not show this page to programs (403). Copy its text from your browser',
      '/huge': 'The page is too large',
      '/busy': 'Reading the page timed out after 5s',
    };
    const messages = Object.keys(failures).map(async (path) => {
      // '/endless' is sure to use up its whole loading limit, so it gets a short one.
      const timeoutMs = path === '/endless' ? 2_000 : options.timeoutMs;
      const url = path.startsWith('/') ? at + path : path;
      const outcome = loadHiddenPage(url, { ...options, timeoutMs });
      // A load that succeeds by mistake puts its HTML here, and the comparison fails.
      return [path, await outcome.catch((error: Error) => error.message)];
    });
    expect(Object.fromEntries(await Promise.all(messages))).toEqual(failures);
  });

  test('a browser that cannot be run is a plain failure', async () => {
    // The file exists and is executable, but its interpreter does not exist, so the failure comes
    // from running it and not from finding it.
    const broken = join(process.env.HOME ?? '', 'broken-browser');
    writeFileSync(broken, '#!/missing/interpreter\n');
    chmodSync(broken, 0o755);
    vi.stubEnv('CHROME_PATH', broken);
    await expect(loadHiddenPage(at, options)).rejects.toThrow('The browser has ended');
  });

  test('no more than three browsers run at a time', async () => {
    const pages = Array.from({ length: 6 }, () => loadHiddenPage(`${at}/scripted`, options));
    let most = 0;
    // Each running browser has one entry in the folder, so the highest count seen is the number of
    // browsers at one time.
    const timer = setInterval(() => (most = Math.max(most, readdirSync(temporary).length)), 20);
    expect(await Promise.all(pages)).toHaveLength(6);
    clearInterval(timer);
    // An exact number: fewer than three would mean that the pages do not load side by side.
    expect(most).toBe(3);
  });

  test('can be given up, and goes when the program is killed', async () => {
    const stop = new AbortController();
    const given = loadHiddenPage(`${at}/endless`, { ...options, signal: stop.signal });
    setTimeout(() => stop.abort(), 500);
    await expect(given).rejects.toThrow('was stopped');

    // A program of its own makes the call, because the kill below would otherwise hit the test
    // runner. It inherits the replaced TMPDIR, so its profile appears in the same folder.
    const caller = join(process.env.HOME ?? '', 'caller.ts');
    const module = JSON.stringify(join(import.meta.dirname, 'hidden-page.ts'));
    const call = `loadHiddenPage('${at}/endless', ${JSON.stringify(options)})`;
    writeFileSync(caller, `import { loadHiddenPage } from ${module}; await ${call};`);
    const program = spawn(process.execPath, [await bundleForNode(caller)], { stdio: 'ignore' });
    await vi.waitFor(() => expect(readdirSync(temporary)).toHaveLength(1), 10_000);
    await new Promise((resolve) => setTimeout(resolve, 500)); // the browser is busy filling its profile
    // SIGKILL cannot be caught, so the `finally` in `loadInBrowser` never runs, and yet the
    // profile has to disappear.
    program.kill('SIGKILL');
    await vi.waitFor(() => expect(readdirSync(temporary)).toEqual([]), 10_000);
  });
});
