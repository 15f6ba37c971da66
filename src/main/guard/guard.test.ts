/*
 * Runs commands that delete, rewrite or stash files in vaults under git and checks what the guard
 * makes of it: the program's own records come back, texts taken from a person's files lie in the
 * backups, and what a person or the program does meanwhile stays. `open` has to run first, since
 * it fills `vault`, `talk` and `close`, which the helpers share. `questions` reads conversations
 * the way the program does, while `ownFiles` and `backups` read plain files. Where something must
 * happen during a command, the command often makes a file named `on` and sleeps, and the test
 * waits for that file.
 */
import { execFileSync } from 'node:child_process';
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import type { DesktopWindow } from '../../platform/desktop/types';
import { writeFileAtomic } from '../../platform/files';
import { fileTimeToSecond } from '../../shared/file-time';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { appFolders } from '../app-folders';
import { getShellSession, takeLateNotices } from '../bash/bash-session';
import { executeBashCommand } from '../bash/execute-bash-command';
import { killAllCommands } from '../bash/running-command';
import { createCanvas, readCanvas, updateCanvas } from '../canvas/canvas-service';
import { answerRequest } from '../ipc/handle';
import { McpClient } from '../mcp/mcp-client';
import { normalizeServerConfig } from '../mcp/mcp-config';
import { readFolders } from '../sessions/conversation-folders';
import { listSessionsFromJsonl } from '../sessions/conversation-list';
import { sessionsDirOf } from '../sessions/data-folders';
import { deleteConversation } from '../sessions/delete-conversation';
import { registerConversationHandlers } from '../sessions/handlers';
import { keepDate } from '../sessions/keep-date';
import { forgetConversations, openConversation } from '../sessions/open-sessions';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { deleteSkill } from '../skills/skill-service';
import { setVaultPath } from '../vault/current-vault';
import { prepareForGit } from '../vault/files/git-files';
import { beginWork, startGuard } from './guard';
import { guardWork } from './guard-work';

/**
 * `Anna` is in most of these texts, so a command that replaces it everywhere touches them. The
 * order counts, too: one test picks the first and the fourth by position.
 */
const OWN = {
  '.marigrove/backups/2026-01-01T00-00-00_old.md': 'Anna, before',
  '.marigrove/folders.json': '{"folders":[]}',
  '.marigrove/memories/store.json': '{"Anna":1}',
  '.marigrove/canvas/plan.md': 'A plan for Anna',
};
/**
 * Two questions of one conversation and one of the other. A set ignores order and repetition, so a
 * test that cares about a doubled line looks into the file itself.
 */
const ALL = new Set(['Who is Anna?', 'And Bert?', 'Not committed']);

let vault = '';
/**
 * Tests that start another guard put its stop function here, so that the one still running is
 * stopped after the test.
 */
let close: () => Promise<void>;
let talk: MarigroveSessionManager;
const git = (...args: string[]) => execFileSync('git', args, { cwd: vault });
const commitAll = (text: string) => {
  git('add', '-A');
  git('commit', '-q', '--allow-empty', '-m', text);
};
const start = async (text: string) => {
  const session = await MarigroveSessionManager.create(vault);
  session.appendUserMessage(text);
  return session;
};

/**
 * A vault in git with a conversation that went on after the last commit, and another one that is not committed. The program's
 * records are in the commits, as in vaults of earlier versions, or out of them.
 */
async function open(isInCommits: boolean): Promise<void> {
  vi.stubEnv('HOME', makeVault());
  // The list of folders starts as `{}` and gets its real text after the commit, so a checkout of a
  // committed one would bring back the older text.
  vault = makeVault({ 'a.md': 'Anna', 'Money/list.csv': 'Anna,1', ...OWN, '.marigrove/folders.json': '{}' });
  setVaultPath(vault);
  // Before the first `git add` this keeps the records out of the commits; called after the commit,
  // it finds them already tracked.
  if (!isInCommits) prepareForGit(vault);
  talk = await start('Who is Anna?');
  git('init', '-q', '-b', 'main');
  git('config', 'user.name', 'Ada');
  git('config', 'user.email', 'ada@example.com');
  git('add', '-A');
  git('commit', '-qm', 'Notes');
  if (isInCommits) prepareForGit(vault);
  writeFileSync(join(vault, '.marigrove/folders.json'), OWN['.marigrove/folders.json']);
  // Written after the commit, so git knows the conversation without this question at best, and the
  // next conversation not at all.
  talk.appendUserMessage('And Bert?');
  await start('Not committed');
  const stop = startGuard(vault);
  close = async () => {
    await killAllCommands();
    await stop();
  };
}
afterEach(() => close());

