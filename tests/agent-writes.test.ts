import { appendFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { startChatting, startConversation } from './support/conversation';

test('the agent writes over no line that a person has added meanwhile, and brings earlier texts back', async () => {
  const { model, app, vault } = await startChatting();
  const talk = await startConversation(app);
  const essay = join(vault, 'Essay.md');
  const call = async (name: string, args: object) => {
    model.reply({ toolCalls: [{ name, args: { ...args } }] }, 'Done.');
    expect(await talk.say(name)).toBeUndefined();
    return JSON.parse(model.requests.at(-1)?.toolResults.at(-1) ?? '');
  };
  const write = (content: string) => call('write_file', { path: 'Essay.md', content });

  await write('Part one.');
  expect(await write('Part one. Part two.')).toMatchObject({ backedUp: true });
  await app.restart();
  appendFileSync(essay, ' Mine.');
  const refused = 'somebody has changed this file since you last saw it. Read it again';
  expect(await write('Part one. Part two. Part three.')).toEqual({ error: refused });
  expect(await call('read_note_content', { path: 'Essay.md' })).toEqual({
    content: 'Part one. Part two. Mine.',
  });
  expect(await write('All parts. Mine.')).toMatchObject({ backedUp: true });
  expect(readFileSync(essay, 'utf8')).toBe('All parts. Mine.');

  const { matches } = await call('glob', { pattern: '.marigrove/backups/*Essay*' });
  expect(matches).toHaveLength(2);
  expect(await call('read_note_content', { path: matches[0] })).toEqual({
    content: 'Part one. Part two. Mine.',
  });
});
