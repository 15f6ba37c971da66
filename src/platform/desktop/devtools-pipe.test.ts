/*
 * Feeds the reader of the pipe by hand, in pieces cut across messages.
 */
import { PassThrough } from 'node:stream';

import { expect, test } from 'vitest';

import { openDevtoolsPipe } from './devtools-pipe';

test('a message that cannot be read does not end the ones behind it', async () => {
  const fromBrowser = new PassThrough();
  const answer = openDevtoolsPipe(new PassThrough(), fromBrowser).send('Browser.getVersion');
  // The first zero byte ends broken JSON, which is skipped; the next message spans two writes and
  // answers call 1.
  for (const part of ['{"id":', '\0{"id"', ':1,"result":"156"}\0']) fromBrowser.write(part);
  expect(await answer).toBe('156');
});