registerConversationHandlers();
const addFolder = (name: string) => answerRequest({} as DesktopWindow, IPC_CHANNELS.FOLDER_CREATE, [name]);

const run = async (command: string, more: object = {}) =>
  executeBashCommand({ command, timeout: 20, ...more });

async function questions() {
  forgetConversations();
  const rows = await listSessionsFromJsonl(sessionsDirOf(vault));
  const sessions = await Promise.all(rows.map(({ id }) => openConversation(id, vault)));
  return new Set(
    sessions.flatMap((session) => session.buildSessionContext().messages.map(({ content }) => content)),
  );
}
const read = (path: string) => readFileSync(join(vault, path), 'utf8');
const ownFiles = () => Object.fromEntries(Object.keys(OWN).map((path) => [path, read(path)]));

/** What the backups hold, in the order of their names. */
const backups = (): string[] =>
  readdirSync(join(vault, '.marigrove/backups'), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && entry.name !== '.gitignore')
    .map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'utf8'))
    .toSorted();
const untilStarted = () => expect.poll(() => existsSync(join(vault, 'on')), { interval: 5 }).toBe(true);
const path = () => talk.getSessionFile().slice(vault.length + 1);

// The committed conversation ends with `Who is Anna?`. A checkout writes that shorter file over
// the longer one, and `stash -u` takes the conversation that was never committed as well.
test.each(['git checkout .', 'git reset -q --hard', 'git stash -q -u', 'git stash -q; git stash pop -q'])(
  'after %j no conversation has lost a line that an earlier version has put into the commits',
  async (command) => {
    await open(true);
    await run(command);
    expect(await questions()).toEqual(ALL);
  },
);

describe('in a vault in git', () => {
  beforeEach(() => open(false));

  // Commands that sweep through the vault, some of which also name a path of the records. Naming
  // it for `ls`, `cat` or `du` gives no right to lose it in the sweep, nor does deleting `2025*`,
  // which does not match the backup of 2026.
  test.each([
    'git checkout .',
    'git reset -q --hard',
    'git stash -q -u',
    'git stash -q; git stash pop -q',
    'git clean -fdxq',
    'grep -rl Anna . | xargs sed -i s/Anna/Marianne/',
    "mkdir Archive; find . -name '*.md' -exec mv -t Archive {} + 2> /dev/null",
    'find . -type f -not -path "./.git/*" -delete',
    'git fetch -q .; git clean -fdxq; git checkout -q .',
    'git clean -fdxq && ls -a .marigrove',
    'du -sh .git .marigrove; cat .marigrove/backups/*.md > b.md; git clean -fdxq',
    'cp -r .marigrove "$(mktemp -d)"; cd .marigrove/backups && ls && cd ../.. && git clean -fdxq',
    'git rm -rq --cached --ignore-unmatch .marigrove; echo .marigrove >> .git/info/exclude; git clean -fdxq',
    'rm -rf .marigrove/backups/2025*; git clean -fdxq',
    'find . -type f -not -path "./.git/*" -delete; ls .marigrove/backups/',
    'ls .marigrove/backups/ .marigrove/sessions/; grep -rl Anna . | xargs sed -i s/Anna/Marianne/',
  ])('after %j conversations, lists, canvases and backups are what they were', async (command) => {
    const before = statSync(talk.getSessionFile()).mtimeMs;
    const { exitCode, stderr } = await run(command);
    expect([exitCode, stderr]).toEqual([expect.any(Number), '']);
    expect(await questions()).toEqual(ALL);
    expect(ownFiles()).toEqual(OWN);
    expect(Math.abs(statSync(talk.getSessionFile()).mtimeMs - before)).toBeLessThan(2);
  });

  test('a conversation outlasts that one command takes it while another one begins and ends', async () => {
    for (let round = 0; round < 20; round++) {
      // The line is new in each round, so no earlier copy can have it. The first command is not
      // awaited, so the other one begins and ends while the conversation may be gone.
      talk.appendUserMessage(`Round ${round}`);
      const running = run(round % 2 === 0 ? 'git clean -fdxq' : 'git stash -q -u');
      await run('ls .marigrove; echo 1 > b.md');
      await running;
      expect(read(path())).toContain(`"Round ${round}"`);
    }
  });

  test('a stash can be taken back, also after a commit', async () => {
    // Each command is also the text of the note, and the space at the end makes the third differ
    // from the second. git does not pop a stash over untracked files that the stash holds itself,
    // so exit code 0 shows that nothing put back is in the way.
    for (const [stash = '', next] of [['git stash'], ['git stash -u'], ['git stash -u ', 'commit']]) {
      writeFileSync(join(vault, 'a.md'), stash);
      await run(stash);
      expect(read('a.md')).toBe('Anna');
      if (next) commitAll('In between');
      expect(await run('git stash pop')).toMatchObject({ exitCode: 0 });
      expect(read('a.md')).toBe(stash);
      expect(await questions()).toEqual(ALL);
      expect(ownFiles()).toEqual(OWN);
    }
  });

  test('notes of an earlier day can be looked at, and the way back is free, though the conversation has gone on', async () => {
    commitAll('Today');
    for (const commit of ['HEAD~1', '-']) {
      talk.appendUserMessage(`Show me ${commit}`);
      // git refuses to switch when that would overwrite local changes. The conversation has grown
      // before each switch, and must not count as such a change.
      expect(await run(`git checkout -q ${commit}`)).toMatchObject({ exitCode: 0, stderr: '' });
      expect(await questions()).toContain(`Show me ${commit}`);
    }
    expect(await questions()).toEqual(new Set([...ALL, 'Show me HEAD~1', 'Show me -']));
    expect(ownFiles()).toEqual(OWN);
  });

  test('a rebase that stops at a note can go on and be given up, though the conversation has gone on', async () => {
    const commit = (text: string) => {
      writeFileSync(join(vault, 'a.md'), text);
      commitAll(text);
    };
    commitAll('Before');
    for (const end of ['--abort', '--continue']) {
      // Both branches change the same line of the note from the same commit, so the rebase stops
      // with a conflict. `-B` sets the branch to the present main again in the second round.
      git('checkout', '-q', '-B', 'other', 'main');
      commit(`There ${end}`);
      git('checkout', '-q', 'main');
      await start(`Asked before ${end}`);
      commit(`Here ${end}`);
      expect((await run('git rebase other')).exitCode).toBe(1);
      talk.appendUserMessage(`Help me ${end}`);
      expect(await run('git checkout --theirs a.md')).toMatchObject({ exitCode: 0 });
      expect(await questions()).toContain(`Help me ${end}`);
      writeFileSync(join(vault, 'a.md'), 'Both');
      // As editor, `true` accepts the message as it is, so that `--continue` does not wait for
      // input. After `--abort` the note is that of main, though `Both` was already added.
      expect(await run(`git add a.md && GIT_EDITOR=true git rebase ${end}`)).toMatchObject({ exitCode: 0 });
      expect(read('a.md')).toBe(end === '--abort' ? 'Here --abort' : 'Both');
      expect([...(await questions())]).toEqual(
        expect.arrayContaining([...ALL, `Asked before ${end}`, `Help me ${end}`]),
      );
    }
  });
});

