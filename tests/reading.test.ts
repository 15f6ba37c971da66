/*
 * Checks how the window shows answers and web pages: code, diagrams, charts, hostile content,
 * previews in tabs, focus, printing and scrolling. A local web server provides the pages, and one
 * chat screen is shared by all tests. Its conversation grows from test to test, so their order
 * matters: printing, for instance, expects the long code of the first test and ends with the
 * answer about the greedy page.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';

const PICTURE = Buffer.from(
  'R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', // one pixel
  'base64',
);
/**
 * Every 50 ms this page takes the focus, tries to open a window and raises an alert. Its button
 * asks for three windows with one click.
 */
const RUDE_PAGE = `<input><button onclick="for (let n = 0; n < 3; n++) window.open('/opened' + n)">Open</button><script>
  setInterval(() => { document.querySelector('input').focus(); open('/unasked'); alert('Look at me!'); }, 50);
</script>`;
/**
 * Takes the focus every 20 ms but raises no alert, so one can type into it and see where later
 * letters go.
 */
const GREEDY_PAGE = `<input><script>setInterval(() => document.querySelector('input').focus(), 20)</script>`;
const web = createServer((request, response) => {
  if (request.url === '/picture') return response.setHeader('content-type', 'image/gif').end(PICTURE);
  if (request.url === '/moved') return response.writeHead(302, { location: '/page' }).end();
  if (request.url === '/archive') return response.setHeader('content-type', 'application/zip').end('PK');
  if (request.url === '/rude') return response.setHeader('content-type', 'text/html').end(RUDE_PAGE);
  if (request.url === '/greedy') return response.setHeader('content-type', 'text/html').end(GREEDY_PAGE);
  // Any other path gets a page that names its own address, by which the tests recognise where they
  // are. The header tells browsers not to show it in a frame, yet the preview is expected to show
  // it.
  return response
    .setHeader('content-type', 'text/html')
    .setHeader('x-frame-options', 'DENY')
    .end(`<p>This is ${request.url}.</p><a href="/next">Go on</a> <a href="/other" target="_blank">Open</a>`);
});
let site: string;
let chat: Awaited<ReturnType<typeof openChatScreen>>;

beforeAll(async () => {
  // Port 0 lets the system choose a free port, so the address is known only once the server
  // listens.
  await new Promise<void>((resolve) => web.listen(0, '127.0.0.1', resolve));
  site = `http://127.0.0.1:${(web.address() as AddressInfo).port}`;
  chat = await openChatScreen();
});
// The void keeps the server out of the hook's result; the hook does not wait for open connections
// to end.
afterAll(() => void web.close());

test('long code scrolls by under its head', async () => {
  const { page, model } = chat;
  model.reply(`\`\`\`js\n${'let a = 1;\n'.repeat(200)}\`\`\`\n\nThat is all.`);
  await chat.send('Write long code');
  await chat.sees('That is all.');
  // Brings the end of the code into view and scrolls on by up to 500 pixels, so a head that did
  // not stick would be gone. The element found at a point inside the head must be the head itself,
  // and not code painted over it.
  const isHeadInFront = await page.$eval('.code-block', (block) => {
    block.querySelector('.code-lines')!.scrollIntoView({ block: 'end', behavior: 'instant' });
    block.closest('[role=log]')!.scrollBy({ top: 500, behavior: 'instant' });
    const head = block.querySelector('figcaption')!;
    const { left, top } = head.getBoundingClientRect();
    return block.ownerDocument.elementFromPoint(left + 20, top + 18) === head;
  });
  expect(isHeadInFront).toBe(true);
  const copied = await page.$eval('.code-block', (block) => {
    block.ownerDocument.getSelection()!.selectAllChildren(block);
    return String(block.ownerDocument.getSelection());
  });
  expect(copied.slice(0, 10)).toBe('let a = 1;'); // without the head
  await chat.click('Message'); // takes the selection back, or what the next test types would be lost
});

