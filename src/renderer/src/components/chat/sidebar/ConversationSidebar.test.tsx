/*
 * Tests the conversation sidebar through the page, by pressing buttons and typing as a person
 * would. The list functions that change data are replaced by mocks that succeed, so a test checks
 * which calls were sent, while the rows change only when it renders new props. beforeEach has to
 * fill the shared variable `on` before sidebar() spreads it into the props. Several helpers act on
 * the focused element, so the step before them must have put the focus in the right place.
 */
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../tests/support/window/played-bridge';
import type { ConversationFolder, ConversationSummary } from '../../../../../shared/types/conversations';
import * as list from '../../../hooks/chat/useConversationList';
import { setPageLanguage } from '../../../lib/language';
import { ConversationSidebar } from './ConversationSidebar';
import type { ConversationSidebarProps } from './sidebar-props';

/**
 * The tests find a row by its title, so the id a leads to the button “About a”.
 */
const row = (id: string, more: Partial<ConversationSummary> = {}): ConversationSummary => ({
  id,
  title: `About ${id}`,
  updatedAt: Date.now(),
  messageCount: 1,
  preview: '',
  isPinned: false,
  isArchived: false,
  hasCustomTitle: false,
  ...more,
});
const folder = (id: string, name: string, sortOrder: number) =>
  ({ id, name, sortOrder }) as ConversationFolder;

// With the spy option the module keeps its real functions but wraps them, so done() can replace
// them one by one.
vi.mock('../../../hooks/chat/useConversationList', { spy: true });
// The real one renders only the rows in view, and here is no layout.
vi.mock('virtua', () => ({
  Virtualizer: ({ data }: { data: ReactElement[] }) => data,
}));

/**
 * The reset drops calls and one-time results left by an earlier test, since these mocks belong to
 * the module and outlive a single test.
 */
const done = (action: (...args: never[]) => Promise<void>) =>
  vi
    .mocked(action as () => Promise<void>)
    .mockReset()
    .mockResolvedValue();
const actions = () => ({
  onToggleCollapse: vi.fn(),
  onNew: vi.fn(),
  onNewInFolder: vi.fn(),
  onSelect: vi.fn(),
  onContextMenu: vi.fn(),
});
/** What the rows do themselves. */
const ownActions = () => ({
  onDelete: done(list.deleteConversation),
  onRename: done(list.renameConversation),
  onPin: done(list.pinConversation),
  onUnpin: done(list.unpinConversation),
  onUnarchive: done(list.unarchiveConversation),
  onMoveToFolder: done(list.moveToFolder),
  onReorderPinned: done(list.reorderPinnedConversations),
  onCreateFolder: done(list.createFolder),
  onRenameFolder: done(list.renameFolder),
  onDeleteFolder: done(list.deleteFolder),
  onBatchDelete: done(list.batchDelete),
  onBatchArchive: done(list.batchArchive),
  onBatchMoveToFolder: done(list.batchMoveToFolder),
  onBatchAddTags: done(list.batchAddTags),
});

/**
 * Made anew for each test; sidebar() reads it when called, so a rerender passes the same mocks
 * again.
 */
let on: ReturnType<typeof actions> & ReturnType<typeof ownActions>;
const show = (...args: Parameters<typeof sidebar>) => render(sidebar(...args));
/**
 * The values in `more` come last and override the defaults, for example jobs: null for tasks that
 * are not loaded yet.
 */
function sidebar(conversations: ConversationSummary[], more: Partial<ConversationSidebarProps> = {}) {
  const props: ConversationSidebarProps = {
    conversations,
    folders: [],
    jobs: [],
    models: [],
    providers: [],
    activeId: null,
    isCollapsed: false,
    conversationPreviewLines: 0,
    ...on,
    ...more,
  };
  return <ConversationSidebar {...props} />;
}

