/*
 * Lets scheduled jobs fall due in a running program whose model is a scripted endpoint. A test
 * queues the model's answer, creates a job that is due a moment later, and follows it through the
 * job's record, the conversations that carry its id and the text in the window. The program, its
 * jobs and the page it stands on are shared, so the tests go to the page they need and remove runs
 * that would hang on. The tests of missed reminders start a second program but use the same
 * endpoint.
 */
import { fileURLToPath } from 'node:url';

import { afterAll, beforeAll, expect, test } from 'vitest';

import type { McpServerConfig } from '../src/shared/types/mcp';
import type { ScheduleJob } from '../src/shared/types/schedule';
import type { Language } from '../src/shared/types/settings';
import { type App, startApp } from './support/app';
import { type ModelEndpoint, startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';
import { copySampleVault } from './support/sample-vault';

const MCP_SERVER = fileURLToPath(new URL('support/mcp-server.mjs', import.meta.url));

let model: ModelEndpoint;
let app: App;

beforeAll(async () => {
  model = await startModelEndpoint();
  const server: McpServerConfig = {
    name: 'sample',
    displayName: 'Sample',
    enabled: true,
    transport: 'stdio',
    command: process.execPath,
    args: [MCP_SERVER, 'stdio'],
    env: {},
  };
  const mcp = { servers: [server], disabledTools: [] };
  app = await startApp({
    vault: copySampleVault(),
    settings: { ...modelSettings(model), mcp, language: 'en' },
  });
  await app.page.locator('[role=textbox]').wait(); // from then on the window shows toasts
});
// Only the endpoint is closed here, because startApp arranges the closing of the programs that it
// starts.
afterAll(() => model.close());

/** Late enough to be in the future still when the program receives it. */
const soon = () => ({ kind: 'at' as const, atMs: Date.now() + 1500 });
/**
 * The prompt is made from the name, so a test can find its own request at the endpoint: the job
 * "Morning" asks "Do it: Morning". A refused job gives an empty id instead of an error.
 */
const createJob = async (name: string, modelId?: string) => {
  const prompt = `Do it: ${name}`;
  const answer = await app.api('scheduleCreate', { name, schedule: soon(), prompt, modelId });
  return answer.success ? answer.job.id : '';
};
const job = async (id: string) => (await app.api('scheduleGet', id)) ?? undefined;
/**
 * An interrupted attempt and its repetition are separate conversations with the same job id, so
 * this can return more than one for a single counted run.
 */
const runsOf = async (id: string) =>
  (await app.api('conversationList')).filter(({ scheduledJobId }) => scheduledJobId === id);
const press = (name: string) => app.page.locator(`aria/${name}[role="button"]`).click();
const sees = (text: string) => app.page.locator(`::-p-text(${text})`).wait();

test('a one-time job runs at its time, and its run is a conversation that the window announces', async () => {
  model.reply('The tuner comes on Friday.');
  const id = await createJob('Piano tuner');
  await sees('Scheduled task finished');
  await expect
    .poll(() => job(id))
    .toMatchObject({ status: 'done', runCount: 1, lastResult: { success: true } });
  expect(await runsOf(id)).toMatchObject([{ title: 'Piano tuner', messageCount: 1 }]);

  await app.page.goto('http://app.localhost/?view=schedules');
  await app.page.locator('aside ::-p-text(Piano tuner)').click();
  await app.page.locator('::-p-text(Open in chat)').click();
  await sees('The tuner comes on Friday.');
});

test('the window tells of a run that has failed, and why, until somebody closes the notice', async () => {
  // The endpoint says "Insufficient balance", whereas the window is expected to explain the status
  // 402 in words of its own.
  model.reply({ status: 402, body: { error: { message: 'Insufficient balance' } } });
  const id = await createJob('Call the doctor');
  await sees('Scheduled task failed');
  await sees('This account has used up its credit');
  // After a restart nothing is left in the window's memory, so the notice can only come back from
  // what was stored.
  await app.restart();
  await sees('This account has used up its credit');
  await press('Close');
  // Closing has to reach the job's record too, not just the window.
  await expect.poll(() => job(id)).not.toHaveProperty('failedAt');
});

test('the screen shows a run that has begun, also when the job is paused meanwhile', async () => {
  await app.page.goto('http://app.localhost/?view=schedules');
  // The answer begins and then stays open, which holds the run in its middle while the job is
  // paused.
  model.reply({ text: 'Let me count', ending: 'silence' });
  const id = await createJob('Count the books');
  await app.page.locator('aside ::-p-text(Count the books)').click();
  await sees('Run History · 1');
  await press('Pause');
  await app.page.locator('aria/Resume[role="button"]').wait();
  const row = await app.page.$eval(`[data-job="${id}"]`, (shown) => shown.textContent);
  // The text of the row's parts is joined without blanks, hence "booksRunning". The row still says
  // Running although the button already offers to resume.
  expect(row).toMatch(/^Count the booksRunning.*Next run: now$/);
  // Left alone, this run would keep its request open and spoil the tests below that wait for
  // exactly one open request.
  await app.api('scheduleDelete', id);
});

test('a run that still waits for its model does not count as running, and a pause leaves nothing of it', async () => {
  await app.page.goto('http://app.localhost/?view=schedules');
  // A refusal that names a waiting time keeps the run pending: the history counts it, but the row
  // says Active and not Running.
  model.reply({ status: 429, body: { error: { message: 'Try again in 5 minutes' } } });
  const id = await createJob('Count the stars');
  await app.page.locator('aside ::-p-text(Count the stars)').click();
  await sees('Run History · 1');
  const row = () => app.page.$eval(`[data-job="${id}"]`, (shown) => shown.textContent);
  await expect.poll(row).toMatch(/^Count the starsActive/);
  await press('Pause');
  // The pause takes back the waiting run, so the count falls from 1 to 0, unlike the run in the
  // test above, which had begun and went on.
  await sees('Run History · 0');
  expect(await row()).toMatch(/^Count the starsPaused/);
  await app.api('scheduleDelete', id);
});

test('a job that is deleted stops working', async () => {
  model.reply({ text: 'Let me move', ending: 'silence' });
  const id = await createJob('Tidy up');
  // The request must be open first, or the count of 0 below would be true without anything having
  // been stopped.
  await expect.poll(() => model.openRequests).toBe(1);
  await app.api('scheduleDelete', id);
  await expect.poll(() => model.openRequests).toBe(0);
});

test('a run that is cut off by the end of the program is caught up by the next one, with all tools', async () => {
  // The first answer hangs until the restart cuts it off, and the second is for the run that
  // catches up.
  model.reply({ text: 'Let me', ending: 'silence' }, 'Good morning!');
  const id = await createJob('Morning');
  await expect.poll(() => model.openRequests).toBe(1);
  await app.restart();
  await expect
    .poll(() => job(id))
    .toMatchObject({ status: 'done', runCount: 1, lastResult: { success: true } });
  // The conversation that was cut off stays beside the new one, while runCount above counts only
  // the run that finished.
  expect(await runsOf(id)).toHaveLength(2);
  // Both attempts ask the same question, so the search goes from the end to get the request made
  // after the restart. The sample server has to start again as well, and its tool in this request
  // shows that the run did not go ahead without it.
  const asked = model.requests.findLast(({ question }) => question === 'Do it: Morning');
  expect(asked?.tools).toContain('mcp__sample__greet_person');
});

/** Starts the program a day after two reminders, of which one is silent. */
async function startAfterReminders() {
  // 30 hours are 108,000,000 milliseconds, so both jobs were due well before this program starts.
  const dueAt = Date.now() - 30 * 3_600_000;
  // The id equals the name, which lets the tests ask for "Pay the rent" directly. Fields in the
  // second argument come last and replace the defaults.
  const missed = (name: string, more: Partial<ScheduleJob> = {}): ScheduleJob => ({
    id: name,
    name,
    prompt: 'Remind me',
    schedule: { kind: 'at', atMs: dueAt },
    status: 'active',
    nextRunAt: dueAt,
    runCount: 0,
    createdAt: 0,
    updatedAt: 0,
    ...more,
  });
  const jobs = [missed('Pay the rent'), missed('Look around', { notify: false })];
  const schedule = { enabled: true, jobs };
  const later = await startApp({
    vault: copySampleVault(),
    settings: { ...modelSettings(model), schedule, language: 'en' },
  });
  const notices = () => later.page.$$eval('.ui-toast', (toasts) => toasts.map((one) => one.textContent));
  // The pattern covers the whole text from start to end, so "Look around" cannot slip in after the
  // rent, and only the time in the brackets is left open.
  const notice = expect.stringMatching(/^Missed while.*Pay the rent \([^)]*\)Close$/);
  await expect.poll(notices).toEqual([notice]);
  return { later, notices, notice };
}