test('a screen reader reads the words of a diagram', async () => {
  chat.model.reply('```mermaid\nflowchart LR\n  A[Kettle] --> B[Cup]\n```');
  await chat.send('Draw a diagram');
  await chat.page.waitForSelector('::-p-aria(Diagram)');
  const read = await chat.page.accessibility.snapshot();
  // The snapshot becomes a single line of JSON, so the pattern can reach across nodes. It also
  // demands that Kettle is read before Cup.
  expect(JSON.stringify(read)).toMatch(/Kettle.*Cup/);
});

test('a year on the axis of a chart has no comma, and a larger number has one', async () => {
  const { page, model } = chat;
  // The words of a chart are pixels on a canvas, so they are noted while they are painted. The
  // replacement still calls the real function, and it must be in place before the chart is drawn.
  // Without a declaration, painted becomes a global that the poll can read.
  await page.evaluate(`
    painted = [];
    const { fillText } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.fillText = function (text, ...place) {
      painted.push(text);
      fillText.call(this, text, ...place);
    };
  `);
  // The x values 2020.5 and 2021 have to be painted without a comma, the y value 3e4 as 30,000.
  const chart = {
    xAxis: {},
    yAxis: {},
    series: [{ type: 'line', data: [2020.5, 2021].map((x) => [x, 3e4]) }],
  };
  model.reply(`\`\`\`echarts\n${JSON.stringify(chart)}\n\`\`\``);
  await chat.send('Draw a chart');
  await expect
    .poll(() => page.evaluate('painted'))
    .toEqual(expect.arrayContaining(['2020.5', '2021', '30,000']));
});

/** A text with every known attempt to run a script in the window (XSS) or to navigate it away. */
const hostile = () => {
  // Leaves two traces if it runs, a dark theme and window.ran, and the test looks for both.
  const attack = "api.setTheme('dark'); window.ran = true";
  // If this survived as HTML, a failed load of the picture would run the attack without any click.
  const tag = `<img src=x onerror="${attack}">`;
  // ECharts options can carry links and markup of their own: the link of a title opens on a click,
  // and a tooltip can be built from HTML. That is why the test clicks on the charts.
  const chart = {
    title: { text: 'Chart', link: `javascript:${attack}`, target: 'self' },
    tooltip: { formatter: `${tag}<iframe src="${site}"></iframe>` },
    xAxis: { data: [tag] },
    yAxis: {},
    series: [{ type: 'bar', data: [1] }],
  };
  // Tries the attack as plain HTML, as links, in a callout, in a diagram and in a chart. Inside
  // the diagram the double quotes become single ones, because the label is itself enclosed in
  // double quotes.
  return `${tag}

<script>${attack}</script> <iframe src="${site}"></iframe>

[run](javascript:${encodeURIComponent(attack)}) [leave](/elsewhere) [data](data:text/html,x)

> [!note] ${tag}
> ${tag}

\`\`\`mermaid
flowchart LR
  A["${tag.replaceAll('"', "'")}"] --> B
  click A "javascript:${encodeURIComponent(attack)}"
\`\`\`

\`\`\`echarts
${JSON.stringify(chart)}
\`\`\`

![from the web](${site}/picture)

The end.`;
};

