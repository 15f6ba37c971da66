/*
 * Checks what happens to conversations left alone and to the storage of earlier versions.
 * Conversations of a chosen age are made by faking the clock while they are written and giving the
 * file the same time, so content and file agree. The archiving tests then compare which ones
 * runAutoArchive takes. Their numbers show that a long absence is not simply counted as age.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import type { SessionMeta } from '../../shared/types/conversations';
import { setVaultPath } from '../vault/current-vault';
import { runAutoArchive } from './auto-archive';
import { keepDate } from './keep-date';
import { migrateToJSonlOnly } from './older-stores';
import { MarigroveSessionManager } from './session-manager';

/**
 * The functions tested here are not told which vault to use, so the new one has to be made the
 * current one.
 */
function newVault(): string {
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  setVaultPath(vault);
  return vault;
}

/** A conversation that was last changed so many days ago. */
async function leftAlone(vault: string, days: number, meta: SessionMeta = {}) {
  const then = Date.now() - days * 86_400_000;
  vi.useFakeTimers({ now: then, toFake: ['Date'] });
  const session = await MarigroveSessionManager.create(vault);
  session.appendSessionMeta(meta);
  vi.useRealTimers();
  // Writing gave the file the real time, so it is set back as well. The call takes seconds, hence
  // the division by 1000.
  utimesSync(session.getSessionFile(), then / 1000, then / 1000);
  return session;
}

test('a conversation without changes is archived after a while, unless it is pinned or in a folder', async () => {
  const vault = newVault();
  // Only the first should be archived: 31 days are over the limit of 30, and a project does not
  // protect it. The others are too young, pinned, in a folder or archived already.
  const sessions = [
    await leftAlone(vault, 31, { projectId: 'Garden' }),
    await leftAlone(vault, 29),
    await leftAlone(vault, 31, { pinned: true }),
    await leftAlone(vault, 31, { folderId: 'f' }),
    await leftAlone(vault, 31, { archived: true }),
  ];
  await leftAlone(vault, -400); // written while the clock was ahead
  // Conversations in between show that the vault was in use all the time, so the 31 days count in
  // full.
  const between = [await leftAlone(vault, 10), await leftAlone(vault, 20)];
  const newest = await leftAlone(vault, 0);
  // A limit of zero or less archives nothing at all.
  expect([await runAutoArchive(0), await runAutoArchive(-1)]).toEqual([{ archived: 0 }, { archived: 0 }]);
  expect(await runAutoArchive(30)).toEqual({ archived: 1 });
  expect(sessions.map((session) => session.getLastSessionMeta()?.archived ?? false)).toEqual([
    true,
    false,
    false,
    false,
    true,
  ]);
  const ages = sessions.map(
    (session) => (Date.now() - statSync(session.getSessionFile()).mtimeMs) / 86_400_000,
  );
  expect(ages.map(Math.round)).toEqual([31, 29, 31, 31, 31]); // lists are ordered by it

  // After six weeks away, in which only tasks have run, the list is as it was.
  for (const [session, days] of [
    [newest, 42],
    [between[0]!, 45],
    [between[1]!, 50],
    [sessions[1]!, 60],
    [await leftAlone(vault, 0, { scheduledJobId: 'j' }), 0],
  ] as const) {
    const then = Date.now() / 1000 - days * 86_400;
    utimesSync(session.getSessionFile(), then, then);
  }
  // The newest conversation of a person is 42 days old and the oldest one moved back 60, only 18
  // days before it. The task of today must not count as a return.
  expect(await runAutoArchive(30)).toEqual({ archived: 0 });
});

test.each([20, 29, 33, 42])(
  'the list stays as it was before an absence of %i days, also after the first new message',
  async (away) => {
    const vault = newVault();
    const sessions = [];
    // The 0 is the first message after the absence. Before it, the others were 0, 8, 18, 28 and 31
    // days old.
    for (const days of [0, away, away + 8, away + 18, away + 28, away + 31])
      sessions.push(await leftAlone(vault, days));
    expect(await runAutoArchive(30)).toEqual({ archived: 1 });
    // Only the last one, at index 5, had passed the 30 days when the absence began. With 28 days,
    // the one before it stays.
    expect(sessions.map((session) => session.getLastSessionMeta()?.archived ?? false).indexOf(true)).toBe(5);
  },
);

test('somebody who begins one conversation a week keeps one with a limit of seven days', async () => {
  const vault = newVault();
  // Each gap of 7.5 days is longer than the limit but must not pass for an absence. The three
  // older ones are archived and the one of today stays.
  for (const days of [0, 7.5, 15, 22.5]) await leftAlone(vault, days);
  expect(await runAutoArchive(7)).toEqual({ archived: 3 });
});

test('an old conversation that leaves its folder is not archived for a while', async () => {
  const vault = newVault();
  // One conversation every ten days, so that no absence shortens the ages below.
  for (const days of [0, 10, 20, 30]) await leftAlone(vault, days);
  const archived = async (leftFolder: number) => {
    const session = await leftAlone(vault, 45, { folderId: 'f' });
    // Sets the date on which the folder was left. keepDate holds the file time near 45 days ago,
    // so only the appended entry tells of this date.
    vi.useFakeTimers({ now: Date.now() - leftFolder * 86_400_000, toFake: ['Date'] });
    keepDate(session, () => session.appendSessionMeta({ folderId: null }));
    vi.useRealTimers();
    return (await runAutoArchive(30)).archived;
  };
  // With a limit of 30 days, leaving the folder 0 or 29 days ago still protects the conversation,
  // and 31 days ago no longer does.
  expect([await archived(0), await archived(29), await archived(31)]).toEqual([0, 0, 1]);
});

test('the storage of earlier versions is moved to the backups and never overwrites others', () => {
  const folder = join(newVault(), '.marigrove');
  // In the second round the same names are already among the backups, so the move has to find
  // others.
  for (const content of ['first', 'second']) {
    mkdirSync(join(folder, 'conversations'), { recursive: true });
    writeFileSync(join(folder, 'conversations', 'a.json'), content);
    writeFileSync(join(folder, 'sessions.db'), content);
    migrateToJSonlOnly();
    // A further call finds nothing left to move and must change nothing.
    migrateToJSonlOnly();
  }
  expect(readdirSync(folder)).toEqual(['backups']);
  // Both files are found by the end of their names, since one may have been given something in
  // front. Each content must be there once.
  const kept = readdirSync(join(folder, 'backups')).filter((name) => name.endsWith('sessions.db'));
  expect(kept.map((name) => readFileSync(join(folder, 'backups', name), 'utf8')).sort()).toEqual([
    'first',
    'second',
  ]);
  expect(existsSync(join(folder, 'backups', 'conversations', 'a.json'))).toBe(true);
});
