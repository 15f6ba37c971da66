/*
 * Plays one memory on two computers whose vaults are copied into each other, and checks that
 * changes made on both sides end in the same list on both. The usual path is that `on` runs the
 * program on one computer and closes it, `sync` carries the files across, and the other computer
 * takes them in when it opens next. The order of openings and syncs is therefore part of a
 * scenario, and repeated rounds show that the result has settled rather than swinging back. Some
 * tests change files while the program is open instead, to check what is noticed without a
 * restart.
 */
import { cpSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import { ask, MEMORY_FOLDER, memoryItem, openMemory } from '../../../tests/support/played-memory';
import { syncFolders } from '../../../tests/support/sync-folders';
import { listNotes, writeFileAtomicSync } from '../../platform/files';
import { IPC_CHANNELS as CHANNELS } from '../../shared/ipc-channels';
import { saveMemoryTool } from '../ai-tools/memory-tools';
import { memoryPinnedSection, readPinnedMemories } from '../system-prompt/sections/memory-pinned';
import { refreshNotes, takeInDeletions } from './memories';
import { memoryPathOf, promoteMemoryToPinned } from './store/memory-db';

type Memory = Awaited<ReturnType<typeof openMemory>>;

/**
 * Asks over the channel that the screen uses, so it needs an open memory. A memory that is
 * switched off gets a prefix, as in "off: Lives in Munich", which lets one comparison cover both
 * text and switch.
 */
const list = async () =>
  (await ask(CHANNELS.MEMORY_LIST)).map(({ content, enabled }) => `${enabled ? '' : 'off: '}${content}`);

/** Two computers with the same vault, and one memory on both of them. Git leaves out the database. */
async function openComputers(isDatabaseSynced: boolean) {
  const vaults = [makeVault(), makeVault()];
  const syncAll = syncFolders(vaults);
  /** Runs the program on one computer, from its start to its end. */
  const on = async <Result>(computer: number, work: (memory: Memory) => Result | Promise<Result>) => {
    // The memory is closed before the result is returned, so the next computer starts, and the
    // next sync copies, only after this one has finished with its files.
    const memory = await openMemory('', vaults[computer]);
    const result = await work(memory);
    await memory.close();
    return result;
  };
  const sync = () => {
    // Both databases are read before the folders are copied, because afterwards one may already
    // have been replaced by the other. Writing them back leaves each computer with its own
    // database, while notes and lists have travelled. Both files must exist by then, even where
    // the database is synced.
    const databases = vaults.map((vault) => ({
      path: memoryPathOf(vault),
      bytes: readFileSync(memoryPathOf(vault)),
    }));
    syncAll();
    if (!isDatabaseSynced) for (const { path, bytes } of databases) writeFileSync(path, bytes);
  };
  await on(0, () => ask(CHANNELS.MEMORY_CREATE, memoryItem('berlin', 'Lives in Berlin')));
  // An empty run, because `sync` reads the database of both computers and would fail on a vault
  // that has never been opened.
  await on(1, () => {});
  sync();
  // Computer 1 takes in the memory that the first sync has brought. The second sync then carries
  // back whatever this run wrote, so that both start from the same state.
  await on(1, () => {});
  sync();
  return { vaults, on, sync };
}

/**
 * `last` is the computer that makes its change second, and so closes last before the sync.
 */
const CASES = [
  { last: 0, isDatabaseSynced: true },
  { last: 1, isDatabaseSynced: true },
  { last: 1, isDatabaseSynced: false },
];

test.each(CASES)(
  'a corrected text stays when the other computer has touched the memory: $last closed last, database synced: $isDatabaseSynced',
  async ({ last, isDatabaseSynced }) => {
    const { vaults, on, sync } = await openComputers(isDatabaseSynced);
    const correct = () => on(0, () => ask(CHANNELS.MEMORY_UPDATE, 'berlin', { content: 'Lives in Munich' }));
    const switchOff = () => on(1, () => ask(CHANNELS.MEMORY_TOGGLE, 'berlin'));
    for (const change of last === 0 ? [switchOff, correct] : [correct, switchOff]) await change();
    sync();
    // If computer 0 corrects last, its whole memory is the newer one and the earlier switch-off
    // gives way. If computer 1 switches off last, it has never seen "Munich", yet the corrected
    // text must survive beside the newer switch.
    const expected = last === 0 ? ['Lives in Munich'] : ['off: Lives in Munich'];
    for (let round = 0; round < 2; round++) {
      for (const computer of [0, 1]) expect(await on(computer, list)).toEqual(expected);
      sync();
    }
    // One note only: the two versions must be merged, not kept side by side as two memories.
    expect(await on(1, ({ notes }) => notes())).toHaveLength(1);
    for (const vault of vaults) rmSync(memoryPathOf(vault)); // the notes say the same
    expect(await on(0, list)).toEqual(expected);
  },
);

/** Writes another text into the note of the memory, as a person does while the program is closed. */
const correctNote = (vault = '', before = 'Lives in Berlin', after = 'Lives in Munich') => {
  const folder = join(vault, MEMORY_FOLDER);
  for (const name of listNotes(folder)) {
    const text = readFileSync(join(folder, name), 'utf8');
    // The text has to fill a line of its own, so a note that merely mentions it is left alone. The
    // file keeps its name, even where that still has the old text in it.
    if (text.includes(`\n${before}\n`)) writeFileSync(join(folder, name), text.replace(before, after));
  }
};

test('a corrected text stays when the database reaches the other computer before the notes', async () => {
  const { vaults, on, sync } = await openComputers(true);
  await on(0, () => ask(CHANNELS.MEMORY_UPDATE, 'berlin', { content: 'Lives in Munich' }));
  // Only the database is copied, so computer 1 opens with "Munich" in its database and "Berlin" in
  // its note. It must not take the older note for a correction made by hand.
  const [from = '', to = ''] = vaults.map(memoryPathOf);
  cpSync(from, to);
  for (const computer of [1, 0, 1]) {
    expect(await on(computer, list)).toEqual(['Lives in Munich']);
    sync();
  }
});

test('a note that is corrected by hand reaches the other computer with the next change', async () => {
  const { vaults, on, sync } = await openComputers(false);
  await on(1, () => ask(CHANNELS.MEMORY_UPDATE, 'berlin', { content: 'Lives in Bonn' }));
  sync();
  // Computer 0 has not run since the sync, so its database still says "Berlin" while its note
  // changes from "Bonn" to "Munich". The toggle that follows has to take in the text as well.
  correctNote(vaults[0], 'Lives in Bonn');
  await on(0, () => ask(CHANNELS.MEMORY_TOGGLE, 'berlin'));
  for (let round = 0; round < 2; round++) {
    sync();
    for (const computer of [1, 0]) expect(await on(computer, list)).toEqual(['off: Lives in Munich']);
  }
});

test.each([
  ['', 0, ['Lives in Berlin']], // nobody empties a note to forget a memory while the program is closed
  ['', 1, ['Lives in Berlin']],
  ['Lives in Munich', 0, ['Lives in Munich']],
  ['Lives in Munich', 1, ['Lives in Munich']],
])(
  '%j in place of a whole note means the same on both computers; %i opens first',
  async (text, first, expected) => {
    const { vaults, on, sync } = await openComputers(false);
    const folder = join(vaults[0] ?? '', MEMORY_FOLDER);
    const [name = ''] = listNotes(folder).filter((note) => note.includes('Berlin'));
    // Replaces everything in the file, not just the sentence, so whatever else the note held about
    // the memory is gone too.
    writeFileSync(join(folder, name), text);
    for (let round = 0; round < 3; round++) {
      sync();
      // With `first` at 1 this gives 1, 0, and with 0 it gives 0, 1. Either computer may be the
      // one that meets the odd note first.
      for (const computer of [first, 1 - first]) expect(await on(computer, list)).toEqual(expected);
    }
    expect(await on(1, ({ notes }) => notes())).toHaveLength(expected.length);
  },
);

test.each([0, 1])('what the agent forgets is forgotten on both computers; %i opens first', async (first) => {
  const { on, sync } = await openComputers(false);
  await on(0, async ({ folder, notes }) => {
    // The notes are emptied while the program is open, which counts as forgetting. The same empty
    // file, found only at the next start, brings the text back, as the cases above show.
    for (const name of notes()) writeFileAtomicSync(join(folder, name), '');
    // The program notices the changed files some time later, so the list is polled until it is
    // empty. Closing sooner would leave the deletion untested.
    await expect.poll(list).toEqual([]);
  });
  for (let round = 0; round < 3; round++) {
    sync();
    for (const computer of [first, 1 - first]) expect(await on(computer, list)).toEqual([]);
  }
  expect(await on(1, ({ notes }) => notes())).toEqual([]);
});

test.each(['correction', 'switch'])(
  'a note corrected by hand here and switched off there is both on both, with the %s last',
  async (last) => {
    const { vaults, on, sync } = await openComputers(false);
    const switchOff = () => on(1, () => ask(CHANNELS.MEMORY_TOGGLE, 'berlin'));
    // No sync lies between the two changes, so neither computer knows of the other's. Only their
    // order differs between the two cases, and the outcome must not.
    if (last === 'correction') await switchOff();
    correctNote(vaults[0]);
    if (last === 'switch') await switchOff();
    for (let round = 0; round < 3; round++) {
      sync();
      for (const computer of [0, 1]) expect(await on(computer, list)).toEqual(['off: Lives in Munich']);
    }
    // A later correction on the screen changes the text alone. That the memory stays off shows
    // that the switch was really merged into the entry on computer 0.
    await on(0, () => ask(CHANNELS.MEMORY_UPDATE, 'berlin', { content: 'Lives in Bonn' }));
    for (let round = 0; round < 2; round++) {
      sync();
      for (const computer of [0, 1]) expect(await on(computer, list)).toEqual(['off: Lives in Bonn']);
    }
    expect(await on(1, ({ notes }) => notes())).toHaveLength(1);
  },
);

test.each([
  ['by hand', 0],
  ['by hand', 1],
  ['on the screen', 0],
  ['on the screen', 1],
])('deleted here and corrected %s there, a memory stands there once; %i opens first', async (how, first) => {
  const { vaults, on, sync } = await openComputers(false);
  await on(0, () => ask(CHANNELS.MEMORY_DELETE, 'berlin'));
  if (how === 'by hand') correctNote(vaults[1]);
  else await on(1, () => ask(CHANNELS.MEMORY_UPDATE, 'berlin', { content: 'Lives in Munich' }));
  for (let round = 0; round < 2; round++) {
    sync();
    // These lists are not compared, since the computers may still differ until both have seen the
    // files of the other.
    for (const computer of [first, 1 - first]) await on(computer, list);
  }
  for (const computer of [0, 1]) expect(await on(computer, list)).toEqual(['Lives in Munich']);
  const correct = async () => {
    // The id is taken from the list, because the memory that stands here after deletion and
    // correction need not be called "berlin" any more.
    const [item] = await ask(CHANNELS.MEMORY_LIST);
    await ask(CHANNELS.MEMORY_UPDATE, item!.id, { content: 'Lives in Bonn' });
  };
  await on(0, correct);
  for (let round = 0; round < 2; round++) {
    sync();
    for (const computer of [0, 1]) expect(await on(computer, list)).toEqual(['Lives in Bonn']);
  }
});

test('a deletion holds though the clock of the computer that wrote the text is ahead', async () => {
  const { on, sync } = await openComputers(false);
  // Puts only `Date` one hour ahead (3,600,000 ms) and leaves the timers real, since the program
  // has to go on waiting and retrying meanwhile.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  await on(1, () => ask(CHANNELS.MEMORY_UPDATE, 'berlin', { content: 'Lives in Munich' }));
  vi.useRealTimers();
  sync();
  // Computer 0 has received "Munich" before it deletes, so the deletion is meant for that text,
  // although by the clock it is an hour older. Comparing times alone would bring the memory back.
  await on(0, () => ask(CHANNELS.MEMORY_DELETE, 'berlin'));
  sync();
  for (const computer of [1, 0]) expect(await on(computer, list)).toEqual([]);
});

test.each([
  ['on the screen', 'pinned'],
  ['by hand', 'pinned'],
  ['by hand', 'corrected'],
])(
  'a memory that is corrected %s and pinned at night on the other computer is both, %s last',
  async (how, last) => {
    const { vaults, on, sync } = await openComputers(false);
    const correct = async () => {
      if (how === 'by hand') correctNote(vaults[0]);
      else await on(0, () => ask(CHANNELS.MEMORY_UPDATE, 'berlin', { content: 'Lives in Munich' }));
    };
    const pin = () =>
      on(1, async ({ db }) => {
        promoteMemoryToPinned(db, 'berlin');
        // The database is not synced in this test, so the pin can reach the other computer only
        // through files. Hence the notes are refreshed after the promotion and before the memory
        // closes.
        await refreshNotes(db, ['berlin']);
      });
    for (const change of last === 'pinned' ? [correct, pin] : [pin, correct]) await change();
    sync();
    for (const computer of [0, 1, 0]) {
      const entry = await on(computer, (memory) => memory.entry('berlin'));
      expect(entry).toMatchObject({ content: 'Lives in Munich', state: 'pinned', layer: 'pinned' });
      sync();
    }
  },
);

test.each(CASES)(
  'a deleted memory stays deleted: $last closed last, database synced: $isDatabaseSynced',
  async ({ last, isDatabaseSynced }) => {
    const { on, sync } = await openComputers(isDatabaseSynced);
    const remove = () => on(0, () => ask(CHANNELS.MEMORY_DELETE, 'berlin'));
    const change = () =>
      on(1, async () => {
        await saveMemoryTool.execute('call', { content: 'Likes tea' });
        // The time 1 makes this memory far older than "Likes tea", which fixes the order of the
        // expected list.
        await ask(CHANNELS.MEMORY_CREATE, memoryItem('rain', 'Likes rain', { updatedAt: 1 }));
        // Switching a memory is no new text, so it must not revive "berlin", even when it happens
        // after the deletion.
        await ask(CHANNELS.MEMORY_TOGGLE, 'berlin');
      });
    for (const work of last === 0 ? [change, remove] : [remove, change]) await work();
    for (let round = 0; round < 2; round++) {
      sync();
      for (const computer of [0, 1]) expect(await on(computer, list)).toEqual(['Likes tea', 'Likes rain']);
    }
    sync();
    expect(await on(1, ({ notes }) => notes())).toHaveLength(2);
  },
);

test('a deletion that a sync service brings while the program is open holds at once', async () => {
  const { vaults, on } = await openComputers(true);
  const path = join(vaults[1] ?? '', '.marigrove/memories/store.json');
  await on(1, async (memory) => {
    // As a preference the memory appears in the pinned section of the prompt, which is what the
    // next lines watch.
    await ask(CHANNELS.MEMORY_UPDATE, 'berlin', { category: 'preference' });
    const told = [memoryPinnedSection.buildContent()];
    const deletedAt = { berlin: Date.now() };
    writeFileSync(path, JSON.stringify({ version: 1, memories: [], deletedIds: ['berlin'], deletedAt }));
    // Built again right after the file is written, with no waiting in between: the very next
    // prompt must already leave out the deleted memory.
    told.push(memoryPinnedSection.buildContent());
    expect(told).toEqual([expect.stringContaining('Berlin'), '']);
    expect([await list(), memory.entry('berlin'), memory.notes()]).toEqual([[], null, []]);
  });
});

test('a text that was written after the deletion on the other computer stays, and so does a deletion taken back', async () => {
  const { on, sync } = await openComputers(true);
  await on(0, () => ask(CHANNELS.MEMORY_DELETE, 'berlin'));
  // Computer 1 does not know of the deletion yet, so its new text was not what computer 0 deleted,
  // and it stays.
  await on(1, () => ask(CHANNELS.MEMORY_UPDATE, 'berlin', { content: 'Lives in Bonn' }));
  sync();
  expect(await on(1, list)).toEqual(['Lives in Bonn']);
  sync();
  const undo = async () => {
    const [item] = await ask(CHANNELS.MEMORY_LIST);
    await ask(CHANNELS.MEMORY_DELETE, item!.id);
    // Creates the very item that was just deleted, with the same id, as an undo does. The record
    // of the deletion must not remove it again at the next sync.
    await ask(CHANNELS.MEMORY_CREATE, item!);
    return list();
  };
  expect(await on(0, undo)).toEqual(['Lives in Bonn']);
  for (const computer of [1, 0, 1]) {
    sync();
    expect(await on(computer, list)).toEqual(['Lives in Bonn']);
  }
});

test('of the lists that were changed on both computers, only the newest copy is kept', async () => {
  const { vaults, on, sync } = await openComputers(false);
  for (const day of ['first', 'second', 'third']) {
    for (const computer of [0, 1]) {
      await on(computer, () =>
        ask(CHANNELS.MEMORY_CREATE, memoryItem(`${day}-${computer}`, `The ${day} day on ${computer}`)),
      );
    }
    sync();
  }
  await on(0, () => ask(CHANNELS.MEMORY_TOGGLE, 'first-0'));
  // Two memories on each of three days, and "berlin", make seven.
  expect(await on(0, list)).toHaveLength(7);
  const names = readdirSync(join(vaults[0] ?? '', '.marigrove/memories'));
  // The lists clashed after each of the three days, yet only one merged copy may lie beside the
  // current list.
  expect(names.toSorted()).toEqual(['store.json', expect.stringContaining('.json.merged-')]);
});

test('a deletion reaches the other computer with git, which leaves out the list and the database', async () => {
  const { vaults, on } = await openComputers(false);
  await on(0, () => ask(CHANNELS.MEMORY_DELETE, 'berlin'));
  const [from = '', to = ''] = vaults.map((vault) => join(vault, '.marigrove/memories/deleted'));
  await on(1, async () => {
    expect(await list()).toEqual(['Lives in Berlin']);
    // Stands in for git: only the folder of deletions arrives, while the program is open, and the
    // next question must already respect it.
    cpSync(from, to, { recursive: true });
    expect(await list()).toEqual([]);
  });
});

test('many deletions that another computer has made hold up nothing else while they are read in', async () => {
  const memory = await openMemory();
  const ids = Array.from({ length: 50 }, (_, number) => `m${number}`);
  await ask(
    CHANNELS.MEMORY_BULK_CREATE,
    ids.map((id) => memoryItem(id, `Has read book ${id}`)),
  );
  // Each deletion is an empty file whose name holds the id and the time in milliseconds.
  putFiles(
    memory.vault,
    Object.fromEntries(ids.map((id) => [`.marigrove/memories/deleted/${id} ${Date.now()}`, ''])),
  );
  let turns = 0;
  const other = setInterval(() => turns++, 1);
  await takeInDeletions(memory.db);
  clearInterval(other);
  // The interval can count only when the event loop gets a turn. If all 50 deletions were read in
  // one go, the count would still be 0 here.
  expect(turns).toBeGreaterThan(5);
  expect([await list(), memory.notes()]).toEqual([[], []]);
});

test('what is saved again on one computer counts as the newest on both', async () => {
  const { on, sync } = await openComputers(false);
  const save = (content: string) => saveMemoryTool.execute('call', { content, category: 'preference' });
  const saveAll = async (...contents: string[]) => {
    for (const content of contents) await save(content);
  };
  await on(0, () => saveAll('Eats no meat', 'Eats meat'));
  sync();
  expect(await on(1, () => readPinnedMemories().user)).toEqual(['- Eats meat', '- Eats no meat']);
  await on(0, () => saveAll('Eats no meat'));
  sync();
  // Saving a known text again adds no second line but moves it to the top, on the other computer
  // too.
  expect(await on(1, () => readPinnedMemories().user)).toEqual(['- Eats no meat', '- Eats meat']);
});