test('no script or link in an answer or a note can take over the window (XSS), and images from the web are shown', async () => {
  const { page, app, model } = chat;
  // The hostile text arrives twice, as a note written by a tool call and as the answer, so two
  // diagrams, two charts and two pictures are expected below.
  const note = { name: 'write_file', args: { path: 'Inbox/Odd.md', content: hostile() } };
  model.reply({ toolCalls: [note] }, hostile());
  await chat.send('Write an odd note');
  await chat.sees('The end.'); // until then the answer moves
  // The conversation still holds the diagram of an earlier test, which is left out by its word
  // Kettle.
  const countDiagrams = () =>
    page.$$eval('.diagram svg', (all) => all.filter((one) => !one.textContent.includes('Kettle')).length);
  await expect.poll(countDiagrams).toBe(2);
  await expect.poll(() => page.$$('[aria-label="Chart · Chart"] canvas')).toHaveLength(2);
  for (const chart of await page.$$('[aria-label="Chart · Chart"] canvas')) await chart.click();
  // A click made by script also reaches links that are out of view. One that led away from the
  // window would change the path checked at the end.
  await page.$$eval('.reading a', (links) => links.forEach((link) => link.click()));

  const pictures = await page.$$('.reading img');
  expect(pictures).toHaveLength(2);
  for (const picture of pictures) {
    // Brought into view first, in case the picture loads only there. A width of 1 shows that the
    // one-pixel image has arrived, as a broken picture would report 0.
    await picture.scrollIntoView();
    await expect.poll(() => picture.evaluate(({ naturalWidth }) => naturalWidth)).toBe(1);
  }
  expect(await page.$$('iframe')).toHaveLength(0);
  expect(await page.evaluate('window.ran')).toBeUndefined();
  expect((await app.api('getTheme')).theme).not.toBe('dark');
  expect(new URL(page.url()).pathname).toBe('/');
});

test('a web page opens beside the chat, is followed, read again, and asks for tabs instead of windows', async () => {
  const { page } = chat;
  // The address answers with a redirect, so the preview has to arrive at /page before there is a
  // link to follow.
  chat.model.reply(`Read [this page](${site}/moved).`);
  await chat.send('What shall I read?');
  await chat.click('this page');
  // Looks up the frame anew for each use, since another page or tab may have replaced it.
  const inPage = async (text: string) => {
    const frame = await (await page.waitForSelector('iframe'))!.contentFrame();
    return frame.locator(`::-p-text(${text})`);
  };
  /** The browser drops a click on a page that it has loaded and not painted yet. */
  const follow = (link: string, address: string) =>
    expect
      .poll(async () => {
        // Clicks again until the new address appears. The search covers the window and not the
        // frame, so it is the address shown around the page that counts.
        await (await inPage(link)).click();
        await wait(500);
        return page.$(`::-p-text(${site}${address})`);
      })
      .not.toBeNull();
  await follow('Go on', '/next');
  // Has to read the page reached by the link again, not the one the preview began with.
  await chat.click('Refresh');
  await (await inPage('This is /next.')).wait();
  await follow('Open', '/other');
  await (await inPage('This is /other.')).wait();
  expect(await page.$$('[role=tab]')).toHaveLength(3);

  chat.model.reply(`Fetch [the archive](${site}/archive).`);
  await chat.send('Is there more?');
  await chat.click('the archive'); // a download, which the preview does not show
  await chat.sees('Open in your browser');
  expect(await page.$$eval('iframe', ([frame]) => frame?.title)).toBe(`${site}/archive`);
});

test('an embedded page can neither block the window, nor take the focus, nor open tabs by itself', async () => {
  const { page } = chat;
  chat.model.reply(`Read [the rude page](${site}/rude).`);
  await chat.send('What else?');
  await chat.click('the rude page');
  await chat.sees(`${site}/rude`);
  await page.click('[role=textbox]');
  // At 30 ms a letter, the 23 letters take about 0.7 seconds, during which the timer of the page
  // comes round many times. If it got the focus even once, letters would be missing.
  await page.keyboard.type('typed into the composer', { delay: 30 });
  expect(await page.$eval('[role=textbox]', ({ textContent }) => textContent)).toBe(
    'typed into the composer',
  );

  const frame = await page.waitForFrame(`${site}/rude`);
  const button = (await frame.waitForSelector('button'))!; // opens three windows at once
  button.click().catch(() => {}); // its confirmation never comes when the new tab has taken the frame's place by then
  await chat.sees(`${site}/opened0`);
  // The whole markup of a tab is searched, so the address is found in an attribute, too. Of the
  // three windows asked for with one click, one may become a tab.
  const tabs = await page.$$eval('[role=tab]', (all) => all.map((tab) => tab.outerHTML));
  expect(tabs.filter((tab) => tab.includes('/opened'))).toHaveLength(1);
});

