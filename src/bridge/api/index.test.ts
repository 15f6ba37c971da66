/*
 * Checks the finished bridge object against the channel table, without Electron. A fake transport
 * notes what each member asks for or subscribes to; the first test calls all members without
 * arguments and compares the channels reached with the table, the second compares the exact
 * arguments of selected members.
 */
import { expect, test } from 'vitest';

import { IPC_CHANNELS, OPEN_QUICK_CAPTURE, PET_SHOW_MAIN_WINDOW } from '../../shared/ipc-channels';
import type { Transport } from '../transport';
import { createApi } from './index';

type Call = { channel: string; args: unknown[] };

/** A bridge object over a fake transport that records every request and subscription. */
function recordingApi() {
  // Both lists are still empty when `createApi` returns: the fake records a channel when the
  // member is called, not when it is bound.
  const requests: Call[] = [];
  const subscriptions: string[] = [];
  const transport: Transport = {
    request:
      (channel) =>
      (...args) => {
        requests.push({ channel, args });
        // Never settles, as the tests look only at what was sent and do not await an answer.
        return new Promise(() => undefined);
      },
    on: (channel) => () => {
      subscriptions.push(channel);
      return () => undefined;
    },
  };
  return { api: createApi(transport, false), requests, subscriptions };
}

test('the bridge object reaches every channel of the table by one member', () => {
  const { api, requests, subscriptions } = recordingApi();
  // The flag is taken out because it is a boolean, and the loop below calls whatever is left.
  const { isPetWindow, ...members } = api;
  expect(isPetWindow).toBe(false);
  expect(Object.keys(members)).toHaveLength(218);

  for (const [name, member] of Object.entries<(...args: never[]) => unknown>(members)) {
    const before = [requests.length, subscriptions.length];
    member();
    const isEvent = name.startsWith('on');
    // The growth of both lists during one call: a request must give [1, 0] and a subscription [0,
    // 1]. A member that sends twice, or is named against its kind, fails under its own name.
    const reached = [requests.length - before[0]!, subscriptions.length - before[1]!];
    expect(reached, name).toEqual(isEvent ? [0, 1] : [1, 0]);
  }

  const asked = requests.map(({ channel }) => channel);
  expect([asked.length, subscriptions.length]).toEqual([187, 31]);
  const unused = [IPC_CHANNELS.TASK_KILL, IPC_CHANNELS.TASK_LIST];
  // Sorting makes the order irrelevant but keeps duplicates, so a channel reached twice fails just
  // like a forgotten one. In numbers: 187 + 31 + 2 unused make 220, which is the table's 218
  // entries and the two constants beside it.
  expect([...asked, ...subscriptions, ...unused].sort()).toEqual(
    [...Object.values(IPC_CHANNELS), PET_SHOW_MAIN_WINDOW, OPEN_QUICK_CAPTURE].sort(),
  );
});

test('seven members send their arguments as one record, the others as they are', () => {
  const { api, requests } = recordingApi();
  void api.sendAIHilResponse('call', ['a', 'b']);
  void api.sendAIBashConfirmResponse('call', true);
  void api.projectConfirmResponse('call', true, 'Garden');
  void api.setBashYoloMode(true);
  void api.setSubagentEnabled(false);
  void api.setCompactThreshold(5000);
  void api.sessionSteer('entry', 'Shorter');
  void api.searchQuery('plan');
  expect(requests).toEqual([
    { channel: 'ai:hil-response', args: [{ callId: 'call', answer: ['a', 'b'] }] },
    { channel: 'ai:bash-confirm-response', args: [{ callId: 'call', approved: true }] },
    {
      channel: 'ai:project-confirm-response',
      args: [{ callId: 'call', confirmed: true, projectId: 'Garden' }],
    },
    { channel: 'bash:yolo-set', args: [{ enabled: true }] },
    { channel: 'subagent:enabled-set', args: [{ enabled: false }] },
    { channel: 'compact:threshold-set', args: [{ value: 5000 }] },
    { channel: 'ai:steer', args: [{ entryId: 'entry', reason: 'Shorter' }] },
    { channel: 'search:query', args: ['plan'] },
  ]);
});
