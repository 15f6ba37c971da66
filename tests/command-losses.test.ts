import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { startChatting, startConversation } from './support/conversation';
import { makeVault, putFiles } from './support/make-vault';

/** All texts below the folder of backups. */
function backups(vault: string): string[] {
  const folder = join(vault, '.marigrove/backups');
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'utf8'))
    .sort();
}

test('what a command takes from notes is backed up, also when the program is killed or the vault changed', async () => {
  const { model, app, vault } = await startChatting({ bashYoloMode: true });
  putFiles(vault, { 'a.md': 'A', 'b.md': 'B', 'c.md': 'C', 'd.md': 'D' });
  const bash = (command: string) => ({ toolCalls: [{ name: 'bash', args: { command } }] });
  const talk = await startConversation(app);
  model.reply(bash('echo new > a.md'), 'Done.');
  await talk.say('Write it anew');
  expect(model.requests.at(-1)?.toolResults.at(-1)).toMatch(/former texts .*\.marigrove\/backups\/.*_a\.md/);
  expect(backups(vault)).toEqual(['A']);
  model.reply(
    { toolCalls: [{ name: 'glob', args: { pattern: '.marigrove/backups/**/*a.md' } }] },
    'Here it is.',
  );
  await talk.say('Give me back what was in a');
  expect(model.requests.at(-1)?.toolResults.at(-1)).toMatch(/"\.marigrove\/backups\/[^"]*_a\.md"/);

  model.reply(bash('rm b.md; sleep 60'));
  const killed = talk.say('Delete b').catch(() => 'killed');
  await expect.poll(() => existsSync(join(vault, 'b.md'))).toBe(false);
  await app.kill();
  expect([await killed, backups(vault)]).toEqual(['killed', ['A']]);
  await app.restart();
  await expect.poll(() => backups(vault)).toEqual(['A', 'B']);

  const next = await startConversation(app);
  model.reply(bash('(sleep 1; rm c.md; sleep 60) > /dev/null 2>&1 & rm d.md; sleep 60'));
  void next.say('Delete c and d').catch(() => {});
  await expect.poll(() => existsSync(join(vault, 'c.md'))).toBe(false);
  await app.api('setConfig', 'vaultPath', makeVault({ 'other.md': 'Other' }));
  expect(backups(vault)).toEqual(['A', 'B', 'C', 'D']);
  expect(readdirSync(join(app.dataFolder, 'note-snapshots'))).toEqual([]);
});