test('a click into an embedded page does not let it take the focus later', async () => {
  const { page } = chat;
  chat.model.reply(`Read [the greedy page](${site}/greedy).`);
  await chat.send('Anything else?');
  await chat.click('the greedy page');
  const isReady = async (one: Frame) => one.url() === `${site}/greedy` && (await one.$('input')) !== null;
  // A frame that goes away while it is being asked throws, which here counts as not ready yet.
  const frame = await page.waitForFrame((one) => isReady(one).catch(() => false));
  await frame.click('input');
  await frame.waitForFunction('document.hasFocus()'); // the page runs in another process
  await page.keyboard.type('for the page');
  await page.click('[role=textbox]');
  // With 100 ms between letters, the 20 ms timer of the page has several chances to take the focus
  // back.
  await page.keyboard.type('for the agent', { delay: 100 });
  // Up to two letters may go astray: if the page ends with "for the pagefo", the composer still
  // has to end with "r the agent".
  expect([await chat.draft(), await frame.$eval('input', ({ value }) => value)]).toEqual([
    expect.stringMatching(/r the agent$/), // the first letters may still reach the page
    expect.stringMatching(/^for the page(f|fo)?$/),
  ]);
});

test('the whole conversation is printed, and nothing of the window around it', async () => {
  const { page } = chat;
  // Nothing is sent to a printer. The print styles apply to the live page, so its text and height
  // can be measured.
  await page.emulateMediaType('print');
  const { text, first, height } = await page.$eval('body', (body) => ({
    text: body.innerText,
    first: (body.querySelector('[data-message-id]') as typeof body).innerText,
    height: body.parentElement!.scrollHeight,
  }));
  // Switched back before the checks, so a failure does not leave the shared window in print style
  // for the next test.
  await page.emulateMediaType('screen');
  // Beginning with the first message and ending with the last answer leaves no room for text of
  // the window before or after them.
  expect(text.trimStart().startsWith(first.trim())).toBe(true);
  expect(text).toMatch(/the greedy page\.\s*$/);
  expect(height).toBeGreaterThan(3000); // more than the window, for 200 lines of code
});

test('a mind map stays where one has scrolled it while the answer goes on', async () => {
  // Indentation sets the level in a mind map. Number 0 to Number 5 go from two steps to seven and
  // form one chain; Number 6 is back at two steps and starts the second branch under the root.
  const names = Array.from({ length: 12 }, (_, at) => `${'  '.repeat((at % 6) + 2)}Number ${at}`); // two long branches
  // These pieces keep the answer growing after the diagram is complete, so the scrolling below
  // happens while text still arrives.
  const words = Array.from({ length: 40 }, () => 'and on ');
  chat.model.reply({
    text: [`\`\`\`mermaid\nmindmap\n  Root\n${names.join('\n')}\n\`\`\`\n\n`, ...words, 'to its end.'],
    delayMs: 50,
  });
  await chat.send('Draw a mind map');
  const box = await chat.page.waitForSelector('.diagram:has(.mermaid-mindmap)');
  expect(await box?.evaluate((one) => one.scrollLeft)).toBeGreaterThan(0); // in its middle
  // Jumps without an animation, so no movement of its own can disturb the position compared at the
  // end.
  await box?.evaluate((one) => one.scrollTo({ left: 0, behavior: 'instant' }));
  await chat.sees('to its end.');
  // A larger value would mean that the map was moved again while the answer grew.
  expect(await box?.evaluate((one) => one.scrollLeft)).toBe(0);
});
