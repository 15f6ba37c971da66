/*
 * Has a scripted model call the bash tool and judges the commands by their effect on the vault and
 * on the program itself. Each test starts its own program and reads a command's result from the
 * request that takes it back to the model.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { startChatting, startConversation } from './support/conversation';

test('the shell of a conversation is in the same folder after a restart', async () => {
  const { model, app, vault } = await startChatting({ bashYoloMode: true });
  mkdirSync(join(vault, 'drafts'));
  for (const path of ['keep.md', 'drafts/old.md']) writeFileSync(join(vault, path), '');
  const talk = await startConversation(app);
  const run = async (command: string, more = {}) => {
    model.reply({ toolCalls: [{ name: 'bash', args: { command, ...more } }] }, 'Done.');
    expect(await talk.say(command)).toBeUndefined();
    return model.requests.at(-1)?.toolResults.at(-1);
  };

  await run('cd drafts && ls');
  await app.restart();
  // The relative pattern reveals the folder: in drafts it removes old.md, in the vault itself it
  // would remove keep.md.
  await run('rm -f *.md');
  expect([existsSync(join(vault, 'keep.md')), existsSync(join(vault, 'drafts/old.md'))]).toEqual([
    true,
    false,
  ]);
  // A folder that does not exist must stop the command, because falling back to the vault would
  // delete keep.md.
  expect(await run('rm -f *.md', { cwd: 'misspelt' })).toContain('The command was not run');
  expect(existsSync(join(vault, 'keep.md'))).toBe(true);
});

test.skipIf(process.platform === 'win32')(
  'no command opens the debugger of the program, which could read its keys',
  async () => {
    const { model, app } = await startChatting();
    const talk = await startConversation(app);
    // Node by default opens its inspector on this signal and says so in its output. The second of
    // sleep leaves time for such a message before the output is read.
    model.reply(
      { toolCalls: [{ name: 'bash', args: { command: `kill -USR1 ${app.pid} && sleep 1` } }] },
      'Done.',
    );
    expect(await talk.say('Look inside')).toBeUndefined();
    expect(model.requests.at(-1)?.toolResults.at(-1)).toContain('"exitCode":0');
    expect(app.output).not.toMatch(/debugger|inspector/i);
  },
);
