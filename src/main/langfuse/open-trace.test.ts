import { expect, test } from 'vitest';

import { playServer } from '../../../tests/support/played-server';
import { setLangfuseConfig } from '../settings/config-store';
import { getLangfuseBuffer } from './buffer';
import { openTrace } from './open-trace';

const options = { name: 'chat.completion', model: 'm', provider: 'example.com' };

test('traces are sent only while tracing is enabled in the settings', async () => {
  const { address, requests } = await playServer({ status: 207, body: '{"successes":[],"errors":[]}' });
  setLangfuseConfig({ host: address, publicKey: 'pk', secretKey: 'sk' });
  openTrace(options).fail('unheard');
  setLangfuseConfig({ enabled: true });
  const { traceId } = openTrace(options);
  setLangfuseConfig({ enabled: false });
  openTrace(options);

  await getLangfuseBuffer().destroy();
  expect(requests.map(({ body }) => JSON.parse(body))).toMatchObject([
    { batch: [{ type: 'trace-create', body: { id: traceId, userId: 'local-user' } }] },
  ]);
});
