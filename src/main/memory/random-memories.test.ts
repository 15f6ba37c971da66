/*
 * Plays a random but repeatable history of memory changes on two vaults and compares the listed
 * memories with a model, a map from each text to its switch. Each day deals the known memories out
 * between the two computers, so that both never change the same one before a sync. They work one
 * after the other, each still seeing the other's share as it was that morning; then the vaults are
 * synced and both must list the union. A vault is closed before the next one is opened or a sync
 * runs. The whole history is repeated for each way of syncing.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { ask, memoryItem, openMemory } from '../../../tests/support/played-memory';
import { seededRandom } from '../../../tests/support/seeded-random';
import { syncFolders } from '../../../tests/support/sync-folders';
import { IPC_CHANNELS as CHANNELS } from '../../shared/ipc-channels';
import { saveMemoryTool } from '../ai-tools/memory-tools';
import { memoryPathOf } from './store/memory-db';

/** Another seed gives another sequence of random changes, more days a longer one. */
const SEED = Number(process.env.SEED ?? 1);
const DAYS = Number(process.env.DAYS ?? 3);
const CHANGES_A_DAY = 5;

type Memory = Awaited<ReturnType<typeof openMemory>>;

/** Of each memory, whether it is switched on. */
type Expected = Map<string, boolean>;

function syncByGit([one = '', other = '']: readonly string[]): () => void {
  const git = (folder: string, ...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.org', ...args], {
      cwd: folder,
      stdio: 'pipe',
    });
  git(one, 'init', '-qb', 'main');
  // Gives both folders a common first commit, since git refuses to merge histories that share
  // none.
  git(one, 'commit', '-qm', 'Begin', '--allow-empty');
  git(other, 'init', '-qb', 'main');
  git(other, 'pull', '-q', one, 'main');
  return () => {
    for (const folder of [one, other]) {
      git(folder, 'add', '-A');
      // On a day without changes a plain commit would fail, and execFileSync would throw.
      git(folder, 'commit', '-qm', 'Notes', '--allow-empty');
    }
    // Only this pull merges. The next one just moves the first folder forward to the merged
    // commit, so both end up equal. A conflict makes git fail, and the test with it.
    git(other, 'pull', '-q', '--no-rebase', one, 'main');
    git(one, 'pull', '-q', other, 'main');
  };
}

/** Leaves each computer its own database. */
function syncWithoutDatabase(vaults: readonly string[]): () => void {
  const sync = syncFolders(vaults);
  return () => {
    // The bytes are read before the sync and put back after it, so each database meets notes that
    // it has not seen change.
    const databases = vaults.map(
      (vault) => [memoryPathOf(vault), readFileSync(memoryPathOf(vault))] as const,
    );
    sync();
    for (const [path, bytes] of databases) writeFileSync(path, bytes);
  };
}