beforeEach(() => {
  on = { ...actions(), ...ownActions() };
  // Garden has two incubating skills, which the test of the groups awaits as the text 2.
  playBridge({ incubatingGet: async (project) => (project === 'Garden' ? ['sow', 'reap'] : []) });
});
afterEach(() => vi.restoreAllMocks());

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
/** The buttons of a row are only rendered while the pointer is over it. */
const pressOn = (rowName: string, name: string) => {
  // The action buttons are siblings of the row's own button, so the search runs in their common
  // parent; otherwise equal names in other rows would clash.
  const frame = screen.getByRole('button', { name: rowName }).parentElement!;
  fireEvent.pointerMove(frame);
  fireEvent.click(within(frame).getByRole('button', { name }));
};
/**
 * Replaces the whole value instead of adding to it.
 */
const write = (value: string) => fireEvent.input(document.activeElement!, { target: { value } });
const hit = (key: string, more = {}) => fireEvent.keyDown(document.activeElement!, { key, ...more });
/**
 * A direct blur() does not go through fireEvent, so act is needed to have the state updates
 * applied before the next check.
 */
const leave = () => act(() => (document.activeElement as HTMLElement).blur());

// The columns are the name of the case, the typed text, the step that ends the editing, and the
// expected arguments, or undefined when nothing may be sent.
test.each([
  ['Enter', ' Tea ', () => hit('Enter'), ['a', 'Tea']],
  ['leaving the field', 'Tea', leave, ['a', 'Tea']],
  [
    'Enter without a change, which makes the title the person’s own',
    'About a',
    () => hit('Enter'),
    ['a', 'About a'],
  ],
  ['nothing but blanks', '  ', () => hit('Enter'), undefined],
  ['Escape', 'Tea', () => hit('Escape'), undefined],
])('a conversation is renamed in its place: %s', (_, typed, finish, sent) => {
  show([row('a')]);
  pressOn('About a', 'Rename');
  write(typed);
  finish();
  expect(on.onRename.mock.calls).toEqual(sent ? [sent] : []);
  expect(screen.queryByRole('textbox')).toBeNull();
});

test('a name that was being typed is there again after a reload', () => {
  show([row('a'), row('b')]);
  pressOn('About a', 'Rename');
  write('Half a na');
  document.body.replaceChildren(); // a reload leaves no field
  // The second render starts with fresh component state, so the half-typed name must have been
  // kept outside the components.
  show([row('a'), row('b')]);
  expect(screen.getByRole<HTMLInputElement>('textbox', { name: 'Rename' }).value).toBe('Half a na');
  hit('Escape');
  expect(on.onRename).not.toHaveBeenCalled();
});

test('the keys of an input method are not meant for the name', () => {
  show([row('a')]);
  pressOn('About a', 'Rename');
  write('ni hao');
  hit('Enter', { isComposing: true });
  // 229 is the key code that browsers report while an input method handles the key.
  hit('Escape', { keyCode: 229 });
  expect(screen.getByRole('textbox')).toBe(document.activeElement);
  write('你好');
  hit('Enter');
  expect(on.onRename.mock.calls).toEqual([['a', '你好']]);
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'About a' })); // for keyboard navigation
});

test('folders are made, named and opened', () => {
  // The folders are passed in the wrong order on purpose: Home has the lower sortOrder and must
  // come first. The folder of b does not exist, so b must appear outside the folders.
  show([row('a', { folderId: 'f1' }), row('b', { folderId: 'gone' })], {
    folders: [folder('f2', 'Work', 2), folder('f1', 'Home', 1)],
  });
  press('New Folder');
  // Enter before anything is typed creates nothing and leaves the field open, so the next text
  // still lands in it.
  hit('Enter');
  write(' Trips ');
  hit('Enter');
  expect(on.onCreateFolder.mock.calls).toEqual([['Trips']]);

  pressOn('Home', 'Rename');
  hit('Enter');
  pressOn('Home', 'Rename');
  write('House');
  hit('Enter');
  expect(on.onRenameFolder.mock.calls).toEqual([['f1', 'House']]); // an unchanged name is not sent

  // The folder is still called Home, because the mocked rename changes no props.
  pressOn('Home', 'New conversation');
  expect(on.onNewInFolder.mock.calls).toEqual([['f1']]);
  press('Home');
  press('Work');
  const shown = screen.getAllByRole('button').map((button) => button.getAttribute('aria-label'));
  const rows = ['Home', 'About a', 'Work', 'About b']; // the folder of the last one is gone
  expect(shown.filter((name) => /Home|Work|About/.test(name ?? ''))).toEqual(rows);
  expect(screen.getByText('Empty (drag chat here)')).toBeTruthy();
});

