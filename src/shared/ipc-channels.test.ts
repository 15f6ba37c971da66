/*
 * Guards the channel table: malformed names, repeated names and keys lost when two spread groups
 * share one all fail here.
 */
import { expect, test } from 'vitest';

import { IPC_CHANNELS } from './ipc-channels';

test('the table holds 218 distinct, well-formed channels', () => {
  const channels = Object.values(IPC_CHANNELS);
  expect(channels.filter((channel) => !/^[a-z]+(-[a-z]+)?:[a-z]+(-[a-z]+)*$/.test(channel))).toEqual([]);
  expect(new Set(channels).size).toBe(218);
  expect(channels).toHaveLength(218);
});
