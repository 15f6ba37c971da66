/*
 * Follows the capture of a web page from its address to the note in the inbox, through
 * captureUrlToInbox, the agent's tool, loadArticle and fetchHtml. Pages and the model's answers
 * come from servers that the tests start, while the hidden browser is a mock that fails unless a
 * test gives it a page. Each test gets a new vault and starts without a model; the model endpoint
 * is shared by them all.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import { type ModelEndpoint, startModelEndpoint } from '../../../tests/support/model-endpoint';
import { modelSettings } from '../../../tests/support/model-settings';
import { playServer } from '../../../tests/support/played-server';
import { loadHiddenPage } from '../../platform/desktop/system';
import { AddressRefused, validateUrl } from '../../platform/http';
import { captureUrlTool } from '../ai-tools/capture-url-tool';
import { setConfig } from '../settings/config-store';
import { setVaultPath } from '../vault/current-vault';
import { parseFrontmatter } from '../vault/notes/frontmatter';
import { closeVaultIndexer, initVaultIndexer } from '../vault/open-index';
import { captureUrlToInbox } from './capture-url';
import { fetchHtml } from './fetch-html';
import { loadArticle } from './load-article';

// With `spy` the module keeps its real functions and records their calls, so that loadHiddenPage
// can be replaced test by test.
vi.mock('../../platform/desktop/system', { spy: true });

const DESCRIBED = /^从以下网页内容中提取摘要和标签/;
/**
 * Fourteen words, with a space at the end so that copies can follow one another. The 20 copies in
 * `page` make 280 words, which at 200 a minute round up to a reading time of 2.
 */
const TEXT = 'Plants want water and light, and somebody who looks after them now and then. ';
const page = (title: string) => ({
  type: 'text/html',
  body: `<html><head><title>${title}</title></head><body><article><p>${TEXT.repeat(20)}</p></article></body></html>`,
});

let model: ModelEndpoint;
let vault: string;

beforeAll(async () => {
  model = await startModelEndpoint();
});
afterAll(() => model.close());
beforeEach(() => {
  vault = makeVault();
  setVaultPath(vault);
  setConfig('models', []);
  vi.mocked(loadHiddenPage).mockRejectedValue(new Error('The page did not load in time'));
});
// Also forgets the recorded calls, since several tests count how often the browser was asked.
afterEach(() => vi.mocked(loadHiddenPage).mockReset());

const inbox = () => readdirSync(join(vault, 'Inbox')).toSorted();

// The played server runs on this computer. The tool turns its address down, while
// captureUrlToInbox, called without options, loads it.
test('the agent may save no page of this computer, but a person may', async () => {
  const { address } = await playServer(page('Local'));
  const { content } = await captureUrlTool.execute('1', { url: address });
  expect(content).toMatchObject([{ text: expect.stringContaining('internal addresses is not allowed') }]);
  expect((await captureUrlToInbox(address)).path).toBe('Inbox/Local.md');
});

