import { expect, test } from 'vitest';

import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { handle } from './handle';

test("a channel has one handler, whose types match the channel's row", () => {
  // The type check fails as soon as one of these mistakes is let through.
  const maybe = (): string | null => null;
  // @ts-expect-error the window is promised a text
  handle(IPC_CHANNELS.MODEL_GET_DEFAULT_ID, maybe);
  // @ts-expect-error fields of the answer are missing
  handle(IPC_CHANNELS.DB_GET_STATUS, () => ({ ready: true }));
  // @ts-expect-error the window may send other themes too
  handle(IPC_CHANNELS.THEME_SET, (theme: 'dark') => expect(theme).toBe('dark'));
  // @ts-expect-error an event has no handler
  handle(IPC_CHANNELS.THEME_CHANGED, () => undefined);

  expect(() => handle(IPC_CHANNELS.MODEL_GET_DEFAULT_ID, () => 'fast')).toThrow('has a handler already');
});