test('conversations of projects, jobs and chat apps wait in their groups', async () => {
  setPageLanguage('zh');
  show(
    [
      row('a', { projectId: 'Garden' }),
      row('b', { scheduledJobId: 'j1', channelInfo: { platform: 'feishu', chatId: '1', title: 'Mei' } }),
      row('c', { scheduledJobId: 'gone' }),
      row('d', { isArchived: true, isPinned: true }),
    ],
    { jobs: [{ id: 'j1', name: 'Briefing' }] as ConversationSidebarProps['jobs'] },
  );
  await screen.findByText('2'); // skills that grow in the project
  // The group for runs of deleted tasks stays closed, which is why “About c” is missing from the
  // titles below.
  for (const name of ['Garden', 'Briefing', '飞书', '已归档']) press(name);
  expect(screen.getAllByText(/^About/).map((title) => title.textContent)).toEqual([
    'About a',
    'About b', // is in both groups
    'About b',
    'About d',
  ]);
  pressOn('About d', '取消归档');
  expect(on.onUnarchive.mock.calls).toEqual([['d']]);
});

test('several conversations are chosen and dealt with at once', async () => {
  show([row('a'), row('b'), row('c'), row('d', { isArchived: true })], {
    folders: [folder('f1', 'Home', 1)],
  });
  press('About a');
  expect(on.onSelect.mock.calls).toEqual([['a']]);
  fireEvent.click(screen.getByRole('button', { name: 'About c' }), { shiftKey: true });
  // Once something is selected, a plain click adds to the selection instead of opening the
  // conversation.
  press('About a');
  expect(screen.getByText('2 selected')).toBeTruthy();

  vi.spyOn(console, 'error').mockReturnValue(); // the failure is logged
  // Fails a single time; later calls succeed again.
  on.onBatchArchive.mockRejectedValueOnce(new Error('The disk is full'));
  press('Archive');
  await waitFor(() => expect(on.onBatchArchive).toHaveBeenCalled());
  expect(screen.getByText('2 selected')).toBeTruthy(); // it can be tried again

  press('Tag');
  // Both the full-width and the normal comma separate tags. The # and the blanks are dropped, and
  // so is the empty piece between the commas, which leaves tea and bees.
  write(' #tea，, bees ');
  fireEvent.click(await screen.findByRole('button', { name: 'OK' }));
  await waitFor(() =>
    expect(on.onBatchAddTags.mock.calls).toEqual([
      [
        ['c', 'a'],
        ['tea', 'bees'],
      ],
    ]),
  );
  await waitFor(() => expect(screen.queryByText('2 selected')).toBeNull());

  fireEvent.click(screen.getByRole('button', { name: 'About b' }), { shiftKey: true });
  // Selects a, b and c in list order; the archived d is not included.
  press('All');
  press('Delete');
  await screen.findByText('Delete 3 conversations?');
  screen.getByText(/^“About a”, “About b”, and “About c” will be deleted for good\./);
  // The toolbar has a Delete button too, so the search is limited to the dialog.
  fireEvent.click(within(screen.getByRole('alertdialog')).getByRole('button', { name: 'Delete' }));
  await waitFor(() => expect(on.onBatchDelete.mock.calls).toEqual([[['a', 'b', 'c']]]));
});

