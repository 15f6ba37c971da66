/*
 * Lets the model run shell commands that overwrite or delete notes, and checks that the former
 * texts end up in the backups of the vault. Each command is caught halfway: it does its damage,
 * then sleeps, and the test waits for the damage before it stops the command, ends or kills the
 * program, or changes the vault. Every test starts an app of its own, because they restart it and
 * spoil its files.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { startChatting, startConversation } from './support/conversation';
import { makeVault, putFiles } from './support/make-vault';

/** All texts below the folder of backups. */
function backups(vault: string): string[] {
  const folder = join(vault, '.marigrove/backups');
  if (!existsSync(folder)) return [];
  // Only the texts are compared, in sorted order, so neither names nor folders of the backups
  // matter.
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && entry.name !== '.gitignore')
    .map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'utf8'))
    .sort();
}

test('what a command takes from notes is backed up, also when it is stopped, or the program ends, is killed or changes the vault', async () => {
  // Commands run without asking for consent, which nobody here could give.
  const { model, app, vault } = await startChatting({ bashYoloMode: true });
  // Each text is the capital of its file name, so the list of backups tells which notes were
  // saved.
  putFiles(vault, { 'a.md': 'A', 'b.md': 'B', 'c.md': 'C', 'd.md': 'D', 'e.md': 'E', 'f.md': 'F' });
  const bash = (command: string) => ({ toolCalls: [{ name: 'bash', args: { command } }] });
  const talk = await startConversation(app);
  model.reply(bash('echo new > a.md'), 'Done.');
  await talk.say('Write it anew');
  // The model is told where the former text went, so that it can find it again in the next turn.
  expect(model.requests.at(-1)?.toolResults.at(-1)).toMatch(/former texts .*\.marigrove\/backups\/.*_a\.md/);
  expect(backups(vault)).toEqual(['A']);
  model.reply(
    { toolCalls: [{ name: 'glob', args: { pattern: '.marigrove/backups/**/*a.md' } }] },
    'Here it is.',
  );
  await talk.say('Give me back what was in a');
  expect(model.requests.at(-1)?.toolResults.at(-1)).toMatch(/"\.marigrove\/backups\/[^"]*_a\.md"/);

  // The sleep keeps the command running after the deletion, so the stop hits it before its regular
  // end.
  model.reply(bash('rm f.md; sleep 60'));
  const asked = talk.say('Delete f');
  await expect.poll(() => existsSync(join(vault, 'f.md'))).toBe(false);
  await talk.stop();
  await asked;
  await expect.poll(() => backups(vault)).toEqual(['A', 'F']);

  // For b the program is only restarted; for c it is killed first and has no chance to clean up.
  for (const [name, end] of Object.entries({ b: () => {}, c: app.kill })) {
    const work = await startConversation(app);
    model.reply(bash(`rm ${name}.md; sleep 60`));
    // The call fails when the program goes away. The catch is attached at once, so the rejection
    // is not reported as unhandled while the test waits for other things.
    const stopped = work.say(`Delete ${name}`).catch(() => 'ended');
    await expect.poll(() => existsSync(join(vault, `${name}.md`))).toBe(false);
    await end();
    await app.restart();
    expect(await stopped).toBe('ended');
    await expect.poll(() => backups(vault)).toContain(name.toUpperCase());
  }

  const next = await startConversation(app);
  // A part in the background deletes d after one second while the command itself has deleted e and
  // sleeps. Once d is gone, both losses exist and both parts are still running.
  model.reply(bash('(sleep 1; rm d.md; sleep 60) > /dev/null 2>&1 & rm e.md; sleep 60'));
  void next.say('Delete d and e').catch(() => {});
  await expect.poll(() => existsSync(join(vault, 'd.md'))).toBe(false);
  await app.api('setConfig', 'vaultPath', makeVault({ 'other.md': 'Other' }));
  // Checked without polling: the backups have to be complete when the change of the vault is
  // reported as done.
  expect(backups(vault)).toEqual(['A', 'B', 'C', 'D', 'E', 'F']);
  expect(readdirSync(join(app.dataFolder, 'note-snapshots'))).toEqual([]);
});

test('after a kill the list of folders is there that a command had damaged', async () => {
  const { model, app, vault } = await startChatting({ bashYoloMode: true });
  const { id } = await app.api('folderCreate', 'Trips');
  const talk = await startConversation(app);
  // Every quotation mark becomes an underscore, so the file is no JSON any more. The file 'on' is
  // written afterwards and signals that the damage is done.
  const command = `sed -i 's/"/_/g' .mari*/folders.json; echo > on; sleep 60`;
  model.reply({ toolCalls: [{ name: 'bash', args: { command } }] });
  void talk.say('Tidy up').catch(() => {});
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  await app.kill();
  await app.restart();
  expect(await app.api('folderList')).toMatchObject([{ id }]);
});
