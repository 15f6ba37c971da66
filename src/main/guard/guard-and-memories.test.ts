/*
 * Checks one overlap: a shell command rewrites the file of a memory in a guarded vault, and the
 * program is asked to delete that memory before the command has ended. The text from before the
 * command and the one it wrote must both end up in the backups.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

import { ask, memoryItem, openMemory } from '../../../tests/support/played-memory';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { executeBashCommand } from '../bash/execute-bash-command';
import { writeAggregates } from '../memory/notes/overview-files';
import { startGuard } from './guard';

test('while a command runs, a memory that it has rewritten is forgotten: both texts are kept, and nothing else', async () => {
  const memory = await openMemory();
  const { vault } = memory;
  await ask(IPC_CHANNELS.MEMORY_CREATE, memoryItem('tea', 'Likes tea'));
  await writeAggregates(memory.db, { vaultPath: vault, memoryDirName: '🧠 Memory' });
  onTestFinished(startGuard(vault));
  const command = 'find . -name "Likes*.md" -exec sed -i "s/Likes tea/Likes rum/" {} +; echo > on; sleep 2';
  const running = executeBashCommand({ command, timeout: 20 });
  // `on` appears only when sed is through, so the deletion meets the rewritten text while the
  // command still sleeps.
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  await ask(IPC_CHANNELS.MEMORY_DELETE, 'tea');
  await expect.poll(() => memory.read('INDEX.md')).not.toContain('Likes');
  expect((await running).stdout).toMatch(/^\[The former texts .*_Likes-tea-[^/]*\.md"\]$/);
  const folder = join(vault, '.marigrove/backups');
  const backups = readdirSync(folder).filter((name) => name.endsWith('.md'));
  // Nine characters are the length of either text.
  const texts = backups.map((name) => readFileSync(join(folder, name), 'utf8').trim().slice(-9));
  expect(texts.toSorted()).toEqual(['Likes rum', 'Likes tea']);
});