describe('while a command runs, or afterwards,', () => {
  beforeEach(() => open(false));

  test('what was changed in the files of the program stays, and what was damaged is back', async () => {
    // Each quote becomes an underscore and `Anna` becomes `M`. That leaves the JSON records
    // unreadable, so they are put back, while the canvas has no quotes, stays changed and has its
    // former text backed up. The notice has one part for the backups made, one for records and one
    // for old backups.
    const { stdout } = await run(`python3 -c "
from pathlib import Path
for path in Path('.').rglob('*'):
  if path.is_file() and '.git/' not in str(path): path.write_text(path.read_text().replace('\\"', '_').replace('Anna', 'M'))"`);
    expect(await questions()).toEqual(ALL);
    expect(ownFiles()).toEqual({ ...OWN, '.marigrove/canvas/plan.md': 'A plan for M' });
    expect(backups()).toContain('A plan for Anna');
    expect(stdout).toMatch(
      /^\[The former texts .*\]\n(?:\[Put back as they were, because .*: "\.marigrove\/.*\]\n?){2}$/,
    );
  });

  test.each(['find .marigrove/backups -type f -delete', 'cd .marigrove && rm -r backups/2026*'])(
    'backups that %j deletes stay deleted, also while another command runs',
    async (command) => {
      const other = run('echo > on; sleep 1');
      await untilStarted();
      expect((await run(command)).stdout).not.toContain('Put back');
      await other;
      expect(existsSync(join(vault, '.marigrove/backups')) ? backups() : []).toEqual([]);
      expect(await questions()).toEqual(ALL);
    },
  );

  test('what a command names it may change and delete, also within a conversation', async () => {
    await run('rm -r .marigrove/backups');
    expect(existsSync(join(vault, '.marigrove/backups'))).toBe(false);
    await run('for plan in .marigrove/canvas/*; do rm "$plan"; done; ls .marigrove');
    expect(readdirSync(join(vault, '.marigrove/canvas'))).toEqual([]);
    expect(backups()).toEqual(['A plan for Anna']);
    await run('grep -l "Not committed" .marigrove/sessions/*.jsonl | xargs rm');
    expect(await questions()).toEqual(new Set(['Who is Anna?', 'And Bert?']));
    // Here only `.marigrove` is named, not the folder of the conversations, so the change to `And
    // Bert?` is undone. The next command names `.marigrove/sessions/`, and its change to `And
    // Carl?` stays.
    await run('grep -rl Bert .marigrove | xargs sed -i s/Bert/Carl/');
    expect(await questions()).toEqual(new Set(['Who is Anna?', 'And Bert?']));
    await run('sed -i s/Bert/Carl/ .marigrove/sessions/*');
    expect(await questions()).toEqual(new Set(['Who is Anna?', 'And Carl?']));
  });

  test('what the program itself does meanwhile stays done', async () => {
    // `git clean` comes two seconds after `on`, so it meets the program's new state. Putting back
    // the state from the start of the command would revive the deleted conversation and lose the
    // new one.
    const running = run('echo > on; sleep 2; git clean -fdxq');
    await untilStarted();
    await deleteConversation(talk.getSessionId());
    await writeFileAtomic(join(vault, '.marigrove/folders.json'), '{"folders":[1]}');
    const later = await start('Asked meanwhile');
    later.appendUserMessage('And this');
    await running;
    expect(await questions()).toEqual(new Set(['Not committed', 'Asked meanwhile', 'And this']));
    expect(read('.marigrove/folders.json')).toBe('{"folders":[1]}');
  });

  test('an old conversation that is archived meanwhile is not the newest when it comes back', async () => {
    // One second after the start of 1970 gives 1000 milliseconds. The expected 2000 is one second
    // more and far from the present, so the conversation keeps its place among old ones.
    utimesSync(talk.getSessionFile(), 1, 1);
    const running = run('echo > on; sleep 1; git clean -fdxq');
    await untilStarted();
    keepDate(talk, () => talk.archive());
    await running;
    expect(statSync(talk.getSessionFile()).mtimeMs).toBe(2000);
  });

  test('a conversation that gets lines back and keeps a new one has a new time, by which caches notice it', async () => {
    utimesSync(talk.getSessionFile(), 1, 1);
    const line = JSON.stringify({ type: 'custom', id: 'other' });
    // `.mari*` reaches the folder without spelling out its name, so the command has no right to
    // the conversations. sed replaces the last line, `And Bert?`, and touch sets the time back to
    // what it was before. If the time stayed so, it would not tell that the text has changed.
    await run(
      `for f in $(grep -l Bert .mari*/sessions/*); do sed -i '$ c ${line}' "$f"; touch -d @1 "$f"; done`,
    );
    expect(read(path())).toMatch(/And Bert.*\n.*"other"/);
    expect(statSync(talk.getSessionFile()).mtimeMs).toBeGreaterThan(1000);
  });

  test('a backup comes back also when a new one would get its name', async () => {
    // Each of the twenty seconds from now on has a backup with the name that a new backup of
    // `a.md` would get then, so the names collide whenever the command ends within that time.
    const seconds = Array.from({ length: 20 }, (_, second) => new Date(Date.now() + second * 1000));
    const names = seconds.map((time) => `.marigrove/backups/${fileTimeToSecond(time)}_a.md`);
    putFiles(vault, Object.fromEntries(names.map((name) => [name, 'Earlier'])));
    await run('rm -r .mari*/backups; echo New > a.md');
    expect(names.map(read)).toEqual(names.map(() => 'Earlier'));
    expect(backups()).toContain('Anna');
  });

  test('a question that follows a line which a crash has cut off stands in its conversation once', async () => {
    // No line break follows this piece, so the next question meets an unfinished line. Splitting
    // at the question gives two parts only when it occurs exactly once.
    appendFileSync(talk.getSessionFile(), '{"type":"cus');
    const running = run('echo > on; sleep 1');
    await untilStarted();
    talk.appendUserMessage('After the crash');
    expect((await running).stdout).toBe('');
    expect(read(path()).split('"After the crash"')).toHaveLength(2);
  });

  test('what a command has cut off from the copy of a sync service is there, though the copy was joined meanwhile', async () => {
    const copy = talk.getSessionFile().replace('.jsonl', '.sync-conflict-20260101-000000-ABCDEFG.jsonl');
    const last = read(path()).trimEnd().split('\n').at(-1) ?? '';
    // Another id makes this a line of its own instead of a second version of the last one. The
    // command cuts it from the copy before the list joins the copy, so it must come back into the
    // conversation, as the copy is gone.
    const other = last.replace('And Bert?', 'And Carl?').replace(/"id":"\w+"/, '"id":"0123abcd"');
    writeFileSync(copy, `${read(path())}${other}\n`);
    const running = run(
      'for f in .mari*/sessions/*conflict*; do sed -i "$ d" "$f"; done; echo > on; sleep 1',
    );
    await untilStarted();
    await listSessionsFromJsonl(sessionsDirOf(vault));
    expect(existsSync(copy)).toBe(false);
    await running;
    expect(await questions()).toEqual(new Set([...ALL, 'And Carl?']));
  });

  test('a person writes while a script holds the old text: both texts are kept, and no save makes a backup', async () => {
    // Of the three saves only the last contains `ten`, so the script writes `Anna!` over exactly
    // that one. `Anna` was replaced by the person's own save and `Train at ten` by the command, so
    // just the latter gets a backup.
    const script = `
import time
text = open('a.md').read()
open('on', 'w').close()
while True:
  time.sleep(.05)
  if 'ten' in open('a.md').read(): break
open('a.md', 'w').write(text + '!')`;
    const running = run(`python3 -c "${script}"`);
    await untilStarted();
    for (const text of ['Train', 'Train at', 'Train at ten'])
      await writeFileAtomic(join(vault, 'a.md'), text);
    await running;
    expect(read('a.md')).toBe('Anna!');
    expect(backups()).toEqual(['Anna, before', 'Train at ten']);
  });

  test('what a command has taken from a note is kept also when the program writes that note right afterwards', async () => {
    // When the command ends, the note has neither the old text nor that of the command. `Anna`
    // must be found lost all the same, while `Other` leaves no backup.
    const running = run('echo Other > a.md; echo > on; sleep 1');
    await untilStarted();
    await writeFileAtomic(join(vault, 'a.md'), 'Typed meanwhile');
    await running;
    expect(read('a.md')).toBe('Typed meanwhile');
    expect(backups()).toEqual(['Anna', 'Anna, before']);
  });

  test('a conversation, a folder and a canvas that a running command has taken are there when somebody opens them', async () => {
    await addFolder('Trips');
    await createCanvas({ identifier: 'trip', title: 'Trip', content: 'Oslo', conversationId: 'a' });
    forgetConversations();
    const shorten = `f=$(grep -l Bert .mari*/sessions/*); head -n 2 "$f" > x; cat x > "$f"`;
    const running = run(`${shorten}; rm -r .mari*/canvas .mari*/folders.json; echo > on; sleep 2`);
    await untilStarted();
    // Makes sure that the file really is shorter now; otherwise opening the conversation would
    // prove nothing. The next steps run while the command still sleeps, so they cannot rely on
    // what the guard does at its end. If the folder list were not back, adding `Recipes` would
    // lose `Trips`.
    expect(readFileSync(talk.getSessionFile(), 'utf8')).not.toContain('Bert');
    const { messages } = (await openConversation(talk.getSessionId(), vault)).buildSessionContext();
    expect(messages.map(({ content }) => content)).toContain('And Bert?');
    expect(await updateCanvas('trip', 'Oslo and Bergen')).toMatchObject({ content: 'Oslo and Bergen' });
    await addFolder('Recipes');
    expect((await running).stdout).not.toContain('former texts');
    expect(readFolders().map(({ name }) => name)).toEqual(['Trips', 'Recipes']);
    expect((await readCanvas('trip'))?.content.trim()).toBe('Oslo and Bergen');
  });

  test('the list has all conversations, though a running command has cleared the vault', async () => {
    const running = run('rm -r .mari*; echo > on; sleep 1');
    await untilStarted();
    const list = await answerRequest({} as DesktopWindow, IPC_CHANNELS.CONVERSATION_LIST, []);
    expect(list).toHaveLength(2);
    await running;
  });

  test('what a person deletes by hand while a server of the agent runs stays deleted', async () => {
    // The `sleep` stays in the background during the later commands, so the guard still watches
    // when the files are deleted by hand. Two more commands follow, as neither may bring them
    // back.
    await run('rm -r .mari*/canvas; sleep 30 &> /dev/null &');
    expect(ownFiles()).toEqual(OWN);
    const [backup = '', , , canvas = ''] = Object.keys(OWN);
    for (const deleted of [backup, canvas]) rmSync(join(vault, deleted));
    await run('true');
    await run('true');
    expect([backup, canvas].filter((deleted) => existsSync(join(vault, deleted)))).toEqual([]);
    expect(backups()).toEqual(['A plan for Anna']);
  });

  test('a command that deletes all that git does not know lets no conversation get into the next commit', async () => {
    await run('git clean -fdxq');
    git('add', '-A');
    expect(git('ls-files', '--', '.marigrove').toString()).toBe('');
  });

  test('conversations that a person deletes stay deleted and leave no backups, also while all files are put back', async () => {
    await deleteConversation((await start('Deleted before')).getSessionId());
    // With 300 more files putting back takes long enough to be caught halfway: first the folder
    // has to be gone, then one of these files has to be back. A conversation deleted at this
    // moment is one that the guard may be about to write.
    const many = Array.from({ length: 300 }, (_, number) => [`.marigrove/backups/${number}.md`, `${number}`]);
    putFiles(vault, Object.fromEntries(many));
    const isThere = (name: string) => existsSync(join(vault, name));
    const running = run('rm -r .mari*');
    await expect.poll(() => isThere('.marigrove'), { interval: 1 }).toBe(false);
    await expect.poll(() => isThere('.marigrove/backups/0.md'), { interval: 1 }).toBe(true);
    await deleteConversation(talk.getSessionId());
    await running;
    expect((await run('ls')).stdout).not.toMatch(/former texts/);
    expect(await questions()).toEqual(new Set(['Not committed']));
    expect(backups().filter((text) => text.includes('Anna?'))).toEqual([]);
  });

  test('the backup of a skill that the agent deletes outlasts that a running command clears the vault', async () => {
    const text = '---\nname: tea\ndescription: Makes tea\n---\nFor Anna';
    putFiles(vault, { '.marigrove/skills/tea/SKILL.md': text });
    const running = run('echo > on; sleep 1; git clean -fdxq');
    await untilStarted();
    await deleteSkill(vault, 'tea', { withBackup: true });
    await running;
    expect(backups()).toEqual([text, 'Anna, before']);
  });

  test('a changed skill stays changed, and a deleted one deleted; their texts are in the backups, also those of the home folder', async () => {
    const home = join(homedir(), '.marigrove/skills');
    const text = '---\nname: tea\ndescription: Makes tea\n---\nFor Anna';
    putFiles(home, { 'tea/SKILL.md': text, 'tea/queue/1.txt': 'Letter' });
    putFiles(vault, { '.marigrove/skills/cake/SKILL.md': text });
    await run(`sed -i s/Anna/Bert/ ~/.marigrove/skills/*/SKILL.md .mari*/skills/*/SKILL.md`);
    expect(backups()).toEqual([text, text, 'Anna, before']);
    await run('cd ~/.mari*/skills/tea && mkdir sent && mv queue/* sent/ && rm SKILL.md');
    expect(readdirSync(join(home, 'tea')).toSorted()).toEqual(['queue', 'sent']);
    expect(backups()).toEqual([text, text, 'Anna, before']); // another skill holds the new text
  });
});

describe('of the files of a person', () => {
  beforeEach(() => open(false));

  // `mv` puts another file in the place of the old one, while `cp` writes into the file that is
  // there. Two losses make the notice name a folder, in which the files have their paths from the
  // vault.
  test.each(['mv', 'cp'])(
    'files of a person are kept like notes: a table, and a photo over which %s puts another',
    async (put) => {
      const photo = Buffer.alloc(300_000, 'one');
      mkdirSync(join(vault, 'Photos'));
      writeFileSync(join(vault, 'Photos/1.jpg'), photo);
      writeFileSync(join(vault, 'Photos/2.jpg'), Buffer.alloc(300_000, 'two'));
      const { stdout } = await run(`${put} Photos/2.jpg Photos/1.jpg; sed -i "s/,/;/" Money/*.csv`);
      const [, place = ''] = /lie in "(.*)"\]$/.exec(stdout) ?? [];
      expect(readFileSync(join(place, 'Photos/1.jpg')).equals(photo)).toBe(true);
      expect(readFileSync(join(place, 'Money/list.csv'), 'utf8')).toBe('Anna,1');
    },
  );

  test('the backup of a photo outlasts that another command writes into all photos at once', async () => {
    const photo = Buffer.alloc(300_000, 'one');
    writeFileSync(join(vault, '1.jpg'), photo);
    // `r+b` writes into the existing file and changes only its beginning, so a backup that shared
    // its storage with the guard's own copy would spoil both. The script waits until the backup is
    // there and gives it half a second to be complete.
    const script = `
import time
from pathlib import Path
open('on', 'w').close()
while not (found := list(Path('.').rglob('*_1.jpg'))): time.sleep(.01)
time.sleep(.5)
for path in found: open(path, 'r+b').write(b'Other')`;
    const running = run(`python3 -c "${script}"`);
    await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
    await run('rm 1.jpg');
    await running;
    const backups = join(vault, '.marigrove/backups');
    const [name = ''] = readdirSync(backups).filter((one) => one.endsWith('_1.jpg'));
    expect(readFileSync(join(backups, name)).equals(photo)).toBe(true);
  });

  test('a photo that is only touched, or copied and deleted, needs no backup', async () => {
    putFiles(vault, { '1.jpg': 'one'.repeat(20_000), '2.jpg': 'two'.repeat(20_000) });
    const { stdout } = await run('mkdir Photos; cp 1.jpg Photos/; rm 1.jpg; touch -d 2020-01-01 2.jpg');
    expect(stdout).toBe('');
  });

  test('a script that writes into all files and gives them their former times takes no photo for good', async () => {
    putFiles(vault, { '1.jpg': 'Anna'.repeat(20_000) });
    // `Anna` and `Bert` have the same length and the times are set back, so neither the size nor
    // the time of the last modification tells of the change.
    await run(`python3 -c "
import os
from pathlib import Path
for path in filter(Path.is_file, Path('.').glob('*')):
  stats = path.stat()
  path.write_bytes(path.read_bytes().replace(b'Anna', b'Bert'))
  os.utime(path, ns=(stats.st_atime_ns, stats.st_mtime_ns))"`);
    expect(backups()).toEqual(['Anna', 'Anna, before', 'Anna'.repeat(20_000)]);
  });

  test('what a command deletes together with the vault comes back when somebody opens that folder again', async () => {
    await run(`cd / && rm -rf '${vault}'`);
    await close();
    // The folder is made again at the same path and no command runs in it, so what comes back
    // comes from starting the guard. The conversations return to their places; the notes are found
    // in the backups.
    mkdirSync(join(vault, '.marigrove'), { recursive: true });
    close = startGuard(vault);
    await expect.poll(questions).toEqual(ALL);
    expect(backups()).toEqual(['Anna', 'Anna, before', 'Anna,1']);
  });

  test('a log that grows has lost nothing, and of a large database the first and the newest backups are kept', async () => {
    writeFileSync(join(vault, 'train.log'), Buffer.alloc(400_000, 'log'));
    writeFileSync(join(vault, 'small.db'), 'rows of January');
    writeFileSync(join(vault, 'rows.db'), Buffer.alloc(40_000_000, 'data'));
    // The log is only appended to, so each old text is still its beginning. `small.db` loses `rows
    // of January` and then 1 to 4, all kept. In `rows.db` dd replaces one byte each time, so
    // `data` and then `1ata` to `4ata` are lost; only the first and the last of these stay.
    for (const row of '12345') {
      await run(
        `echo ${row} >> train.log; echo ${row} > small.db; printf ${row} | dd of=rows.db conv=notrunc 2> /dev/null`,
      );
    }
    const kept = ['1\n', '2\n', '3\n', '4\n', '4ata', 'Anna', 'data', 'rows'];
    expect(backups().map((text) => text.slice(0, 4))).toEqual(kept);
  });

  test('the notice names what was too large to be kept, also when it was written over in place, unless it was only moved', async () => {
    for (const name of ['1.mp4', '2.mp4', '3.mp4', '4.mp4', '5.mp4']) {
      writeFileSync(join(vault, name), Buffer.alloc(51_000_000, name));
    }
    // `1.mp4` is moved first and then lost when `3.mp4` takes its new place, so `1.mp4` is named
    // and `3.mp4` is not, as its content lives on in Films. dd changes one byte in place, and the
    // redirection empties `5.mp4` before zeros are written.
    const moved = 'mkdir Films; mv 1.mp4 Films/; rm 2.mp4; mv 3.mp4 Films/1.mp4';
    const { stdout } = await run(
      `${moved}; printf 1 | dd of=4.mp4 conv=notrunc 2> /dev/null; head -c 52M /dev/zero > 5.mp4`,
    );
    expect(stdout).toContain('Too large or too many to be backed up');
    expect(stdout.match(/\w+\.mp4/g)?.toSorted()).toEqual(['1.mp4', '2.mp4', '4.mp4', '5.mp4']);
  });
});

describe('work that nobody sees end', () => {
  beforeEach(() => open(false));

  test('what a local MCP server writes over is kept, and its answer tells where', async () => {
    const server = fileURLToPath(new URL('../../../tests/support/mcp-server.mjs', import.meta.url));
    const config = { name: 'files', command: process.execPath, args: [server, 'stdio', 'writing'] };
    const client = new McpClient(normalizeServerConfig(config));
    await client.connect();
    const write = async (path: string) =>
      (await client.callTool('write', { path: join(vault, path), content: 'New' })).content;
    // The notice follows the tool's own answer after an empty line. With one file lost the place
    // is the backup itself, not a folder.
    const [, place = ''] = /^Written\.\n\n\[.* lie in "(.*)"\]$/.exec(await write('a.md')) ?? [];
    expect(readFileSync(place, 'utf8')).toBe('Anna');
    await client.disconnect();
  });

  test('a tool of another program that clears the vault takes no conversations or backups', async () => {
    // The vault is cleared before `start` even returns, so the guard must have its copy before
    // calling it. With nothing named, no record may stay deleted.
    const cleared = guardWork({ named: [], mayDeleteBackups: false }, () => {
      git('clean', '-fdxq');
      return { ended: Promise.resolve(), gone: Promise.resolve() };
    });
    expect(await (await cleared).notice).toMatch(/Put back/);
    expect(await questions()).toEqual(ALL);
    expect(ownFiles()).toEqual(OWN);
  });

  test('what a server writes over after its call has timed out is kept, and all is over when it has answered', async () => {
    const server = fileURLToPath(new URL('../../../tests/support/mcp-server.mjs', import.meta.url));
    const config = { name: 'files', command: process.execPath, args: [server, 'stdio', 'writing'] };
    // The call is given up after 100 milliseconds but the server writes later, so the guard has to
    // go on past the rejection until the answer comes.
    const client = new McpClient(normalizeServerConfig({ ...config, toolTimeout: 100 }));
    await client.connect();
    const writing = client.callTool('write_late', { path: join(vault, 'a.md'), content: 'New' });
    await expect(writing).rejects.toThrow('timed out');
    await expect.poll(() => read('a.md')).toBe('New');
    await expect.poll(backups).toContain('Anna');
    await client.disconnect();
    await close();
    expect(readdirSync(join(appFolders().data, 'note-snapshots'))).toEqual([]); // or the next start would look for losses
  });

  test('a stopped command tells where the texts lie that it had taken, or the next question does', async () => {
    const stop = new AbortController();
    const running = run('rm a.md; sleep 60', { signal: stop.signal, session: getShellSession(vault, vault) });
    await expect.poll(() => existsSync(join(vault, 'a.md'))).toBe(false);
    stop.abort();
    const { stdout } = await running;
    // The notice may be ready too late for the output of the stopped command, so both places are
    // searched together.
    expect(`${stdout}${await takeLateNotices(vault)}`).toMatch(/former texts .*_a\.md"/);
  });

  test('the next question tells where the texts lie that a stopped sub-agent had taken', async () => {
    const stop = new AbortController();
    const session = getShellSession(vault, vault).fork();
    const running = run('rm a.md; sleep 60', { signal: stop.signal, session });
    await expect.poll(() => existsSync(join(vault, 'a.md'))).toBe(false);
    stop.abort();
    expect((await running).stdout).toMatch(/\.marigrove\/backups/); // a restart may come before that question
    expect(await takeLateNotices(vault)).toMatch(/former texts .*_a\.md"/);
    expect(await takeLateNotices(vault)).toBe('');
  });

  test('after a kill the next start puts back what was taken, and keeps what was changed since', async () => {
    await beginWork({ named: [], mayDeleteBackups: false });
    await close(); // with a command that has not ended, like a kill
    const lines = read(talk.getSessionFile().slice(vault.length + 1));
    git('stash', '-u');
    writeFileSync(join(vault, '.marigrove/folders.json'), '{_folders_:[]}');
    // A line added after the kill must not be exchanged for the old file: the result is the former
    // lines and then this one. The list of folders is different, as its text is no longer JSON and
    // gives way to the copy.
    appendFileSync(talk.getSessionFile(), '{"type":"custom","id":"other"}\n');
    utimesSync(talk.getSessionFile(), new Date(), new Date());
    close = startGuard(vault);
    await expect.poll(questions).toEqual(ALL);
    expect(read(talk.getSessionFile().slice(vault.length + 1))).toBe(
      `${lines}{"type":"custom","id":"other"}\n`,
    );
    expect(read('.marigrove/folders.json')).toBe(OWN['.marigrove/folders.json']);
  });
});
