/*
 * Tests the way from a changed setting to the request that a server receives. Settings are changed
 * through the IPC handler, traces are opened with `openTrace`, and local servers record what
 * arrives. Settings and buffer are shared by the whole process, so each step builds on the ones
 * before it.
 */
import { expect, test } from 'vitest';

import { playServer } from '../../../tests/support/played-server';
import type { DesktopWindow } from '../../platform/desktop/types';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { LangfuseConfig } from '../../shared/types/settings';
import { answerRequest } from '../ipc/handle';
import { getLangfuseConfig } from '../settings/config-store';
import { getLangfuseBuffer } from './buffer';
import { registerLangfuseHandlers } from './handlers';
import { openTrace } from './open-trace';

// Has to run before the first `change`, which is answered by the handler registered here.
registerLangfuseHandlers();
const change = (changes: Partial<LangfuseConfig>) =>
  answerRequest({} as DesktopWindow, IPC_CHANNELS.LANGFUSE_SET_CONFIG, [changes]);

const options = { name: 'chat.completion', model: 'm', provider: 'example.com' };
const accept = { status: 207, body: '{"successes":[],"errors":[]}' };

test('traces are sent only while tracing is enabled, and to the server that is set at that moment', async () => {
  const [first, second] = [await playServer(accept), await playServer(accept)];
  await change({ host: first.address, publicKey: 'pk', secretKey: 'sk' });
  openTrace(options).fail('before');
  await change({ enabled: true });
  // Queued for the first server but not yet sent, so the change of host below hands it to the
  // second.
  openTrace(options);
  await change({ host: second.address, secretKey: 'new' });
  const { traceId } = openTrace(options);
  await getLangfuseBuffer().flush();
  const half = openTrace(options);
  await change({ enabled: false });
  // This trace was opened while tracing was on and still emits, but the buffer has no client any
  // more and drops the event.
  half.fail('too late');
  openTrace(options);

  await getLangfuseBuffer().destroy();
  expect(first.requests).toEqual([]);
  expect(second.requests).toMatchObject([{ headers: { authorization: `Basic ${btoa('pk:new')}` } }]);
  expect(JSON.parse(second.requests[0]?.body ?? '')).toMatchObject({
    batch: [{ type: 'trace-create' }, { type: 'trace-create', body: { id: traceId, userId: 'local-user' } }],
  });
});

test('a server without a whole address is not saved', async () => {
  // The address is parsed before anything is stored, so the old host has to survive the error.
  const { host } = getLangfuseConfig();
  await expect(change({ host: 'trace.test' })).rejects.toThrow('Invalid URL: trace.test');
  expect(getLangfuseConfig().host).toBe(host);
});
