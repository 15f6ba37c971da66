import axe from 'axe-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../src/shared/default-settings';
import type { Language } from '../src/shared/types/settings';
import { type App, startApp } from './support/app';
import { type ModelEndpoint, startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';
import { sampleSchedule } from './support/sample-schedule';
import { copySampleVault } from './support/sample-vault';
import { walkScreens } from './support/walk-screens';

let model: ModelEndpoint;
let app: App;
let walk: ReturnType<typeof walkScreens>;
beforeAll(async () => {
  model = await startModelEndpoint();
});
afterAll(() => model.close());

async function start(language: Language): Promise<void> {
  const memorySystem = { ...DEFAULT_MEMORY_SYSTEM_CONFIG, enabled: true, embeddingModelId: 'embedding' };
  const settings = { ...modelSettings(model), memorySystem, schedule: sampleSchedule(), language };
  app = await startApp({ vault: copySampleVault(), settings });
  walk = walkScreens(app);
  await app.page.setViewport({ width: 1280, height: 5000 }); // what must be scrolled into view is not judged
  await app.page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }]); // nor what fades in
}

/** Every view and what opens in it, for `walkScreens`. */
const WALKS: [view: string, ...steps: string[]][] = [
  ['chat', 'Add context', 'Escape', 'New Folder', 'Escape', 'Skills', 'Escape', 'Tools', 'Escape'],
  ['chat', 'Played Large', 'Escape', 'Control+k', 'Escape', 'Bread for eight people'],
  ['chat', 'Bread for eight people:2', 'Delete'],
  ['schedules', 'Morning look at the balcony', 'New Task'],
  ['inbox', 'Select folder...'],
  ['notes', 'Home'],
  ['agent'],
  ['mcp', 'Add MCP Server'],
  ['tools'],
  ['skills', 'Source: All', 'Escape', 'New', 'Escape', 'List view', 'brainstorming'],
  ['dashboard', 'Vault Health', 'Writing'],
  ['memory', 'Add Memory', 'Cancel', 'Conversation Worklog'],
  ['channels', 'More platforms'],
  ['showcase'],
  ['settings', 'Run Setup Wizard', 'English', 'Bring Your Own Key', 'DeepSeek', 'Skip for now'],
  ['settings', 'Appearance', 'Providers', 'Add Provider', 'Cancel', 'Models', 'Edit', 'Cancel', 'Add Models'],
  ['settings', 'Database', 'Skills', 'Voice', 'Images', 'Add Custom Image Provider', 'Search'],
  ['settings', 'Schedule', 'Add Task', 'Companion', 'Goal', 'Memory'],
];
/** What closes something and leads back to what was judged before. */
const CLOSING = ['Escape', 'Cancel'];

async function open(view: string): Promise<void> {
  await walk.open(view);
  await app.page.evaluate(`${axe.source}; axe.configure(${JSON.stringify(RULES)})`);
}

/** What axe expects of scrolling areas holds for all but lists of choices: the arrow keys of their field scroll them. */
const RULES = {
  rules: [{ id: 'scrollable-region-focusable', selector: ':not(select, textarea, [role=listbox])' }],
};

/**
 * What axe calls serious or critical, as "rule: element", in the light and in the dark theme, which differ in nothing but
 * colours. Leaves out what lies behind an open menu: neither the pointer nor the keyboard gets there.
 */
async function findBarriers(): Promise<string[]> {
  const found: string[] = [];
  for (const theme of ['light', 'dark'] as const) {
    await app.api('setTheme', theme);
    await app.page.waitForSelector(theme === 'dark' ? 'html.dark' : 'html:not(.dark)');
    const options = { resultTypes: ['violations'], ...(theme === 'dark' && { runOnly: ['color-contrast'] }) };
    const { violations } = (await app.page.evaluate(
      `axe.run({ exclude: ['[data-aria-hidden]'] }, ${JSON.stringify(options)})`,
    )) as axe.AxeResults;
    for (const { id, impact, nodes } of violations) {
      if (impact !== 'serious' && impact !== 'critical') continue;
      for (const { html, failureSummary } of nodes) {
        found.push(`${theme}, ${id}: ${html.slice(0, 200)} ${failureSummary}`);
      }
    }
  }
  return found;
}

test.each<Language>(['en', 'zh'])(
  'no screen, dialog or menu has a barrier in %s, light or dark',
  async (language) => {
    await start(language);
    const found: Record<string, string[]> = {};
    const judge = async (place: string) => {
      const barriers = await findBarriers();
      if (barriers.length > 0) found[place] = barriers;
    };
    const seen = new Set<string>();
    for (const [view, ...steps] of WALKS) {
      if (language === 'zh' && seen.has(view)) continue; // the names are English: only the views themselves
      await open(view);
      if (!seen.has(view)) await judge(view);
      seen.add(view);
      for (const step of language === 'en' ? steps : []) {
        await walk.take(step);
        if (!CLOSING.includes(step)) await judge(`${view}: ${step}`);
      }
    }
    expect(found).toEqual({});
  },
  600_000,
);
