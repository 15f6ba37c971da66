/*
 * Plays three finished tool calls into a CallLog and checks which of them count as outputs.
 */
import { expect, test } from 'vitest';

import { CallLog } from './call-log';

test('the outputs of a sub-agent name its files, and the commands that may have made some', () => {
  const log = new CallLog();
  const call = (name: string, args: Record<string, unknown>, result = '{}') => {
    log.start(name + result + JSON.stringify(args), name, args);
    const outcome = {
      result: { content: [{ type: 'text' as const, text: result }], details: {} },
      isError: false,
    };
    log.end(name + result + JSON.stringify(args), name, outcome, false);
  };
  call('write_file', { path: 'One.md' }, '{"path":"One.md"}');
  call('bash', { command: 'ls -l' });
  call('bash', { command: 'cp One.md Two.md' });
  // The write is listed by its path; 'ls -l' only reads and is missing; 'cp' names no file in its
  // result, so the whole call stands in.
  expect(log.listOutputs()).toEqual(['One.md', 'bash {"command":"cp One.md Two.md"}']);
});
