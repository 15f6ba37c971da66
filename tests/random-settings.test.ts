/*
 * Clicks, types and chooses at random in the cards of the settings, and after each step compares
 * everything read from storage with the expected state. That state changes only when a switch or a
 * save button was pressed, and only under the name of that card. The texts a card showed before
 * saving must be found in what is stored for it. At the end the cards of the image services must
 * show as ready exactly those that are active.
 */
import type { ElementHandle } from 'puppeteer-core';
import { expect, test } from 'vitest';

import { sayPreset } from '../src/shared/preset-words';
import { startApp } from './support/app';
import { modelSettings } from './support/model-settings';
import { copySampleVault } from './support/sample-vault';
import { seededRandom } from './support/seeded-random';

/** Another seed gives another sequence of random actions, more steps a longer one. */
const SEED = Number(process.env.SEED ?? 1);
const STEPS = Number(process.env.STEPS ?? 50);

const TABS = ['General', 'Images', 'Search', 'Companion', 'Voice'];
const TEXT_FIELD = 'input:not([readonly], :disabled, [type=checkbox])';
/**
 * The leading dot keeps the search inside the card; without it, XPath would start at the root of
 * the document.
 */
const SAVE = '::-p-xpath(.//button[.="Save" or .="Save and use"])';

test(`what a card stores is what it shows, and no card stores another one (seed ${SEED})`, async () => {
  const random = seededRandom(SEED);
  const model = { url: 'http://127.0.0.1:9/v1', apiKey: 'key-of-the-models' };
  const app = await startApp({ vault: copySampleVault(), settings: modelSettings(model) });
  const open = () => app.page.goto('http://app.localhost/?view=settings');
  await open();

  const images = async () => (await app.api('imageGetProviders')).providers;
  /** What is stored, by the name of its card. */
  const read = async (): Promise<Record<string, unknown>> => {
    // The keys must equal the names that nameOf reads from the cards, because a saved card is
    // looked up by its name. Stored service names therefore go through sayPreset first.
    const services = [...(await images()), ...(await app.api('searchGetProviders')).providers];
    return {
      ...Object.fromEntries(services.map((service) => [sayPreset(service.name, 'en'), service])),
      'Voice Synthesis (TTS)': (await app.api('ttsGetProviderSettings')).providers,
      'Auto Archive': await app.api('getConfig', 'autoArchiveDays'),
      'AI Usage Tracking': await app.api('getLangfuseConfig'),
      'Companion Sprite': await app.api('getConfig', 'pet'),
      'Vault Configuration': await app.api('getConfig', 'inboxPath'),
    };
  };
  // An empty list gives undefined, so callers must be ready to find no card, field or button.
  const anyOf = <Item>(items: Item[]): Item | undefined => items[Math.floor(random() * items.length)];
  const nameOf = (card: ElementHandle) =>
    card.evaluate((element) => element.ariaLabel ?? element.querySelector('h3')?.textContent ?? '');
  // Reads the live value of a field, which includes what was typed and not saved.
  const textsIn = (card: ElementHandle) =>
    card.$$eval(TEXT_FIELD, (fields) =>
      fields.map((field) => ('value' in field ? String(field.value).trim() : '')),
    );
  const choose = async (card: ElementHandle) => {
    const select = anyOf(await card.$$('select'));
    const values = await select?.$$eval('option', (options) => options.map(({ value }) => value));
    if (values) await select?.select(anyOf(values)!);
  };

  let stored = await read();
  for (let step = 0; step < STEPS; step++) {
    // One roll picks the action: below 0.02 a restart, below 0.06 a reload, below 0.25 another
    // tab, below 0.45 a select, below 0.75 typing, and above that a button. A roll of 0.3 uses a
    // select, or changes the tab when no card is visible.
    const dice = random();
    // Takes the innermost sections, so a section that groups several cards does not count as a
    // card itself.
    const card = anyOf(await app.page.$$("main section:not(:has(section), [style*='none'] *)")); // not in a hidden tab
    if (dice < 0.02) await app.restart().then(open);
    else if (dice < 0.06) await open();
    else if (dice < 0.25 || !card) await app.page.locator(`nav ::-p-aria(${anyOf(TABS)})`).click();
    else if (dice < 0.45) await choose(card);
    else if (dice < 0.75) {
      const field = anyOf(await card.$$(TEXT_FIELD));
      await field?.click();
      // The step number makes the typed text differ from step to step. Typing alone must store
      // nothing: the comparison at the end of the step still expects the old state.
      if (field) await app.page.keyboard.type(`${step}`);
    } else {
      const name = await nameOf(card);
      const button = anyOf(await card.$$(dice < 0.8 ? '[role=switch]:enabled' : SAVE));
      // Taken before the click, as this is what the card showed when it was saved. For a switch
      // the list stays empty, so unsaved text is not looked for.
      const texts = dice < 0.8 ? [] : await textsIn(card);
      await button?.click();
      if (button) {
        const text = async () => JSON.stringify((await read())[name]) ?? '';
        for (const shown of texts)
          await expect.poll(text, { message: `${name}, step ${step}` }).toContain(shown);
        // Leaves a moment for further writes, then accepts the new state of this card alone. A
        // change under another name makes the comparison below fail.
        await app.page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 100)));
        stored = { ...stored, [name]: (await read())[name] };
      }
    }
    expect(await read(), `step ${step}`).toEqual(stored);
  }

  // Loaded anew, so the cards are drawn from what is stored and not from what the window still
  // remembers.
  await open();
  await app.page.locator('nav ::-p-aria(Images)').click();
  await app.page.waitForSelector('section section');
  const cards = await app.page.$$('section section');
  const ready = await Promise.all(
    cards.map(async (card) => [await nameOf(card), Boolean(await card.$('::-p-text(Ready)'))]),
  );
  expect(ready).toEqual((await images()).map(({ name, active }) => [sayPreset(name, 'en'), active]));
}, 180_000);
