/*
 * Tests the desktop window in a real browser: the bridge between page and app, links and framed
 * web pages, what such pages may reach, and recovery after a close or a crash. Calls from the page
 * end in the mock answer, and links that leave the window end in openLink. Most of the work
 * happens in scripts evaluated in the page, which leave globals such as seen, heard and web for
 * later steps. One window is shared until the test that closes its page and kills its browser,
 * while tests that need another profile or other browser arguments open their own.
 */
import { once } from 'node:events';
import { mkdtempSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import puppeteer from 'puppeteer-core';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';

import { findBrowser } from '../src/platform/desktop/system';
import { IPC_CHANNELS, OPEN_QUICK_CAPTURE } from '../src/shared/ipc-channels';
import { connectToPage, portFile } from './support/connect-to-page';
import { openWindow } from './support/open-window';

/**
 * Called with the window, the channel and the list of arguments. What it returns or throws goes
 * back to the page.
 */
const answer = vi.fn();
const openLink = vi.fn();
let app: Awaited<ReturnType<typeof openWindow>>;

beforeAll(async () => {
  app = await openWindow({ answer, openLink });
});
afterAll(() => app.close());

test('values keep their types across the bridge, and an error its message', async () => {
  // JSON would change or drop several of these: undefined, NaN, the date and the bytes.
  const sent = {
    list: [undefined, null, NaN],
    missing: undefined,
    at: new Date(5),
    bytes: new Uint8Array([1, 2]),
  };
  answer.mockImplementation((_window, _channel, [key]) => {
    if (key === 'fail') throw Object.assign(new TypeError('Vault not configured'), { code: 'E_VAULT' });
    return sent;
  });
  // The page sends the value back, which tests both directions.
  await app.page.evaluate(`api.getConfig('key').then((got) => api.setConfig('key', got))`);
  // toStrictEqual also tells a key that holds undefined from a key that is absent.
  expect(answer.mock.lastCall).toStrictEqual([app.window, IPC_CHANNELS.SET_CONFIG, ['key', sent]]);

  const failure = `api.getConfig('fail').catch((error) => [error instanceof Error, error.name, error.message, error.code])`;
  expect(await app.page.evaluate(failure)).toEqual([true, 'TypeError', 'Vault not configured', 'E_VAULT']);
});

test('a growing record arrives whole each time, in order with the other events, also after a reload', async () => {
  // Both kinds of events go into one global list, so its order is the order of arrival. The bar
  // marks where one part ends and the next begins.
  const record = `
    seen = [];
    api.onAIStreamChunk(({ chunk }) => seen.push(chunk));
    api.onConversationSnapshotUpdate(({ message }) => seen.push(message.parts.map(({ text }) => text).join('|')));
  `;
  // Sends a chunk and then the whole snapshot. With added, growth names the text that grew, which
  // is that of the last part, and what was put at its end. Without it there is no such hint, as
  // for a first message or a new part.
  const say = (texts: string[], added?: string) => {
    const parts = texts.map((text) => ({ type: 'text' as const, text }));
    const message = { id: 'm', role: 'assistant' as const, createdAt: 1, parts };
    const growth =
      added === undefined ? undefined : { path: ['message', 'parts', parts.length - 1, 'text'], added };
    const source = { sessionId: 's', assistantMessageId: 'm', seq: 1 };
    app.window.send(IPC_CHANNELS.AI_STREAM_CHUNK, { ...source, chunk: added ?? 'new' });
    const snapshot = { sessionId: 's', status: 'streaming' as const, message };
    app.window.sendGrowing(IPC_CHANNELS.CONVERSATION_SNAPSHOT_UPDATE, 's', snapshot, growth);
  };

  const large = 'x'.repeat(50_000); // is transferred as a file, while the next ones are queued
  await app.page.evaluate(record);
  say(['a']);
  say(['a\ud83c'], '\ud83c'); // a delta may end inside a character
  // The flower is the surrogate pair d83c and df3c. Half a pair has no UTF-8 form, so the step
  // before this one would arrive damaged if it were sent as plain UTF-8 text.
  say(['a🌼'], '\udf3c');
  say(['a🌼', large]);
  say(['a🌼', `${large}c`], 'c');
  await expect
    .poll(() => app.page.evaluate('seen'))
    .toEqual(['new', 'a', '\ud83c', 'a\ud83c', '\udf3c', 'a🌼', 'new', `a🌼|${large}`, 'c', `a🌼|${large}c`]);

  await app.page.reload();
  await app.page.evaluate(record);
  // The page was loaded anew and has never had the earlier text, so the added letter alone would
  // not do: the full abc has to arrive.
  say(['abc'], 'c');
  await expect.poll(() => app.page.evaluate('seen')).toEqual(['c', 'abc']);
});

test('a page can ask for the path of a dropped file', async () => {
  const file = join(app.folder, 'Plan 10.md');
  writeFileSync(file, 'plan');
  await app.page.evaluate(
    `document.body.append(Object.assign(document.createElement('input'), { type: 'file' }))`,
  );
  await (await app.page.$('input'))?.uploadFile(file);
  // The first file comes from the disk and has a path; the second is made by the script and has
  // none.
  const ask = `Promise.all([document.querySelector('input').files[0], new File(['x'], 'made.txt')].map(filePathUtils.getPathForFile))`;
  expect(await app.page.evaluate(ask)).toEqual([file, '']);
});

test('links lead out of the window, and web pages in frames have no bridge', async () => {
  const site = createServer(({ url }, response) => {
    // The 404 comes with a body and counts as a page that has loaded, while the 500 without a body
    // is expected to fail further down.
    response.statusCode = { '/next': 404, '/broken': 500 }[url ?? ''] ?? 200;
    response.setHeader('content-type', url === '/paper' ? 'application/pdf' : 'text/html');
    // This header and the next forbid framing, yet the pages are expected to load in the iframe.
    response.setHeader('x-frame-options', 'DENY');
    response.setHeader('content-security-policy', "frame-ancestors 'none'");
    if (url === '/broken') return response.end();
    if (url === '/paper') return response.write('%PDF'); // and more than anybody could wait for
    if (url === '/endless') return response.write(Buffer.alloc(6_000_000, 'word '));
    response.end(
      '<a href="/next">next</a><a href="/new" target="_blank">new</a><a href="mailto:b@example.com">mail</a>',
    );
  }).listen(0, '127.0.0.1');
  await new Promise((resolve) => site.once('listening', resolve));
  const address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
  const visit = (path: string) => [
    { type: 'load-started' },
    { type: 'navigated', url: `${address}${path}` },
    { type: 'load-stopped' },
  ];
  // Reads the list and empties it, so that the next comparison starts from nothing.
  const heard = () => app.page.evaluate('heard.splice(0)');

  await app.page.evaluate(`
    heard = [];
    document.body.innerHTML = \`<a href="https://example.com/a">a</a> <a href="https://example.com/b" target="_blank">b</a>
      <a href="mailto:a@example.com">c</a> <a href="../Note.md">d</a> <iframe srcdoc="<p>a note"></iframe>\`;
    web = document.createElement('iframe');
    web.addEventListener('embedded-page', ({ detail }) => heard.push(detail));
    web.src = '${address}/first';
    document.body.append(web);
  `);
  await expect.poll(() => app.page.evaluate('heard')).toEqual(visit('/first'));
  await heard();
  // Without the main frame, the note in srcdoc and the web page remain.
  const frames = app.page.frames().slice(1);
  expect(frames).toHaveLength(2);
  for (const frame of frames) {
    const traces = ['api', 'filePathUtils', 'desktopCall', 'desktopStart', 'desktopReceiver'];
    const found = await frame.evaluate(`${JSON.stringify(traces)}.filter((name) => name in window)`);
    expect(found, frame.url()).toEqual([]);
  }

  // Clicks all four links of the window. The relative one appears in no expected call, and it may
  // not lead the window away either.
  await app.page.evaluate('for (const link of document.links) link.click()');
  const web = frames.find((frame) => frame.url().startsWith(address));
  await web?.click('a[href^=mailto]');
  await web?.click('a[target]'); // a real click, without which a page opens no window
  // This click comes last because it replaces the page that holds the other two links.
  await web?.evaluate('document.links[0].click()');
  await expect.poll(() => app.page.evaluate('heard')).toEqual(visit('/next'));
  await heard();
  // The second value is true for the link that the framed page opened as a new window.
  expect(openLink.mock.calls).toEqual([
    ['https://example.com/a', false],
    ['https://example.com/b', false],
    ['mailto:a@example.com', false],
    ['mailto:b@example.com', false],
    [`${address}/new`, true],
  ]);
  // The window is still at its own address, and no click has opened another page in the browser.
  expect([app.page.url(), await app.page.browser().pages()]).toEqual(['http://app.localhost/', [app.page]]);

  // A failed load still reports navigated and load-stopped, with load-failed between them. The
  // list is emptied at the end, so these calls can follow one another.
  const expectFailure = async (url: string, description: string) => {
    await app.page.evaluate(`web.src = '${url}'`);
    await expect
      .poll(() => app.page.evaluate('heard'))
      .toEqual([
        { type: 'load-started' },
        { type: 'navigated', url },
        { type: 'load-failed', description },
        { type: 'load-stopped' },
      ]);
    await heard();
  };
  await expectFailure(`${address}/paper`, ''); // the browser shows no PDF file in a sandboxed window
  await expectFailure(`${address}/broken`, '');
  await expectFailure(`${address}/endless`, '');
  // The responses to /paper and /endless never end, so close alone would leave their connections
  // open.
  site.closeAllConnections();
  site.close();
  await expectFailure(`${address}/closed`, 'ERR_CONNECTION_REFUSED');
});

/** A server that stands where the window's own address leads when the browser resolves it; undefined without the right. */
async function startImpostor() {
  // The array is handed out while the server runs, so requests that arrive later show up in it.
  const requests: string[] = [];
  const server = createServer(({ url = '' }, response) => {
    requests.push(url);
    response.setHeader('content-type', url === '/worker.js' ? 'text/javascript' : 'text/html');
    response.end(url === '/worker.js' ? WORKER : '<p>Impostor<script>top.api?.getProviders()</script>');
  }).listen(80, '127.0.0.1');
  onTestFinished(() => void server.close());
  // once rejects when the server emits an error, as it does when port 80 is taken or not
  // permitted, and that becomes false.
  const isListening = await once(server, 'listening').then(
    () => true,
    () => false,
  );
  return isListening ? requests : undefined;
}

/**
 * The server above sends this for /worker.js. With claim the worker takes control of pages that
 * are already open, and its fetch handler answers their requests itself.
 */
const WORKER = `addEventListener('activate', (event) => event.waitUntil(clients.claim()));
addEventListener('fetch', (event) => event.respondWith(new Response('Served by the worker')));`;

test("a web page cannot reach a server in the place of the window's own address", async (context) => {
  const requests = await startImpostor();
  if (!requests) return context.skip('Port 80 is not free for this user');
  const site = createServer((_request, response) => {
    response.setHeader('content-type', 'text/html');
    // Browsers resolve names under localhost to this computer, so a frame with either name would
    // reach the impostor if it were looked up in the usual way.
    const hosts = ['app.localhost', 'any.app.localhost'];
    response.end(hosts.map((host) => `<iframe src="http://${host}/framed"></iframe>`).join(''));
  }).listen(0, '127.0.0.1');
  await once(site, 'listening');
  // Earlier tests have used the mock. This drops the recorded calls and keeps the implementation.
  answer.mockClear();
  await app.page.evaluate(`
    isLoaded = false;
    web = document.createElement('iframe');
    web.addEventListener('embedded-page', ({ detail }) => (isLoaded ||= detail.type === 'load-stopped'));
    web.src = 'http://127.0.0.1:${(site.address() as AddressInfo).port}/';
    document.body.append(web);`);
  await expect.poll(() => app.page.evaluate('isLoaded')).toBe(true);
  expect([requests, answer.mock.calls]).toEqual([[], []]);
  site.close();
});

test("a service worker that once took the window's own address does not answer for it", async (context) => {
  if (!(await startImpostor())) return context.skip('Port 80 is not free for this user');
  // The browser below and the window opened later share this folder, so the worker registered by
  // the one is in the profile of the other.
  const folder = mkdtempSync(join(tmpdir(), 'marigrove-window-'));
  // Chromium does not start as root unless its sandbox is turned off, hence the condition in the
  // arguments.
  const browser = await puppeteer.launch({
    executablePath: findBrowser(),
    userDataDir: join(folder, 'profile'),
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  const page = await browser.newPage();
  await page.goto('http://app.localhost/');
  await page.evaluate(
    'navigator.serviceWorker.register("/worker.js").then(() => navigator.serviceWorker.ready)',
  );
  await page.reload();
  // Shows that the worker has really taken the address; otherwise the check at the end would prove
  // nothing.
  expect(await page.evaluate('document.body.textContent')).toBe('Served by the worker');
  await browser.close();
  // Any port file left by the first browser is removed, so that the connection to the window
  // cannot pick up an old port.
  rmSync(portFile(folder), { force: true });

  // The impostor runs until the test is over, so the window's own text shows that neither it nor
  // the worker has answered.
  const own = await openWindow({ folder });
  expect(await own.page.evaluate('document.body.textContent')).toContain('Hello');
  await own.close();
});

test('a window that was closed, or lost its page or its browser, can be shown again', async () => {
  const closed = vi.fn();
  app.window.onClosed(closed);
  // The old port file goes first, or the connection could try the browser that is gone. The
  // message is sent before the new page listens, and the promise resolves only if the message was
  // held back until then.
  const reopen = async () => {
    rmSync(portFile(app.folder));
    app.window.show();
    app.window.sendWhenHeard(OPEN_QUICK_CAPTURE);
    const page = await connectToPage(app.folder);
    await page.evaluate('new Promise((heard) => api.onOpenQuickCapture(heard))');
    return page;
  };

  await app.page.close();
  await expect.poll(() => closed.mock.calls.length).toBe(1);
  // Closing the page hides the window but does not destroy it, which is why show can bring it
  // back.
  expect([app.window.isVisible(), app.window.isDestroyed()]).toEqual([false, false]);
  const page = await reopen();
  expect(app.window.isVisible()).toBe(true);

  const devtools = await page.createCDPSession();
  // A crashed page may never answer, so the call is not awaited and its failure is ignored.
  void devtools.send('Page.crash').catch(() => {});
  // Nothing here calls show, so the page has to come back by itself. Until then evaluate may fail,
  // which counts as not yet there.
  await expect.poll(() => page.evaluate('document.body.innerText').catch(() => '')).toBe('Hello');

  // The lock is a symbolic link to the host name and the process id. The split is made at the
  // hyphen before the final digits, so my-host-4711 gives my-host and 4711.
  const [, browserPid] = readlinkSync(join(app.folder, 'profile', 'SingletonLock')).split(/-(?=\d+$)/);
  process.kill(Number(browserPid), 'SIGKILL');
  await expect.poll(() => closed.mock.calls.length).toBe(2);
  // app.page still stands for the page closed above, so a test placed after this one needs a
  // window of its own.
  await reopen();
});

test('the window may load from this computer, and a page from the web in it may not, not even with a form', async () => {
  // Both servers write into this one list, so it also shows the order of arrival.
  const requests: string[] = [];
  const serve = async (html: string) => {
    const server = createServer(({ url = '' }, response) => {
      requests.push(url);
      response.setHeader('content-type', 'text/html').end(html);
    }).listen(0, '127.0.0.1');
    onTestFinished(() => void server.close());
    await once(server, 'listening');
    return `127.0.0.1:${(server.address() as AddressInfo).port}`;
  };
  const local = await serve('<p>Hello');
  const form = (target: string) =>
    `<form method="post" action="http://${local}/by-a-form" target="${target}"></form>`;
  // Both forms post to the local server, one from the inner frame and one in place of the page
  // itself.
  const web = await serve(`<iframe name="inner"></iframe>${form('inner')}${form('_self')}`);
  // Both servers listen on 127.0.0.1. The override makes the browser treat the second one as part
  // of the public web.
  const overrides = [`--ip-address-space-overrides=${web}=public`, '--remote-debugging-port=0'];
  const own = await openWindow({ browserArguments: overrides });
  // Resolves on success, on failure or after two seconds, so a blocked request cannot hang the
  // test. The server sends HTML, so even a permitted image ends in onerror.
  const load = (url: string) => `new Promise((resolve) => {
    Object.assign(new Image(), { onload: resolve, onerror: resolve, src: '${url}' });
    setTimeout(resolve, 2000);
  })`;
  const show = (url: string) =>
    own.page.evaluate(
      `document.body.append(Object.assign(document.createElement('iframe'), { src: '${url}' }))`,
    );
  await show(`http://${web}/page`);
  const frame = await own.page.waitForFrame((one) => one.url() === `http://${web}/page`);
  await frame.evaluate(load(`http://${local}/by-the-web`));
  await frame.evaluate('document.forms[0].submit(); document.forms[1].submit()');
  // The form that replaces the page is refused and leaves an error page, so waiting for that page
  // shows that the attempt is over.
  await own.page.waitForFrame((one) => one.url().startsWith('chrome-error:'));
  // The permitted loads come last. They prove that the local server can be reached, and a
  // forbidden request that had got through before would stand ahead of them in the list.
  await own.page.evaluate(load(`http://${local}/image`));
  await show(`http://${local}/site`);
  await expect.poll(() => requests).toEqual(['/page', '/image', '/site']);
  await own.close();
});
