/*
 * Checks how conversations are split by origin and in which order groups and their members come
 * out. Rows carry only an id, a time and an origin, and the results are flattened to strings of
 * ids, so that one comparison covers both membership and order.
 */
import { expect, test } from 'vitest';

import type { ConversationSummary } from '../../../../shared/types/conversations';
import {
  buildChannelGroups,
  buildScheduledGroups,
  filterManualConversations,
  groupConversationsBySchedule,
} from './conversation-grouping';

/**
 * The cast allows a row with just the fields that the grouping reads. An empty `on` still makes a
 * `channelInfo`, with an empty platform, unlike a missing one.
 */
const row = (id: string, updatedAt: number, origin: { job?: string; on?: string } = {}) =>
  ({
    id,
    updatedAt,
    scheduledJobId: origin.job,
    channelInfo: origin.on === undefined ? null : { platform: origin.on },
  }) as ConversationSummary;
const job = (id: string) => ({ id, name: 'Briefing' });
const idsOf = (conversations: ConversationSummary[]) => conversations.map(({ id }) => id).join(' ');

test.each([
  ['a person began them', [row('a', 1), row('b', 2)], 'a b'],
  [
    'jobs and chat apps began some',
    [row('a', 1, { job: 'j' }), row('b', 1), row('c', 1, { on: 'slack' })],
    'b',
  ],
  ['an origin without a name is none', [row('a', 1, { job: '' }), row('b', 1, { on: '' })], 'a b'],
])('%s', (_, list, expected) => expect(idsOf(filterManualConversations(list))).toBe(expected));

// `j3` has no runs and gets no group. With equal times the stable sort keeps the order of `jobs`,
// not of the list: `j1` leads although the run of `j2` comes first.
test.each([
  ['the newest first', [row('a', 1, { job: 'j1' }), row('b', 2, { job: 'j1' })], ['j1'], 'j1: b a'],
  [
    'the job that ran last first',
    [row('a', 2, { job: 'j1' }), row('b', 3, { job: 'j2' })],
    ['j1', 'j2', 'j3'],
    'j2: b, j1: a',
  ],
  [
    'jobs of one time in their own order',
    [row('a', 1, { job: 'j2' }), row('b', 1, { job: 'j1' })],
    ['j1', 'j2'],
    'j1: b, j2: a',
  ],
  ['nothing of a job that is gone', [row('a', 1, { job: 'gone' })], ['j1'], ''],
])('runs of jobs: %s', (_, list, jobs, expected) => {
  const groups = buildScheduledGroups(list, jobs.map(job));
  expect(groups.map(({ jobId, conversations }) => `${jobId}: ${idsOf(conversations)}`).join(', ')).toBe(
    expected,
  );
  // Object equality ignores the order of keys, so this compares the members and their order within
  // each job, not the order of the jobs.
  expect(groupConversationsBySchedule(list, jobs.map(job))).toEqual(
    Object.fromEntries(groups.map(({ jobId, conversations }) => [jobId, conversations])),
  );
});

// Slack and Feishu both have 5 as their newest time; Slack leads because `a` comes before `b` in
// the list. `d` also has a job, which does not keep it out of its platform's group.
test('chat apps: the one where somebody wrote last comes first, else the one that was met first', () => {
  const list = [
    row('a', 1, { on: 'slack' }),
    row('b', 5, { on: 'feishu' }),
    row('c', 5, { on: 'slack' }),
    row('d', 9, { on: 'wecom', job: 'j1' }),
  ];
  const groups = buildChannelGroups(list).map(({ platform, conversations }) => [
    platform,
    idsOf(conversations),
  ]);
  expect(groups).toEqual([
    ['wecom', 'd'],
    ['slack', 'c a'],
    ['feishu', 'b'],
  ]);
});
