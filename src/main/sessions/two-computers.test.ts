/*
 * Plays several computers in one process: each has a vault folder of its own, and a helper passes
 * the changed files between these folders. The current vault and the open conversations are shared
 * by the whole process, so a test switches computers by forgetting what is open and setting
 * another vault path, and the computers take turns, never running side by side. A typical test
 * writes on two computers, syncs, and then lists or opens the conversation, which is when the
 * copies are taken in. Afterwards it compares the questions, the rows of the list, or the raw
 * files.
 */
import { copyFileSync, readdirSync, readFileSync, renameSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';

import { expect, test, vi } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { syncFolders } from '../../../tests/support/sync-folders';
import { setVaultPath } from '../vault/current-vault';
import { activeChatRuns, runInSession } from './active-chat-runs';
import { createFolder, readFolders, renameFolder } from './conversation-folders';
import { listSessionsFromJsonl } from './conversation-list';
import { sessionsDirOf } from './data-folders';
import { deleteConversation } from './delete-conversation';
import { keepDate } from './keep-date';
import { forgetConversations, openConversation, rememberConversation } from './open-sessions';
import { MarigroveSessionManager } from './session-manager';

/** Several computers with the same vault, and one conversation on all of them. */
async function openComputers(count: number) {
  const vaults = Array.from({ length: count }, () => makeVault());
  const sync = syncFolders(vaults.map(sessionsDirOf));
  const [first = ''] = vaults;
  // The vault path is handed over directly, so no computer has to be started yet. The sync at the
  // end gives all vaults the same file, from which every test departs.
  const session = await MarigroveSessionManager.create(first);
  const id = session.getSessionId();
  session.setSessionName('Bees');
  session.appendUserMessage('Where do bees sleep?');
  sync();

  /** The program on one computer, just started. */
  const start = (computer: number) => {
    // All vaults hold a conversation with the same id. Without this, opening it on one computer
    // could return the session that is still open from another one.
    forgetConversations();
    const vault = vaults[computer] ?? '';
    setVaultPath(vault);
    return vault;
  };
  // Each call acts as a fresh start of the program. The computer is switched only after the
  // pauses, directly before the conversation is opened.
  const on = async <Result>(computer: number, work: (session: MarigroveSessionManager) => Result) => {
    // The system dates files in steps of up to 10 ms: of two in one step none would be the later one. The first pause may
    // end at once, after long work.
    for (const pauseMs of [1, 15]) await setTimeout(pauseMs);
    return work(await openConversation(id, start(computer)));
  };
  // Listing also takes in the copies, so the tests call this to let a computer merge without
  // opening the conversation.
  const list = (computer: number) => listSessionsFromJsonl(sessionsDirOf(start(computer)));
  // Reads the folder without starting the computer, so a comparison neither merges anything nor
  // changes whose turn it is. The names count too: a leftover copy makes two folders differ.
  const contentOf = (computer: number) => {
    const folder = sessionsDirOf(vaults[computer] ?? '');
    return readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')]);
  };
  return { id, sync, start, on, list, contentOf };
}

const questions = (session: MarigroveSessionManager) =>
  session.buildSessionContext().messages.map(({ content }) => content);

// The second computer writes later, thanks to the pauses, so its name, pin and tags win. Tags are
// replaced and not united: only "second" remains.
test('a conversation that went on on two computers has the questions of both, and is sorted as on the later one', async () => {
  const { sync, on, list, contentOf } = await openComputers(2);
  await on(0, (session) => {
    session.appendSessionMeta({ tags: ['first'] });
    session.appendUserMessage('From the first');
  });
  await on(1, (session) => {
    session.setSessionName('Bees at night');
    session.appendUserMessage('From the second');
    session.appendSessionMeta({ pinned: true, tags: ['second'] });
  });
  expect(sync()).toBe(1);

  // Each computer merges for itself, with no sync in between, and both must arrive at the same
  // result. The calls have to follow one another, because each of them switches the current vault.
  const rows = [await list(0), await list(1)];
  expect(rows[0]).toEqual(rows[1]);
  expect(rows[0]).toMatchObject([{ title: 'Bees at night', isPinned: true, tags: ['second'] }]);
  expect(contentOf(0)).toEqual(contentOf(1)); // so that there is no new conflict
  expect([sync(), contentOf(0).length]).toEqual([0, 1]); // the copy is gone
  for (const computer of [0, 1]) {
    expect(await on(computer, questions)).toEqual([
      'Where do bees sleep?',
      'From the first',
      'From the second',
    ]);
  }
});

test('an old conversation that both computers archive leaves no copy behind, and can leave the archive again', async () => {
  const { sync, on, list, contentOf } = await openComputers(2);
  for (const computer of [0, 1]) await on(computer, (session) => keepDate(session, () => session.archive()));
  // The elements are evaluated from left to right, so the folders are read after the sync. It
  // finds no conflict only if both computers have written exactly the same text.
  expect([sync(), contentOf(0)]).toEqual([0, contentOf(1)]);
  expect(await list(1)).toMatchObject([{ title: 'Bees', isArchived: true }]);
  // The later entry overrides the archiving, and one computer is enough to undo what both have
  // done.
  await on(0, (session) => session.appendSessionMeta({ archived: false }));
  sync();
  expect(await list(1)).toMatchObject([{ isArchived: false }]);
});

test('a folder that was renamed last keeps its name, though the clock of the other computer is ahead', () => {
  const vaults = [makeVault(), makeVault()];
  // The folder names are not kept among the conversations, so this test syncs the parent folder of
  // the vault's own data.
  const sync = syncFolders(vaults.map((vault) => join(vault, '.marigrove')));
  const use = (computer: number) => setVaultPath(vaults[computer] ?? '');
  const names = [0, 1].map((computer) => () => {
    use(computer);
    return readFolders().map(({ name }) => name);
  });
  use(0);
  const { id } = createFolder('Bees');
  sync();
  // Only the date is faked, 24 hours ahead, while timers go on as usual. "Tomorrow" is thus
  // written with a later time than "Today", although "Today" is the later change.
  vi.useFakeTimers({ now: Date.now() + 86_400_000, toFake: ['Date'] });
  use(1);
  renameFolder(id, 'Tomorrow');
  vi.useRealTimers();
  sync();
  use(0);
  // This computer has already received "Tomorrow" when it renames the folder. Its change has to
  // win for that reason, since a plain comparison of the clocks would bring "Tomorrow" back.
  renameFolder(id, 'Today');
  use(1);
  createFolder('Wasps'); // so that both lists have changed
  expect(sync()).toBe(1);
  for (const read of names) expect(read().toSorted()).toEqual(['Today', 'Wasps']);
});

test('three computers agree, also when one goes on while the others merge, and nothing is written for ever', async () => {
  const { sync, on, list, contentOf } = await openComputers(3);
  const said: string[] = [];
  for (let round = 0; round < 4; round++) {
    for (const computer of [0, 1, 2]) {
      // Round 0 has all three computers writing, and rounds 1, 2 and 3 leave out computers 0, 1
      // and 2 in turn. That makes 3 + 3 × 2 = 9 messages.
      if (round > 0 && computer === round - 1) continue;
      const text = `${round} on ${computer}`;
      said.push(text);
      await on(computer, (session) => session.appendUserMessage(text));
      if (computer !== round) await list(computer); // merges at different moments
    }
    sync();
  }
  let rounds = 0;
  // Each pass lets all computers merge and then syncs. The loop ends once a sync has no conflict
  // to report, which may take three passes at most.
  do {
    for (const computer of [0, 1, 2]) await list(computer);
    rounds++;
  } while (sync() > 0);
  expect(rounds).toBeLessThan(4);
  const settled = contentOf(0);
  for (const computer of [0, 1, 2]) {
    await list(computer);
    expect(contentOf(computer)).toEqual(settled);
    const asked = await on(computer, questions);
    // The length and the set are both needed: the set would hide a message that was taken in
    // twice, and the length alone would not notice a wrong one. With the opening question there
    // are 10.
    expect([asked.length, new Set(asked)]).toEqual([
      said.length + 1,
      new Set(['Where do bees sleep?', ...said]),
    ]);
  }
});

test('a copy that is half written, or comes during an answer, is taken in later and costs nothing', async () => {
  const { id, sync, start, on } = await openComputers(2);
  await on(0, (session) => session.appendUserMessage('From the first'));
  // The second computer writes last, so its file keeps the name and that of the first becomes the
  // copy.
  for (const text of ['From the second', 'Once more']) {
    await on(1, (session) => session.appendUserMessage(text));
  }
  sync();
  const folder = sessionsDirOf(start(0));
  const copy = join(folder, readdirSync(folder).find((name) => name.includes('conflict')) ?? '');
  const whole = readFileSync(copy);
  // Cuts into the last line, as if the sync service were still writing. The buffer itself stays
  // whole for the later repair.
  writeFileSync(copy, whole.subarray(0, whole.length - 20));
  const before = ['Where do bees sleep?', 'From the second', 'Once more'];
  expect(await on(0, questions)).toEqual(before);

  writeFileSync(copy, whole);
  // While an answer is running, the copy is put off without being remembered as taken in. This is
  // why the next opening tries it again.
  const isAnswering = async () => {
    activeChatRuns.start(id, { abort() {} });
    expect(await on(0, questions)).toEqual(before);
  };
  await runInSession(id, isAnswering);
  // Inserts at index 1, so the message from the copy comes between the opening question and "From
  // the second".
  const all = before.toSpliced(1, 0, 'From the first');
  await runInSession(id, async () => expect(await on(0, questions)).toEqual(all)); // the next answer knows it
});

test('a conversation that was opened while only a copy was there goes on in its own file', async () => {
  const { id, start } = await openComputers(1);
  const vault = start(0);
  const path = (await openConversation(id, vault)).getSessionFile();
  const copy = path.replace('.jsonl', ' 2.jsonl');
  renameSync(path, copy);
  // Makes the next opening look for the file on disk, where only the copy is left.
  forgetConversations();
  expect((await openConversation(id, vault)).getSessionFile()).toBe(copy);
  // Nothing is forgotten this time. The conversation is still open with the path of the copy, and
  // opening it again must change over to its own file.
  copyFileSync(copy, path);
  expect((await openConversation(id, vault)).getSessionFile()).toBe(path);
});

test('an answer keeps its question and its tools when a sync service replaces the file meanwhile', async () => {
  const { id, sync, start, on } = await openComputers(2);
  const vault = start(0);
  const session = await openConversation(id, vault);
  await runInSession(id, async () => {
    session.appendUserMessage('And wasps?');
    session.appendAssistantMessage([{ type: 'toolCall', id: 'call', name: 'grep', arguments: {} }]);
    activeChatRuns.start(id, { abort() {} });
    // Starting the other computer forgets the open conversations, but the running answer keeps its
    // own reference to the session.
    await on(1, (other) => {
      other.appendUserMessage('And ants?');
      utimesSync(other.getSessionFile(), new Date(), Date.now() / 1000 + 5); // the newest file stays
    });
    sync();
    start(0);
    // In a real program the session would have stayed open all along. It is put back because
    // switching the computers has removed it.
    rememberConversation(session);
    await openConversation(id, vault); // as a window does that is loaded again
    session.appendToolResult('call', 'grep', 'They do');
  });
  const roles = await on(0, (opened) => opened.buildSessionContext().messages.map(({ role }) => role));
  // The three questions are the opening one and those about ants and wasps. The tool result must
  // still directly follow its call, although the file was replaced between the two.
  expect(roles).toEqual(['user', 'user', 'user', 'assistant', 'toolResult']);
});

test('messages that were never shown outlast the deletion of their conversation', async () => {
  const { id, sync, start, on, list } = await openComputers(2);
  for (const computer of [0, 1]) await on(computer, (session) => session.appendUserMessage(`On ${computer}`));
  sync();
  start(0);
  // Nothing has been listed or opened since the sync, so "On 0" exists only in a copy that this
  // computer has not shown yet. The first deletion therefore leaves a conversation with it.
  await deleteConversation(id);
  expect(await list(0)).toHaveLength(1);
  expect(await on(0, questions)).toContain('On 0');
  // By now the message has been shown, so this deletion is final, and the sync carries it to the
  // other computer.
  await deleteConversation(id);
  sync();
  expect([await list(0), await list(1)]).toEqual([[], []]);
});
