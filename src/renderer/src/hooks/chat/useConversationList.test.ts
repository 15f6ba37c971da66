/*
 * Tests the conversation list through its store: a test puts rows in, calls an action, and reads
 * the rows again, while a played bridge gives the answers of the service. Much of it concerns
 * timing, where an answer of the service meets a change made in the window: a stale load, a row
 * the service does not know fully, a folder emptied during its deletion. Such tests hold back or
 * replace single bridge calls to fix the order of events.
 */
import { type Action, toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';

import { later, playBridge } from '../../../../../tests/support/window/played-bridge';
import type { ConversationSummary } from '../../../../shared/types/conversations';
import { getMessages, openConversation, showConversation } from './open-conversations';
import * as list from './useConversationList';

/**
 * Dates are equal unless a test sets them. Sorting is stable, so such rows stay in the order in
 * which they were given.
 */
const row = (id: string, more: Partial<ConversationSummary> = {}): ConversationSummary => ({
  id,
  title: id,
  updatedAt: 0,
  messageCount: 2,
  preview: '',
  isPinned: false,
  isArchived: false,
  hasCustomTitle: false,
  ...more,
});

let bridge: ReturnType<typeof playBridge>;
const rows = () => list.useConversationList.getState().conversations;

beforeEach(() => {
  bridge = playBridge();
  // `true` replaces the whole state instead of merging into it, so optimistic rows of an earlier
  // test disappear too.
  list.useConversationList.setState(list.useConversationList.getInitialState(), true);
});

test('what the window knows better lies over the rows of the service, the newest first', () => {
  const waiting = row('b', { title: '正在命名...', updatedAt: 3, messageCount: 0 });
  // `b` is on both sides and takes the fields of the waiting row, including its date 3; `c` is
  // unknown to the service and is added. Sorted by date this gives 4, 3, 2.
  const merged = list.mergeConversationSummaries(
    [row('a', { updatedAt: 2 }), row('b', { updatedAt: 1 })],
    new Map([
      ['b', waiting],
      ['c', row('c', { updatedAt: 4 })],
    ]),
  );
  expect(merged).toEqual([row('c', { updatedAt: 4 }), waiting, row('a', { updatedAt: 2 })]);
});

test('the order of the pinned conversations is the window’s own', async () => {
  list.useConversationList.setState({ conversations: [row('a'), row('b'), row('c')] });
  const orders = () => Object.fromEntries(rows().map(({ id, pinnedOrder }) => [id, pinnedOrder]));
  // Each pin takes the highest order so far plus one, hence 1, 2, 3.
  await list.pinConversation('a');
  await list.pinConversation('b');
  await list.pinConversation('c');
  expect(orders()).toEqual({ a: 1, b: 2, c: 3 });
  // Positions in the given array count from 1: `c` 1, `a` 2, `b` 3. Unpinning `a` clears its order
  // and leaves the gap, since only the sequence matters.
  await list.reorderPinnedConversations(['c', 'a', 'b']);
  await list.unpinConversation('a');
  expect(orders()).toEqual({ a: undefined, b: 3, c: 1 });
});

test('who returns after a while finds what another computer has written, and the pinned ones in their order', async () => {
  // The service sends its pinned rows without an order, so the window must put back its own. The
  // count of `a` rises from 2 to 3, which is the sign to reload the messages of the shown
  // conversation.
  const stored = [row('new'), row('a', { isPinned: true, messageCount: 3 }), row('b', { isPinned: true })];
  const message = { id: 'm', role: 'user' as const, parts: [], createdAt: 1 };
  const conversation = { id: 'a', title: 'a', messages: [message], createdAt: 1, updatedAt: 1 };
  bridge.play({ conversationList: async () => stored, conversationGet: async () => conversation });
  list.useConversationList.setState({ conversations: [row('a'), row('b')] });
  openConversation('a');
  showConversation('a');
  // `b` is pinned before `a`, so the expected orders differ from the order of the rows.
  await list.pinConversation('b');
  await list.pinConversation('a');
  const stop = list.reloadOnReturn();
  const clock = vi.spyOn(Date, 'now');
  // Moves the clock between leaving and returning, first by 10 seconds and then by 100. Only the
  // second absence exceeds the limit of 60 seconds, so one load is expected in all.
  for (const seconds of [10, 100]) {
    window.dispatchEvent(new Event('blur'));
    clock.mockReturnValue(Date.now() + seconds * 1000);
    window.dispatchEvent(new Event('focus'));
  }
  // The focus handler does not hand out its promise, so the result has to be polled.
  await expect
    .poll(() => rows().map(({ id, pinnedOrder }) => [id, pinnedOrder]))
    .toEqual([
      ['new', undefined],
      ['a', 2],
      ['b', 1],
    ]);
  expect(bridge.callsOf('conversationList')).toHaveLength(1);
  await expect.poll(getMessages).toEqual([message]);
  clock.mockRestore();
  stop();
});

test('a list that was asked for before a change does not undo it', async () => {
  const early = later<ConversationSummary[]>();
  // The first request stays open until `early` resolves; the second is answered at once with the
  // pinned row.
  const answers = [early.promise, Promise.resolve([row('a', { isPinned: true })])];
  bridge.play({ conversationList: () => answers.shift()! });
  list.useConversationList.setState({ conversations: [row('a')] });
  const loading = list.loadConversations();
  await list.pinConversation('a');
  // The old answer arrives after the pin has marked the load as outdated. It is dropped and the
  // list requested again, and `loading` resolves only after that second answer.
  early.resolve([row('a')]);
  await loading;
  expect(rows()[0]?.isPinned).toBe(true);
});

test('a new conversation stays in sight when its folder is deleted during the first answer', async () => {
  // The folder has to be cleared in the optimistic row as well: the load at the end of the
  // deletion lays that row over the service's and would bring `recipes` back.
  list.addOptimisticConversation(row('a', { folderId: 'recipes' }));
  await list.deleteFolder('recipes');
  expect(rows()[0]?.folderId).toBeNull();
});

test('a deleted folder comes back with all that was in it, also when the list was loaded during the deletion', async () => {
  const folder = { id: 'recipes', name: 'Recipes', parentId: null, sortOrder: 0, createdAt: 0, updatedAt: 0 };
  const filed = [row('a', { folderId: 'recipes' }), row('b', { folderId: 'recipes' })];
  list.useConversationList.setState({ conversations: filed, folders: [folder] });
  // `folderDelete` loads the list before it returns, so both rows have lost their folder by then.
  // Undo works only because their ids were collected before the deletion.
  bridge.play({
    conversationList: async () => [row('a', { folderId: null }), row('b', { folderId: null })],
    folderDelete: () => list.loadConversations(),
    folderCreate: async () => ({ ...folder, id: 'again' }),
  });
  await list.deleteFolder('recipes');
  const [offer] = toast.getToasts();
  const undo = offer && 'action' in offer ? (offer.action as Action) : undefined;
  // Undo creates a folder with a new id, `again`, and moves back the conversations that are still
  // in no folder.
  undo?.onClick({} as never);
  await expect.poll(() => rows().map(({ folderId }) => folderId)).toEqual(['again', 'again']);
});

test('tags are added once, and a refusal changes nothing', async () => {
  list.useConversationList.setState({ conversations: [row('a', { tags: ['y', 'z'] })] });
  // `y` is there already and keeps its place; only `x` is appended.
  await list.batchAddTags(['a'], ['x', 'y']);
  expect(rows()[0]?.tags).toEqual(['y', 'z', 'x']);
  // The row changes only after the service has agreed, so a rejected call leaves `folderId` unset
  // and passes its error on.
  bridge.play({ conversationMoveToFolder: () => Promise.reject(new Error('Session not found')) });
  await expect(list.moveToFolder('a', 'recipes')).rejects.toThrow('Session not found');
  expect(rows()[0]?.folderId).toBeUndefined();
});

// Null means that nothing is set, so the default number of days applies and the service is asked.
// Zero switches archiving off before any call.
test.each([
  [null, 1],
  [0, 0],
  [30, 1],
])('with %j days for the archive it is asked %i times', async (days, times) => {
  bridge.play({
    getConfig: async () => days as never,
    conversationAutoArchive: async () => ({ archived: 1 }),
  });
  await list.runAutoArchive();
  expect(bridge.callsOf('conversationAutoArchive')).toHaveLength(times);
  // One conversation was archived, so the list is loaded again; the counts of both calls therefore
  // agree in each case.
  expect(bridge.callsOf('conversationList')).toHaveLength(times);
});
