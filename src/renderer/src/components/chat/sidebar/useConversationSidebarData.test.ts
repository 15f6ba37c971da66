/*
 * Tests the pure functions behind the sidebar hook without rendering anything: search, division
 * into groups, tag counts and the mapping of models to presets. The row helper supplies complete
 * conversations, so each case states just the fields that matter to it.
 */
import { expect, test } from 'vitest';

import type { ConversationSummary } from '../../../../../shared/types/conversations';
import type { ModelConfig, ProviderConfig } from '../../../../../shared/types/settings';
import {
  countTags,
  findConversations,
  mapModelsToPresets,
  splitConversations,
} from './useConversationSidebarData';

/**
 * Shared by all tests and lowered with each row, so a row created earlier counts as newer unless
 * it sets its own updatedAt.
 */
let clock = 1000;
const row = (id: string, more: Partial<ConversationSummary> = {}): ConversationSummary => ({
  id,
  title: `About ${id}`,
  updatedAt: clock--, // the list comes newest first
  messageCount: 1,
  preview: '',
  isPinned: false,
  isArchived: false,
  hasCustomTitle: false,
  ...more,
});
const idsOf = (list: ConversationSummary[]) => list.map(({ id }) => id).join(' ');

const found = [
  row('tea', { title: 'Green Tea', tags: ['drinks'] }),
  row('bees', { title: 'Bees', preview: 'They like green tea, too' }),
  row('steam', { title: 'Steam engines', tags: ['drinks', 'engines'] }),
];
// “tea” also finds “Steam engines”, because the text search matches inside words; the leading
// blank in “ tea” rules that out. A tag has to match as a whole, so “drink” does not find
// “drinks”.
test.each([
  ['', null, 'tea bees steam'],
  ['  ', null, 'tea bees steam'],
  ['GREEN', null, 'tea bees'],
  ['tea', null, 'tea bees steam'],
  [' tea', null, 'tea bees'], // a blank belongs to what is looked for
  ['', 'drinks', 'tea steam'],
  ['green', 'drinks', 'tea'],
  ['', 'drink', ''],
])('"%s" with the tag %s finds "%s"', (searchQuery, activeTagFilter, ids) => {
  expect(idsOf(findConversations(found, { searchQuery, activeTagFilter }))).toBe(ids);
});

// The rows cover the conflicts: e has a project and a folder, and the project wins. g and h are
// pinned but stay in their folder and project, where g moves ahead of the newer f. l has an empty
// project name, which counts as none, and m names an unknown folder, so both end up ungrouped. b
// has no pinnedOrder and comes after d and c.
test('every conversation has one place', () => {
  const groups = splitConversations(
    [
      row('a'),
      row('b', { isPinned: true }),
      row('c', { isPinned: true, pinnedOrder: 2 }),
      row('d', { isPinned: true, pinnedOrder: 1 }),
      row('e', { projectId: 'Garden', folderId: 'f1' }),
      row('f', { folderId: 'f1' }),
      row('g', { folderId: 'f1', isPinned: true }),
      row('h', { projectId: 'Attic', isPinned: true }),
      row('i', { isArchived: true, isPinned: true, projectId: 'Garden', updatedAt: 1 }),
      row('j', { isArchived: true, updatedAt: 2 }),
      row('k', { projectId: 'Garden' }),
      row('l', { projectId: '', folderId: null }),
      row('m', { folderId: 'lost' }),
    ],
    [{ id: 'f1' }],
  );
  const named = (map: Map<string, ConversationSummary[]>) =>
    [...map].map(([name, list]) => `${name}: ${idsOf(list)}`);
  expect({
    pinned: idsOf(groups.pinned),
    inProjects: named(groups.inProjects),
    inFolders: named(groups.inFolders),
    ungrouped: idsOf(groups.ungrouped),
    archived: idsOf(groups.archived),
  }).toEqual({
    pinned: 'd c b',
    inProjects: ['Garden: e k', 'Attic: h'],
    inFolders: ['f1: g f'],
    ungrouped: 'a l m',
    archived: 'j i',
  });
});

test('the ten most used tags are offered, those of archived conversations do not count', () => {
  const tags = 'abcdefghijkl'.split('');
  const list = [
    row('1', { tags }),
    row('2', { tags: ['l', 'b'] }),
    row('3', { tags: ['a'], isArchived: true }),
  ];
  // Of the twelve tags, j and k fall off the end. a stays at 1, because its second use is in an
  // archived conversation.
  expect(countTags(list).map(([tag, count]) => tag + count)).toEqual(
    ['b2', 'l2', 'a1', 'c1', 'd1', 'e1', 'f1', 'g1', 'h1', 'i1'], // equal counts keep the order of first use
  );
});

test('a model bears the mark of its provider, if that is a known one', () => {
  const providers = [
    { id: 'p1', baseURL: 'https://api.openai.com/v1' },
    { id: 'p2', baseURL: 'http://localhost:1234/v1' },
  ] as ProviderConfig[];
  // The third model refers to a provider that does not exist. It and the one on localhost are left
  // out of the map rather than mapped to undefined.
  const models = ['p1', 'p2', 'gone'].map((providerId, i) => ({ id: `m${i}`, providerId })) as ModelConfig[];
  expect([...mapModelsToPresets({ models, providers })]).toEqual([['m0', 'openai']]);
});