test('a search leaves out the folders in which it has found nothing', () => {
  const folders = [folder('f1', 'Home', 1), folder('f2', 'Work', 2)];
  show([row('a', { folderId: 'f1' }), row('b', { folderId: 'f2' })], { folders });
  hit('S', { ctrlKey: true, shiftKey: true });
  write('about b');
  expect([screen.queryByText('Home'), screen.queryByText('Work')]).toEqual([null, expect.anything()]);
  // A blank alone does not count as a search, so the folders are back.
  write(' ');
  expect(screen.getByText('Home')).toBeTruthy();
});

test('Control+Shift+S goes to the search, and a folded sidebar forgets what was searched', () => {
  const talks = [row('a'), row('b', { channelInfo: { platform: 'slack', chatId: '1', title: 'Mei' } })];
  const search = () => hit('S', { ctrlKey: true, shiftKey: true });
  const { rerender } = show(talks);
  search();
  write('about b');
  expect(screen.queryByText('About a')).toBeNull();
  expect(screen.getByText('About b')).toBeTruthy(); // in the group of its chat app, which is folded otherwise
  // A group that the search has opened can still be folded by hand.
  press('Slack');
  expect(screen.queryByText('About b')).toBeNull();
  write('nothing like it');
  expect(screen.getByText('No title fits. Ctrl+K searches the messages.')).toBeTruthy();

  rerender(sidebar(talks, { isCollapsed: true }));
  // While the sidebar is folded there is no search field to focus, so the focus stays on the body.
  search();
  expect(document.activeElement).toBe(document.body);
  rerender(sidebar(talks));
  expect(screen.getByText('About a')).toBeTruthy();
});

test('the group that holds the conversation on screen opens, also when it is moved there; another can stay closed', () => {
  const rows = (projectId?: string) => [row('a', { projectId }), row('b', { projectId: 'Kyoto' })];
  const view = show(rows(), { activeId: 'a' });
  expect(screen.queryByRole('button', { name: 'About b' })).toBeNull();
  // The active conversation moves into Garden, which opens for it, while Kyoto stays closed around
  // b.
  view.rerender(sidebar(rows('Garden'), { activeId: 'a' }));
  expect(screen.getByRole('button', { name: 'About a' }).getAttribute('aria-current')).toBe('true');
  expect(screen.queryByRole('button', { name: 'About b' })).toBeNull();
  // Closing by hand wins: the group stays shut although it holds the active conversation, until
  // that moves to the folder below.
  fireEvent.click(screen.getByRole('button', { name: 'Garden' }));
  expect(screen.queryByRole('button', { name: 'About a' })).toBeNull();
  const filed = [row('a', { folderId: 'f1' })];
  view.rerender(sidebar(filed, { activeId: 'a', folders: [folder('f1', 'Home', 1)] }));
  expect(screen.getByRole('button', { name: 'About a' })).toBeTruthy();
});

test('what deleted tasks have made lies in a group of its own, once the tasks are known', () => {
  const runs = [row('a', { scheduledJobId: 'gone' })];
  // With jobs null it is still open whether the task exists, so no group may appear; the rerender
  // passes the empty default list, which settles that it is gone.
  const view = show(runs, { jobs: null });
  expect(screen.queryByRole('button', { name: 'Other tasks' })).toBeNull();
  view.rerender(sidebar(runs));
  fireEvent.click(screen.getByRole('button', { name: 'Other tasks' }));
  expect(screen.getByRole('button', { name: 'About a' })).toBeTruthy();
});

test('the ages of the conversations are true again when the person returns to the window', () => {
  show([row('a')]);
  expect(screen.getByText('now')).toBeTruthy();
  // The argument is evaluated while the spy still passes through to the real clock, so the time is
  // fixed five minutes ahead. The focus event then triggers the update.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 5 * 60_000);
  fireEvent.focus(window);
  expect(screen.getByText('5m')).toBeTruthy();
});
