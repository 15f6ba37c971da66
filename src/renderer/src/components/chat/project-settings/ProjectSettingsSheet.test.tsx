/*
 * Runs the sheet against a played bridge that keeps its lists in `stored` and logs successful
 * writes in `saves`. The tests act through buttons and the search field, and read the result from
 * the labels of the sockets, the callbacks and the log. They cover the order of saves, failures,
 * late answers and the keyboard. Both records and the bridge are set up anew before each test.
 */
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../tests/support/window/played-bridge';
import type { SkillListItem } from '../../../../../shared/types/skills';
import { ProjectSettingsSheet } from './ProjectSettingsSheet';

// Prints the props of the egg as JSON. An `output` element has the role `status`, by which the
// first test finds it.
vi.mock('./egg/IncubationEgg3D', () => ({
  IncubationEgg3D: (egg: object) => <output>{JSON.stringify(egg)}</output>,
}));

/** In the test DOM it would cause an unhandled rejection. */
vi.spyOn(Animation.prototype, 'cancel').mockReturnValue();

const skill = (id: string, description = ''): SkillListItem => ({
  id,
  name: id,
  description,
  source: 'vault',
});

let stored: Record<string, string[]>;
let saves: [string, string[]][];
const onIncubationChange = vi.fn();
const onOpenChange = vi.fn();
const rejected = () => Promise.reject(new Error('no'));

/**
 * The given members are spread last and replace the defaults, so a test names only the calls that
 * should behave differently.
 */
function play(members: Parameters<typeof playBridge>[0] = {}) {
  playBridge({
    skillList: async () => [skill('write-blog'), skill('sow', 'For the BLOG'), skill('reap', 'Late')],
    incubatingGet: async (project) => stored[project] ?? [],
    incubatingSet: async (project, ids) => {
      saves.push([project, ids]);
      stored[project] = ids;
    },
    // The count follows from the length of the id: “reap” has 1 version, “sow” 0 and “write-blog”
    // 7.
    incubatingProgress: async (project) =>
      Object.fromEntries(
        (stored[project] ?? []).map((id) => [
          id,
          { versionCount: id.length - 3, firstEvolvedAt: null, lastEvolvedAt: null },
        ]),
      ),
    ...members,
  });
}
beforeEach(() => {
  stored = {};
  saves = [];
  vi.clearAllMocks();
  play();
});

/**
 * Without a second argument the sheet is open exactly when there is a project, so `sheet(null)`
 * closes it.
 */
const sheet = (projectName: string | null, open = projectName !== null) => (
  <ProjectSettingsSheet {...{ projectName, open, onOpenChange, onIncubationChange }} />
);
const namesOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) => element.getAttribute('aria-label'));
/** From left to right; the empty one is left out. */
const sockets = () => namesOf('[aria-pressed]');
const focused = () => namesOf('[aria-pressed=true]')[0];
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
const search = () => screen.getByRole('textbox');

test('two skills that are added at once are both saved, in turn, and the egg and the card follow', async () => {
  stored.Garden = ['reap'];
  render(sheet('Garden'));
  await screen.findByText('Evolved ×1');
  expect(focused()).toBe('reap');

  // Both clicks come before any save has answered. The second list must contain the first
  // addition, or writing it would lose “write-blog” again.
  press('Socket write-blog');
  press('Socket sow');
  await waitFor(() => expect(sockets()).toEqual(['reap', 'write-blog', 'sow']));
  await waitFor(() => expect(onIncubationChange).toHaveBeenCalledTimes(2));
  expect(saves).toEqual([
    ['Garden', ['reap', 'write-blog']],
    ['Garden', ['reap', 'write-blog', 'sow']],
  ]);
  expect(focused()).toBe('sow');
  // All three skills now have a socket, so none is left to offer.
  expect(screen.getByText('No matching available skills')).toBeTruthy();
  // The cracks are the sum of the versions: 1 + 7 + 0 = 8.
  expect(JSON.parse(screen.getByRole('status', { hidden: true }).textContent)).toMatchObject({
    state: 'incubating',
    activeKey: 'reap,write-blog,sow',
    crackCount: 8,
  });

  // With the focused skill gone, the focus goes to the first socket, not to the neighbour
  // “write-blog”.
  press('Remove from socket sow');
  await waitFor(() => expect(focused()).toBe('reap'));
});

test('a save that fails shows what is stored, and a list that could not be read is not written over', async () => {
  stored.Garden = ['reap'];
  play({ incubatingSet: rejected });
  const { rerender } = render(sheet('Garden'));
  await screen.findByText('Evolved ×1');
  press('Remove from socket reap');
  // The socket disappears at once, before the save has answered; the refusal then brings back the
  // stored list.
  await waitFor(() => expect(sockets()).toEqual([]));
  await waitFor(() => expect(sockets()).toEqual(['reap']));
  expect(onIncubationChange).not.toHaveBeenCalled();

  // This call restores the default `incubatingSet`, which logs its writes. Only thus does an empty
  // `saves` prove that nothing was written.
  play({ incubatingGet: rejected });
  rerender(sheet(null));
  rerender(sheet('Garden'));
  press('Remove from socket reap'); // the old list is still visible while the new one is loading
  await screen.findByText('No skills found');
  expect(saves).toEqual([]);
});

test('what another project answers late is not shown, and the search stays', async () => {
  stored = { Garden: ['reap'], Kitchen: ['sow'] };
  let answerLate = () => {};
  play({
    // Garden's answer is held back until the test calls `answerLate`, after Kitchen's list is
    // already on the screen.
    incubatingGet: (project) =>
      project === 'Kitchen'
        ? Promise.resolve(['sow'])
        : new Promise((resolve) => (answerLate = () => resolve(['reap']))),
  });
  const { rerender } = render(sheet('Garden'));
  fireEvent.change(search(), { target: { value: ' Blog ' } });
  rerender(sheet('Kitchen'));
  await waitFor(() => expect(sockets()).toEqual(['sow']));
  await act(async () => answerLate());
  expect(sockets()).toEqual(['sow']);
  // The search ignores case and outer blanks: “ Blog ” matches “write-blog” by name and “sow” by
  // description. Since “sow” is already in Kitchen, one button remains; with the search lost,
  // “reap” would add a second.
  expect(within(screen.getByRole('dialog')).getAllByText('Socket')).toHaveLength(1);
});

test('the keys stay in the sheet, and Escape closes it', async () => {
  // Listens on the window, where a key would arrive if it bubbled out of the sheet.
  const onKey = vi.fn();
  window.addEventListener('keydown', onKey);
  render(sheet('Garden'));
  expect(document.activeElement).toBe(search());
  fireEvent.keyDown(search(), { key: 'k', ctrlKey: true });
  fireEvent.keyDown(search(), { key: 'Escape' });
  await waitFor(() => expect(onOpenChange.mock.calls).toEqual([[false]]));
  expect(onKey).not.toHaveBeenCalled();
  window.removeEventListener('keydown', onKey);
});
