/*
 * Checks the backpressure of the page queue with a fake session that holds back every delivery
 * until the loop has queued all its messages.
 */
import { expect, test } from 'vitest';

import { event } from '../../shared/channel';
import { type ToPage, unpackPieces } from '../../shared/wire';
import type { DevtoolsSession } from './devtools-pipe';
import { linkToPage } from './page-link';

const chunk = event<string>('test:chunk');

test('a page that is blocked for long gets every event, but of a growing record only the latest', async () => {
  const received: ToPage[] = [];
  let wakeUp = () => {};
  const awake = new Promise<void>((resolve) => (wakeUp = resolve));
  const blockedPage: DevtoolsSession = {
    async send<Answer>(method: string, params: object = {}) {
      // The link asks for its receiver object before any delivery, so this answer must not wait.
      if (method !== 'Runtime.callFunctionOn') return { result: { objectId: 'receiver' } } as Answer;
      await awake;
      const { arguments: messages } = params as { arguments: { value: string[] }[] };
      received.push(...messages.map(({ value }) => unpackPieces(value)));
      return {} as Answer;
    },
    tell: () => {},
    on: () => {},
  };
  // With no channel allowed on disk, even the large snapshots pass through the fake call above.
  const link = linkToPage(blockedPage, 1, { transferFolder: '', mayTouchDisk: () => false });

  for (let n = 1; n <= 100; n++) {
    link.send(['event', chunk, [n]], chunk);
    link.sendGrowing('test:record', 'answer', { n, text: 'x'.repeat(1_000_000) });
  }
  wakeUp();
  await expect.poll(() => received.filter(([kind]) => kind === 'event').length).toBe(100);

  const snapshots = received.filter(([kind]) => kind === 'snapshot');
  // Once about 20 snapshots of a million characters are queued, the next one replaces them, so
  // about 20 of the 100 remain; events carry no stream key and stay.
  expect(snapshots.length).toBeLessThan(30);
  expect(received.at(-1)).toEqual([
    'snapshot',
    expect.any(String),
    'test:record',
    { n: 100, text: expect.any(String) },
  ]);
});