test.each([
  ['git', syncByGit],
  ['a synced folder', syncFolders],
  ['a synced folder without the database', syncWithoutDatabase],
])(
  `what one of two computers changes of a memory, in the window or in an editor, holds on both: %s (seed ${SEED})`,
  { timeout: DAYS * 20_000 },
  async (_, prepare) => {
    const random = seededRandom(SEED);
    // Gives undefined for an empty list. All choices draw from the one generator, so an additional
    // draw anywhere shifts every later choice of the same seed.
    const anyOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)];
    const vaults = [makeVault({ 'a.md': '' }), makeVault({ 'a.md': '' })];
    const sync = prepare(vaults);
    /** All on the computer that is being used, apart from what the other one may change today. */
    let expected: Expected = new Map();
    const log: string[] = [];
    let count = 0;
    // The number keeps texts apart even when searched as substrings: "Likes 1 cups of tea" does
    // not occur in "Likes 11 cups of tea".
    const newText = () =>
      `Likes ${(count += 1)} ${anyOf(['cups of tea', 'days of rain', 'notes of a song'])}`;

    // Only names with a slash count, because the aggregate notes lie directly in the folder and
    // may quote the same text.
    const noteOf = ({ notes, read, folder }: Memory, text: string) =>
      join(folder, notes().find((name) => name.includes('/') && read(name).includes(text)) ?? '');
    const idOf = async (text: string) =>
      (await ask(CHANNELS.MEMORY_LIST)).find(({ content }) => content === text)?.id ?? '';
    const edit = (path: string, from: string, to: string) =>
      writeFileSync(path, readFileSync(path, 'utf8').replace(from, to));
    const rename = (text: string, changed: string) => {
      expected.set(changed, expected.get(text) ?? true);
      expected.delete(text);
    };
    const changes: Record<string, (memory: Memory, text: string) => unknown> = {
      async correct(_memory, text) {
        const changed = newText();
        await ask(CHANNELS.MEMORY_UPDATE, await idOf(text), { content: changed });
        rename(text, changed);
      },
      async switch(_memory, text) {
        await ask(CHANNELS.MEMORY_TOGGLE, await idOf(text));
        expected.set(text, !expected.get(text));
      },
      async delete(_memory, text) {
        await ask(CHANNELS.MEMORY_DELETE, await idOf(text));
        expected.delete(text);
      },
      // Creates the deleted memory again from the item as it was listed, so the model stays as it
      // is.
      async undo(_memory, text) {
        const item = (await ask(CHANNELS.MEMORY_LIST)).find(({ content }) => content === text);
        await ask(CHANNELS.MEMORY_DELETE, item!.id);
        await ask(CHANNELS.MEMORY_CREATE, item!);
      },
      correctNote(memory, text) {
        const changed = newText();
        edit(noteOf(memory, text), text, changed);
        rename(text, changed);
      },
      // A note without this property, such as one that replaceNote has left as bare text, is
      // skipped, and the model with it.
      switchNote(memory, text) {
        const isOn = expected.get(text);
        if (!memory.read(relative(memory.folder, noteOf(memory, text))).includes('enabled')) return;
        edit(noteOf(memory, text), `\nenabled: ${isOn}`, `\nenabled: ${!isOn}`);
        expected.set(text, !isOn);
      },
      // The properties go with the old text, so the memory counts as switched on even if it was
      // off before.
      replaceNote(memory, text) {
        const changed = newText();
        writeFileSync(noteOf(memory, text), changed);
        expected.delete(text);
        expected.set(changed, true);
      },
      emptyNote(memory, text) {
        writeFileSync(noteOf(memory, text), '');
        expected.delete(text);
      },
      async deleteNote(memory, text) {
        await sleep(500); // a note that is deleted right after its writing is noticed only at the next start
        rmSync(noteOf(memory, text));
        expected.delete(text);
      },
    };
    const list = async () =>
      new Map((await ask(CHANNELS.MEMORY_LIST)).map(({ content, enabled }) => [content, enabled]));

    async function spendDay(vault: string, others: Expected): Promise<void> {
      const memory = await openMemory('', vault);
      for (let change = 0; change < CHANGES_A_DAY; change++) {
        const text = anyOf([...expected.keys()]);
        // With no memory in this computer's share, as on the first day, the only possible change
        // is to create one. The other branches can therefore rely on a text.
        const name = random() < 0.4 || !text ? 'create' : anyOf(Object.keys(changes))!;
        log.push(`${vaults.indexOf(vault)}: ${name} ${text}`);
        if (name === 'create') {
          const created = newText();
          if (random() < 0.5) await saveMemoryTool.execute('call', { content: created });
          else await ask(CHANNELS.MEMORY_CREATE, memoryItem(`m${count}`, created));
          // The id above uses the number that newText has just counted up: the text "Likes 7 …"
          // comes with m7.
          expected.set(created, true);
        } else if (random() < 0.5) {
          await changes[name]!(memory, text!);
        } else {
          // Only changes whose names end in "Note" work on files alone and are made during the
          // reopening. For the others nothing changes, and the list must survive the restart as it
          // was. A new change has to follow this naming.
          await memory.reopen(() => name.endsWith('Note') && changes[name]!(memory, text!));
        }
        const here = new Map([...expected, ...others]);
        // Polls because the watcher reports an edited note only after a delay. The message lists
        // all steps so far.
        await expect.poll(list, { timeout: 5000, message: log.join('\n') }).toEqual(here);
      }
      await memory.close();
    }

    let all: Expected = new Map();
    for (let day = 0; day < DAYS; day++) {
      const parts = [0, 1].map((): Expected => new Map());
      for (const [text, isOn] of all) anyOf(parts)!.set(text, isOn);
      // Copies, because spendDay changes the parts themselves. If the first computer corrects A to
      // C, the second must still list A until the sync.
      const [first, second] = parts.map((part) => new Map(part));
      expected = parts[0]!;
      await spendDay(vaults[0]!, second!);
      expected = parts[1]!;
      await spendDay(vaults[1]!, first!);
      all = new Map(parts.flatMap((part) => [...part]));
      sync();
      for (const vault of vaults) {
        const memory = await openMemory('', vault);
        expect(await list(), log.join('\n')).toEqual(all);
        await memory.close();
      }
      // Opening a vault may itself write notes, so both are brought level again before the next
      // day.
      sync();
    }
  },
);
