import axe from 'axe-core';
import type { ElementHandle } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../src/shared/default-settings';
import type { Language } from '../src/shared/types/settings';
import { type App, startApp } from './support/app';
import { type ModelEndpoint, startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';
import { pressKeys } from './support/press-keys';
import { sampleSchedule } from './support/sample-schedule';
import { copySampleVault } from './support/sample-vault';

let model: ModelEndpoint;
let app: App;
beforeAll(async () => {
  model = await startModelEndpoint();
});
afterAll(() => model.close());

async function start(language: Language): Promise<void> {
  const memorySystem = { ...DEFAULT_MEMORY_SYSTEM_CONFIG, enabled: true, embeddingModelId: 'embedding' };
  const settings = { ...modelSettings(model), memorySystem, schedule: sampleSchedule(), language };
  app = await startApp({ vault: copySampleVault(), settings });
  await app.page.setViewport({ width: 1280, height: 5000 }); // what must be scrolled into view is not judged
  await app.page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }]); // nor what fades in
}

/**
 * Every view, and what opens in it: a path of accessible names to click. "Control+k" presses keys, and "…:2" clicks
 * with the right button.
 */
const PLACES: [view: string, ...path: string[]][] = [
  ['chat'],
  ['chat', 'Bread for eight people'],
  ['chat', 'Bread for eight people:2'],
  ['chat', 'Bread for eight people:2', 'Delete'],
  ['chat', 'Add context'],
  ['chat', 'New Folder'],
  ['chat', 'Skills'],
  ['chat', 'Tools'],
  ['chat', 'Played Large'],
  ['chat', 'Control+k'],
  ['schedules', 'Morning look at the balcony'],
  ['schedules', 'New Task'],
  ['inbox'],
  ['inbox', 'Select folder...'],
  ['notes', 'Home'],
  ['agent'],
  ['mcp', '添加 MCP Server'],
  ['tools'],
  ['skills'],
  ['skills', 'List view'],
  ['skills', 'Source: All'],
  ['skills', 'New'],
  ['skills', 'brainstorming'],
  ['dashboard'],
  ['dashboard', 'Vault Health'],
  ['dashboard', 'Writing'],
  ['memory'],
  ['memory', 'Add Memory'],
  ['memory', 'Conversation Worklog'],
  ['channels'],
  ['showcase'],
  ['settings'],
  ['settings', 'Run Setup Wizard'],
  ['settings', 'Run Setup Wizard', 'English'],
  ['settings', 'Run Setup Wizard', 'English', 'Bring Your Own Key'],
  ['settings', 'Run Setup Wizard', 'English', 'Bring Your Own Key', 'DeepSeek', 'Skip for now'],
  ['settings', 'Appearance'],
  ['settings', 'Providers'],
  ['settings', 'Providers', 'Add Provider'],
  ['settings', 'Models'],
  ['settings', 'Models', 'Edit'],
  ['settings', 'Models', 'Add Models'],
  ['settings', 'Database'],
  ['settings', 'Skills'],
  ['settings', 'Voice'],
  ['settings', 'Images'],
  ['settings', 'Images', 'Add Custom Image Provider'],
  ['settings', 'Search'],
  ['settings', 'Schedule'],
  ['settings', 'Schedule', 'Add Task'],
  ['settings', 'Companion'],
  ['settings', 'Goal'],
  ['settings', 'Memory'],
];

const CONTROLS = 'button, a, [role=button], [role=tab], [role=option], [role=treeitem], [role=menuitem]';

/** Clicks on what has a name that begins like this, except in the rail. */
async function click(name: string, button: 'left' | 'right'): Promise<void> {
  const find = `[...document.querySelectorAll('${CONTROLS}')].find((control) =>
    !control.closest('#root nav:not(main nav)') &&
    [control.ariaLabel, control.innerText].some((label) => label?.trim().startsWith('${name}')))`;
  const found = await app.page.waitForFunction(find, { timeout: 10_000 });
  await (found as ElementHandle).click({ button });
}

async function open([view, ...path]: (typeof PLACES)[number]): Promise<void> {
  await app.page.goto(`http://app.localhost/?view=${view}`);
  await app.page.locator('main').wait();
  for (const step of path) {
    const [name = '', button] = step.split(':');
    if (name.startsWith('Control+')) await pressKeys(app.page, [name]);
    else await click(name, button ? 'right' : 'left');
  }
  await app.page.evaluate(`new Promise((next) => setTimeout(next, ${view === 'showcase' ? 3000 : 300}))`); // its motions
}

/** What axe expects of scrolling areas holds for all but lists of choices: the arrow keys of their field scroll them. */
const RULES = {
  rules: [{ id: 'scrollable-region-focusable', selector: ':not(select, textarea, [role=listbox])' }],
};

/**
 * What axe calls serious or critical, as "rule: element". Leaves out what lies behind an open menu: neither the pointer
 * nor the keyboard gets there.
 */
async function findBarriers(): Promise<string[]> {
  await app.page.evaluate(`${axe.source}; axe.configure(${JSON.stringify(RULES)})`);
  const { violations } = (await app.page.evaluate(
    `axe.run({ exclude: ['[data-aria-hidden]'] }, { resultTypes: ['violations'] })`,
  )) as axe.AxeResults;
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) =>
      nodes.map(({ html, failureSummary }) => `${id}: ${html.slice(0, 200)} ${failureSummary}`),
    );
}

test.each<Language>(['en', 'zh'])(
  'no screen, dialog or menu has a barrier in %s, light or dark',
  async (language) => {
    await start(language);
    const places = language === 'en' ? PLACES : PLACES.filter(({ length }) => length === 1); // the names are English
    const found: Record<string, string[]> = {};
    for (const place of places) {
      await open(place);
      for (const theme of ['light', 'dark'] as const) {
        await app.api('setTheme', theme);
        await app.page.waitForSelector(theme === 'dark' ? 'html.dark' : 'html:not(.dark)');
        const barriers = await findBarriers();
        if (barriers.length > 0) found[`${place.join(' → ')}, ${theme}`] = barriers;
      }
    }
    expect(found).toEqual({});
  },
  300_000,
);
