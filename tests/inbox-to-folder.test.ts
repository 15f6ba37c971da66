/*
 * Follows two notes, one captured from a web page and one written directly, from the inbox to the
 * folder the model proposes, and then reads one in the notes view. The model's replies are fixed
 * by patterns, so the proposals are known in advance. Accepting, undoing and accepting again
 * happen on the same two files, and the reading at the end needs them filed.
 */
import { appendFileSync, existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { afterAll, beforeAll, expect, test } from 'vitest';
import { parse } from 'yaml';

import { type App, startApp } from './support/app';
import { makeVault } from './support/make-vault';
import { type ModelEndpoint, startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';
import { playServer } from './support/played-server';
import { pressKeys } from './support/press-keys';

let model: ModelEndpoint;
let app: App;
/**
 * Gives the proposal something to meet: the folder `Projects/AI` and the tag "garden" exist
 * already, while "beans" is new.
 */
const vault = makeVault({ 'Projects/AI/plan.md': '---\ntags: [garden]\n---\nA plan' });

// The endpoint has to run first, since the settings of the app are made from it.
beforeAll(async () => {
  model = await startModelEndpoint();
  app = await startApp({ vault, settings: { ...modelSettings(model), language: 'en' } });
});
afterAll(() => model.close());

const open = (view: string) => app.page.goto(`http://app.localhost/?view=${view}`);
const sees = (text: string) => app.page.locator(`::-p-text(${text})`).wait();
const click = (name: string) => app.page.locator(`::-p-aria(${name})`).click();
const read = (path: string) => readFileSync(join(vault, path), 'utf8');

test('captured notes go from the inbox to their folder, where they are read', async () => {
  model.replyTo(
    /请用 JSON 格式回复：\{"title"/,
    '{"title": "Beans: a story", "summary": "They grow.", "tags": []}',
  );
  // The folder comes in lower case, with a backslash and marked as new, yet has to lead to the
  // existing `Projects/AI`. The tags lose their "#" on the way.
  model.replyTo(
    /^# PARA/,
    JSON.stringify({
      folderSuggestions: [{ folder: 'projects\\ai', reason: 'It fits.', isNew: true }],
      tags: ['#garden', '#beans'],
      newTags: ['#beans'],
      reason: 'Topic: beans',
    }),
  );
  await open('inbox');
  await sees('No files in Inbox.');
  const text = `<title>Beans</title><article><p>${'Beans like the sun. '.repeat(30)}</p></article>`;
  const page = await playServer({ type: 'text/html', body: text });
  const { path } = await app.api('captureUrl', page.address);
  await sees('1 file');
  await app.api('writeFile', 'Inbox/later.md', 'Later'); // the inbox folder did not exist when the view was opened
  await sees('2 files');

  await click('AI Recommend All');
  await sees('Batch analysis complete');
  await sleep(500); // a click on a proposal that has only just come to its place does not count
  await app.page.focus('tbody tr:first-child td:last-child button');
  await pressKeys(app.page, ['Enter']);
  await sees('Moved: Projects/AI/');
  await click('Undo');
  await sees('2 files');
  // Undo must bring back the content as well as the place: "Later" stands there again without the
  // front matter that filing adds.
  expect([existsSync(join(vault, path)), read('Inbox/later.md')]).toEqual([true, 'Later']);
  await sleep(500);
  await app.page.focus('tbody tr:first-child td:last-child button');
  await pressKeys(app.page, ['Enter']);
  await sees('1 file');
  // Once a row has gone, the focus must be on the button of the next, so the following Enter needs
  // no `focus` call.
  expect(await app.page.evaluate('document.activeElement.textContent')).toBe('Accept');
  await sleep(500);
  await pressKeys(app.page, ['Enter']);
  await sees('No files in Inbox.');

  const filed = `Projects/AI/${path.replace('Inbox/', '')}`;
  expect([existsSync(join(vault, 'projects')), read('Projects/AI/later.md')]).toEqual([
    false,
    '---\nreason: "Topic: beans"\ntags: ["garden", "beans"]\n---\nLater',
  ]);
  // Splitting at the "---" lines gives an empty text, the front matter and the body, hence index
  // 1. The colon in "Beans: a story" would break the YAML if it were written without quotes.
  expect(parse(read(filed).split('---\n')[1] ?? '')).toMatchObject({
    title: 'Beans: a story',
    tags: ['garden', 'beans'],
    reason: 'Topic: beans',
    sourceUrl: page.address,
  });

  await open('notes');
  await app.page.locator('[role=treeitem] ::-p-text(AI)').click();
  await app.page.locator('[role=option] ::-p-text(Beans: a story)').click();
  await sees('Beans like the sun.');
  // Written straight to the disk, past the program, so the open note has to notice the change by
  // itself.
  appendFileSync(join(vault, filed), '\n\nAnd the rain.');
  await sees('And the rain.');
});