test('a page becomes a note that the model has described', async () => {
  const { providers, models } = modelSettings(model);
  setConfig('providers', providers);
  setConfig('models', models);
  // The record stands in a fence after other words and has to be found there. Its summary holds a
  // line break before `---`, which becomes a space in the note, and the number among the tags
  // becomes text.
  model.replyTo(
    DESCRIBED,
    'Here:\n```json\n{"title": "a/b: c?", "summary": "On \\"plants\\"\\n---", "tags": ["x", 2]}\n```',
  );
  const { address } = await playServer(page('Plants'));
  // The notes must exist before the indexer starts. `soil` is in both and `garden` in one, and the
  // request to the model has to name them in that order.
  putFiles(vault, { 'a.md': '---\ntags: [soil]\n---', 'b.md': '---\ntags: [soil, garden]\n---' });
  await initVaultIndexer();

  const { path, result } = await captureUrlToInbox(address);
  await closeVaultIndexer();

  expect(JSON.stringify(model.requests.at(-1))).toContain('soil, garden');

  // Characters that do not suit a file name become hyphens here, while the title in the
  // frontmatter keeps them.
  expect(path).toBe('Inbox/a-b- c-.md');
  const { frontmatter, body } = parseFrontmatter(readFileSync(join(vault, path), 'utf8'));
  expect(frontmatter).toEqual({
    title: 'a/b: c?',
    summary: 'On "plants" ---',
    tags: ['x', '2'],
    sourceUrl: address,
    capturedAt: expect.stringMatching(/^\d{4}-.*Z$/),
    wordCount: '280',
    readingTime: '2',
  });
  expect(body).toBe(result.markdown);
  // The model's title does not contain `Plants`, so the page's own title is put above the text as
  // a heading and is not lost.
  expect(body).toMatch(/^# Plants\n\nPlants want water/);
});

test.each([
  ['no model', () => setConfig('models', [])],
  ['an answer without a record', () => model.replyTo(DESCRIBED, 'I cannot do that.')],
  ['a broken record', () => model.replyTo(DESCRIBED, '{"title": }')],
  ['a refusal', () => model.replyTo(DESCRIBED, { status: 500, body: {} })],
])('with %s the note has the title of the page and the beginning of its text', async (_, prepare) => {
  const { providers, models } = modelSettings(model);
  setConfig('providers', providers);
  setConfig('models', models);
  // Comes after the settings, because the first case takes the models away again.
  prepare();
  const { address } = await playServer(page('Plants'));
  const { result } = await captureUrlToInbox(address);
  // TEXT has 77 characters, so two copies are enough for a summary of 100, which ends within the
  // second `light`.
  expect(result).toMatchObject({ title: 'Plants', summary: TEXT.repeat(2).slice(0, 100).trim(), tags: [] });
});

test('a page lands in the vault for which it was captured, also when another one is opened meanwhile', async () => {
  const { address } = await playServer(page('Plants'));
  // Not awaited yet: the capture reads the vault path before its first await, so the change on the
  // next line comes too late to move the note.
  const capture = captureUrlToInbox(address);
  setVaultPath(makeVault());
  await capture;
  expect(inbox()).toEqual(['Plants.md']);
});

test('notes never replace one another, and every title makes a name', async () => {
  // The name with the emoji would have 81 UTF-16 units. A cut at 80 would split the emoji, so it
  // is dropped whole and 79 letters remain.
  const titles = ['Same', 'Same', '...hidden\u0007', `${'x'.repeat(79)}😀`, ' ', 'CON?'];
  // One after the other, so that the second `Same` finds the first one already there.
  for (const title of titles) await captureUrlToInbox((await playServer(page(title))).address);
  expect(inbox()).toEqual(
    ['Same.md', 'Same 2.md', 'hidden.md', `${'x'.repeat(79)}.md`, 'Untitled.md', 'CON-.md'].toSorted(),
  );
});

test('words are saved without the soft hyphens at which a page may break them', async () => {
  const { type, body } = page('Die Bundes&shy;regierung');
  const headline = JSON.stringify({ '@context': 'https://schema.org', '@type': 'Article', headline: '*' });
  // The escape is put in after JSON.stringify, which would double its backslash. In the page it is
  // still six plain characters and becomes a soft hyphen only when the JSON is parsed, so cleaning
  // the page's text alone would miss it.
  const script = `<script type="application/ld+json">${headline.replace('*', 'Die Bundes\\u00adregierung')}</script>`;
  const article = body
    .replace('</head>', `${script}</head>`)
    .replace('<p>', '<p>Bundes\u00adkanzler&shy;amt. ');
  // First the title can come from the headline in the script, then only from the title element.
  // Both notes go to the same inbox, hence the optional ` 2`.
  for (const html of [article, article.replace(script, '')]) {
    const { path } = await captureUrlToInbox((await playServer({ type, body: html })).address);
    expect(path).toMatch(/^Inbox\/Die Bundesregierung( 2)?\.md$/);
    expect(readFileSync(join(vault, path), 'utf8')).toMatch(
      /^---\ntitle: Die Bundesregierung\n[^]*\nBundeskanzleramt\. /,
    );
  }
});

test('a failure is reported, and leaves no note', async () => {
  putFiles(vault, { 'Inbox/old.md': '' });
  // The tool does not throw: its failures come back as JSON text, which is parsed here.
  const run = async (url: string) => {
    const { content } = await captureUrlTool.execute('call', { url });
    return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
  };
  const failed = (reason: string) => ({ error: `Capture failed: ${reason}` });
  const { address } = await playServer({ status: 403, body: 'no' });
  // A 403 leads to the hidden browser, and the error of that second attempt is the one that is
  // reported.
  await expect(captureUrlToInbox(address)).rejects.toThrow('The page did not load in time');
  expect(loadHiddenPage).toHaveBeenCalledExactlyOnceWith(
    address,
    expect.objectContaining({ width: 1280, height: 800, timeoutMs: 15_000, settleMs: 2000 }),
  );
  expect(await run('nonsense')).toEqual(failed('Invalid URL: nonsense'));
  expect(await run('file:///etc/passwd')).toEqual(
    failed('Unsupported protocol: file:. Only http/https allowed.'),
  );
  // Still the one call from above: neither of the two unusable addresses got as far as the
  // browser.
  expect(loadHiddenPage).toHaveBeenCalledOnce();
  setVaultPath('');
  // The tool would refuse this local address too, but the vault is asked for first, so its failure
  // is the one reported.
  expect(await run((await playServer(page('A'))).address)).toEqual(failed('Vault path not configured'));
  expect(inbox()).toEqual(['old.md']);
});

test('the links of a page lead where they lead on its site, also after a redirect', async () => {
  const body = `<title>A</title><article><p>${TEXT.repeat(9)}<a href="next">more</a></p></article>`;
  const site = await playServer({ type: 'text/html', body });
  // The slash at the end matters: `next` is resolved against `/blog/a/` and gives `/blog/a/next`;
  // without it the result would be `/blog/next`.
  const short = await playServer({ status: 301, headers: { location: `${site.address}/blog/a/` } });
  expect((await loadArticle(short.address)).markdown).toContain(`[more](${site.address}/blog/a/next)`);
});

test('a plain text keeps its lines, and a picture is no page', async () => {
  // Read as HTML or Markdown, the tag, the entity and the `#` would change their meaning; the
  // fence keeps them as they are.
  const text = await playServer({ type: 'text/plain; charset=utf-8', body: 'if a <b>:\n  # c &amp; d' });
  expect((await loadArticle(text.address)).markdown).toBe('```\nif a <b>:\n  # c &amp; d\n```');
  const picture = await playServer({ type: 'image/png', body: 'PNG' });
  await expect(loadArticle(picture.address)).rejects.toThrow('This is no page to read but image/png');
});

test('a page that refuses the request is loaded in a browser, but never one that the guard refuses', async () => {
  vi.mocked(loadHiddenPage).mockResolvedValue('<p>shown</p>');
  const refusing = await playServer({ status: 403 });
  expect(await fetchHtml(refusing.address)).toBe('<p>shown</p>');
  expect(refusing.requests[0]?.headers).toMatchObject({
    'user-agent': expect.stringContaining('Chrome/'),
    'accept-language': 'en,zh-CN;q=0.8,zh;q=0.7',
  });
  setConfig('language', 'zh');
  await fetchHtml(refusing.address);
  expect(refusing.requests[1]?.headers['accept-language']).toBe('zh-CN,zh;q=0.9,en;q=0.8');

  const sly = await playServer({ status: 302, headers: { Location: 'http://10.0.0.1/' } });
  // Lets the first server pass, though it is a local address, so that the refusal can only come
  // from the target of the redirect.
  const guard = (address: string) => {
    if (!address.startsWith(sly.address)) validateUrl(address);
  };
  await expect(fetchHtml(sly.address, { guard })).rejects.toThrow(AddressRefused);
  // The two calls are those for the 403 answers above; the refused redirect adds none.
  expect(loadHiddenPage).toHaveBeenCalledTimes(2);
});

test('a page that is filled by its scripts is read after they have run, and one that is gone is refused', async () => {
  const empty = await playServer({
    type: 'text/html',
    body: '<html><head><title>Plants</title></head><body><div id="app"></div></body></html>',
  });
  vi.mocked(loadHiddenPage).mockResolvedValue(page('Plants').body);
  expect((await captureUrlToInbox(empty.address)).result.wordCount).toBe(280);

  // The reset also sets the count back to zero, so the single call expected below is the one for
  // the empty page. Neither the 404 nor the closed server may add another.
  vi.mocked(loadHiddenPage).mockReset().mockRejectedValue(new Error('No browser'));
  await expect(captureUrlToInbox(empty.address)).rejects.toThrow('There is no text on this page');
  // The body has a full 280 words, so it is the status that decides here and not a lack of text.
  const gone = await playServer({ status: 404, type: 'text/html', body: page('Page not found').body });
  await expect(captureUrlToInbox(gone.address)).rejects.toThrow('There is no page at this address (404)');
  gone.close();
  await expect(captureUrlToInbox(gone.address)).rejects.toThrow('ECONNREFUSED');
  expect(loadHiddenPage).toHaveBeenCalledOnce();
  expect(inbox()).toEqual(['Plants.md']);
});

// Both pages have plenty of words, 126 and 280, so counting them would not show that the content
// is still to come.
test.each([
  ['a list that loads', `<main><p>${TEXT.repeat(9)}</p><p>Loading departures…</p></main>`],
  ['an empty page above a long footer', `<div id="app"></div><footer><p>${TEXT.repeat(20)}</p></footer>`],
])('%s is waited for, and a page without it says so', async (_, start) => {
  // beforeEach leaves the language alone and an earlier test sets it to `zh`, but the notice
  // expected below is English.
  setConfig('language', 'en');
  const script = '<script>fill()</script>';
  const { address } = await playServer({ type: 'text/html', body: `<title>Port</title>${start}${script}` });
  // The browser still fails here, so the page is used as it was served, with the notice in front.
  expect((await loadArticle(address)).markdown).toMatch(/^\*Scripts fill this page, and they could not run/);
  const filled = `<title>Port</title><main><p>${TEXT.repeat(9)}</p><p>Line 4 at 17:30</p></main>${script}`;
  vi.mocked(loadHiddenPage).mockResolvedValue(filled);
  // The filled page keeps its script, yet the text has to begin with `Plants`: a script alone must
  // not bring the notice back.
  expect((await loadArticle(address)).markdown).toMatch(/^Plants[^]+Line 4 at 17:30$/);
});
