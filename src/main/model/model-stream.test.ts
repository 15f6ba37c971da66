/*
 * Proves that `modelStreamOf` reads the address and the key anew while a call waits. The call
 * starts with an address that cannot be reached, and the callback for waiting saves the right one.
 */
import { expect, onTestFinished, test } from 'vitest';

import { startModelEndpoint } from '../../../tests/support/model-endpoint';
import { textOfMessage } from '../../platform/llm';
import type { ProviderConfig } from '../../shared/types/settings';
import { saveProviders } from '../settings/config-store';
import { buildCustomModel } from './model-access';
import { modelStreamOf } from './model-stream';

test('a call that waits for its model goes to the address that was corrected meanwhile', async () => {
  const model = await startModelEndpoint();
  onTestFinished(() => model.close());
  model.reply('Good morning.');
  const provider = { id: 'p', baseURL: 'http://model.invalid/v1', apiKey: 'old-key' } as ProviderConfig;
  saveProviders([provider]);

  const setting = { providerId: 'p', modelId: 'm' };
  const correct = () => saveProviders([{ ...provider, baseURL: model.url, apiKey: model.apiKey }]);
  // Corrects the provider only when waiting begins, so the first attempt is sure to use the old
  // address.
  const onWaiting = (isWaiting: boolean) => isWaiting && correct();
  const stream = modelStreamOf(setting, { getPatienceMs: () => 60_000, onWaiting });
  const context = { messages: [{ role: 'user' as const, content: 'Hello?', timestamp: 0 }] };
  const { signal } = new AbortController();
  // The record built here still holds the old address; the stream has to override it.
  for await (const event of stream(buildCustomModel(setting), context, { signal })) {
    if (event.type === 'done') expect(textOfMessage(event.message)).toBe('Good morning.');
  }
  // Without a `done` event the check in the loop would be skipped, so this also proves that the
  // call arrived, and just once.
  expect(model.requests).toHaveLength(1);
}, 10_000);