test('the next start tells what was missed while the program was closed, until the notice is closed', async () => {
  const { later, notices, notice } = await startAfterReminders();
  await later.restart();
  await expect.poll(notices).toEqual([notice]);
  await later.page.locator('.ui-toast button').click();
  await expect.poll(() => later.api('scheduleGet', 'Pay the rent')).not.toHaveProperty('missedAt');
  await later.page.reload();
  // Toasts appear once the text box is there. Without this wait, an empty list could just mean
  // that the page was not ready.
  await later.page.locator('[role=textbox]').wait();
  expect(await notices()).toEqual([]);
});

test('the notice of a missed task goes when the task has run at a new time', async () => {
  const { later, notices } = await startAfterReminders();
  await later.api('scheduleUpdate', 'Pay the rent', { schedule: soon() });
  // Exactly one toast may be left, so the notice of the missed time has to go when the new run
  // reports its end.
  await expect.poll(notices).toEqual([expect.stringContaining('Scheduled task finished')]);
});

test('a model that is cleared in the form is cleared', async () => {
  const id = await createJob('Weekly report', 'small');
  await expect.poll(async () => (await job(id))?.status).toBe('done');
  // The expression means nine o'clock on Mondays. The one-time job is done by now, and this turns
  // it into a repeating one before the form opens it.
  await app.api('scheduleUpdate', id, { schedule: { kind: 'cron', expr: '0 9 * * 1' } });
  await app.page.goto('http://app.localhost/?view=schedules');
  await app.page.locator('aside ::-p-text(Weekly report)').click();
  await press('Edit');
  await app.page.select('select', '');
  await press('Save');
  // The job is read only after the form has closed, since an earlier look could still find the old
  // record.
  await expect.poll(() => app.page.$('form')).toBeNull();
  // A save that skipped emptied fields would leave "small" in place.
  expect(await job(id)).not.toHaveProperty('modelId');
});

test("a date is typed in the format of the window's language", async () => {
  const fieldsOfDate = async (language: Language) => {
    await app.api('setConfig', 'language', language);
    await app.page.goto('http://app.localhost/?view=schedules');
    await press(language === 'zh' ? '新建任务' : 'New Task');
    const field = await app.page.waitForSelector('[type=datetime-local]');
    // The parts of a date field belong to the browser's own inner markup, which page selectors do
    // not reach. The full accessibility tree names them in the order in which they stand.
    const tree = await app.page.accessibility.snapshot({ root: field!, interestingOnly: false });
    // The set drops repeated names but keeps the order of their first appearance, and that order
    // is what the test compares.
    return [...new Set(JSON.stringify(tree).match(/Year|Month|Day/g))];
  };
  expect(await fieldsOfDate('zh')).toEqual(['Year', 'Month', 'Day']);
  expect(await fieldsOfDate('en')).toEqual(['Month', 'Day', 'Year']);
});
