/*
 * Drives createInboxTriage from outside, with a vault held in memory and analyses that the test
 * answers by hand. `inbox` and `filed` hold the texts of the notes, and the functions of playVault
 * read and change them. open() starts a triage on that vault; each analysis it asks for leaves its
 * resolve function in `proposals`, and propose() calls that one, so the test decides when an
 * analysis ends. The tests then look at the rows, the texts and the recorded calls. Set up `inbox`
 * before open(), which waits for the first load.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { FAILURES, errorOf } from '../../../shared/failures';
import { spellAsExisting } from '../lib/folder-spelling';
import { createInboxTriage, type Move } from './inbox-triage';
import { type ParaAnalysis, PARAService } from './PARAService';

const analysis = (folder: string, values: Partial<ParaAnalysis> = {}): ParaAnalysis => ({
  folderSuggestions: [{ folder, reason: '', isNew: false }],
  tags: ['#garden'],
  newTags: [],
  reason: 'Topic: AI',
  ...values,
});

/**
 * Both are keyed by the bare file name, without the folder, so notes of the same name in two
 * folders would be one entry.
 */
let inbox: Record<string, string>;
let filed: Record<string, string>;
let api: ReturnType<typeof playVault>;
let proposals: Map<string, (answer: ParaAnalysis) => void>;

/**
 * The functions read the variables `inbox`, `filed` and `folders` at each call, so a test may
 * assign new values to them at any time and the next call answers with those.
 */
function playVault() {
  const files = () =>
    Object.entries(inbox).map(([name, content]) => ({ path: `Inbox/${name}`, name, content }));
  return {
    loadInboxFiles: vi.fn(async () => files()),
    getAllFolders: async () => folders,
    getFolderTree: async () => '',
    // One tag in two spellings; the analysis is expected to get it once, as "a".
    dbQuery: async () => ({ columns: [], rows: [{ tag: '#a' }, { tag: 'a' }], rowCount: 2 }),
    readFileContent: async (path: string) => ({ content: inbox[path.replace('Inbox/', '')] ?? '' }),
    writeFile: async (path: string, text: string) => void (inbox[path.replace('Inbox/', '')] = text),
    updateFrontmatter: vi.fn(async (path: string, _data: object) => {
      const name = path.replace('Inbox/', '');
      // Puts the same block before the text whatever the data is, which is enough to see later
      // whether the text was written to or restored. The data itself is checked through the
      // recorded calls.
      inbox[name] = `---\nreason: x\n---\n${inbox[name]}`;
    }),
    moveFile: vi.fn(async (path: string, target: string) => {
      // The target alone tells the direction: into the inbox is an undo, anything else files the
      // note. A note keeps its name, and `folders` does not change, so a folder made by a move is
      // not listed unless the test adds it.
      const [name, isBack] = [path.replace(/.*\//, ''), target.startsWith('Inbox/')];
      if (isBack) inbox[name] = filed[name] ?? '';
      else filed[name] = inbox[name] ?? '';
      if (!isBack) delete inbox[name];
    }),
    watchInbox: async () => {},
    unwatchInbox: async () => {},
    onInboxChanged: vi.fn((_listener: () => void) => () => {}),
  };
}

let folders: string[];
beforeEach(() => {
  folders = ['Projects', 'Projects/AI'];
  inbox = { 'a.md': 'A', 'b.md': 'B', 'c.md': 'C' };
  filed = {};
  // New mocks for each test, so that the counts of calls start at zero.
  api = playVault();
  Object.assign(window, { api });
  proposals = new Map();
});

async function open() {
  const para = new PARAService();
  // Stays open until propose() answers it. The text of the note is the key, so notes analysed in
  // one test need different texts.
  const analyse = vi
    .spyOn(para, 'analyzeDocument')
    .mockImplementation((content) => new Promise((resolve) => void proposals.set(content, resolve)));
  const triage = createInboxTriage('Inbox', para);
  const stop = triage.start();
  const row = (name: string) => triage.store.getState().rows.find(({ file }) => file.name === name);
  const reload = async () => {
    const loads = api.loadInboxFiles.mock.calls.length;
    // Calls the listener registered last, so when two triages are open only the newer one hears of
    // the change.
    api.onInboxChanged.mock.lastCall?.[0]();
    await vi.waitFor(() => expect(api.loadInboxFiles).toHaveBeenCalledTimes(loads + 1));
    // The wait above ends when the load has been asked for; this turn of the event loop lets its
    // answer reach the store.
    await new Promise((resolve) => setTimeout(resolve));
  };
  const propose = async (text: string, answer: ParaAnalysis) => {
    // Without this wait, an analysis that has not been asked for yet would have no resolve
    // function, and the answer would be dropped silently by the `?.` below.
    await vi.waitFor(() => expect(proposals.has(text)).toBe(true));
    proposals.get(text)?.(answer);
    await new Promise((resolve) => setTimeout(resolve));
  };
  await vi.waitFor(() => expect(triage.store.getState().folders).not.toEqual([]));
  return { ...triage, stop, row, reload, propose, analyse };
}

test('a proposed folder that was renamed since is not made again, but one that was new is made', async () => {
  const { scanAll, accept, change, row, propose } = await open();
  const batch = scanAll();
  // A goes to a folder that exists, B to a new one, and C to a new one inside the folder of A.
  // When "Projects/AI" is renamed, A and C lose their place, while B can still be filed.
  for (const [text, folder] of Object.entries({
    A: 'Projects/AI',
    B: 'Projects/Robots',
    C: 'Projects/AI/New',
  })) {
    await propose(text, analysis(folder));
  }
  await batch;
  folders = ['Projects', 'Projects/Models'];
  await expect(accept('Inbox/a.md')).rejects.toThrow(
    'The folder "Projects/AI" is no longer there. Choose another one.',
  );
  expect(row('a.md')?.isMoving).toBe(false);
  await expect(accept('Inbox/c.md')).rejects.toThrow('"Projects/AI" is no longer there'); // "New" was to be in it
  await accept('Inbox/b.md');
  // A folder chosen by hand is taken even though it is not there, unlike the same folder in a
  // proposal.
  change('Inbox/c.md', { manualFolderPath: 'Projects/AI' });
  await accept('Inbox/c.md');
  expect(api.moveFile.mock.calls.map(([, target]) => target)).toEqual([
    'Projects/Robots/b.md',
    'Projects/AI/c.md',
  ]);
});

test('a folder that another proposal has made, and that was renamed since, is not made again', async () => {
  const { scanAll, accept, propose } = await open();
  const batch = scanAll();
  for (const text of ['A', 'B', 'C']) await propose(text, analysis('Projects/Robots'));
  await batch;
  let undo = async () => {};
  await accept('Inbox/a.md', (move) => (undo = move.undo));
  await undo();
  // After the undo, the second proposal may make the folder again. The third is refused, because
  // by then the folder has been made and yet is missing from the list.
  await accept('Inbox/b.md');
  folders = ['Projects', 'Projects/Machines'];
  await expect(accept('Inbox/c.md')).rejects.toThrow('"Projects/Robots" is no longer there');
});

test('what the person changed stays while proposals for other notes arrive', async () => {
  const { change, scanAll, accept, ignore, row, propose, analyse } = await open();
  const batch = scanAll();
  // Suggests the folder "x", so the move to "Projects/AI" below can come only from what was typed.
  await propose('A', analysis('Projects', { folderSuggestions: analysis('x').folderSuggestions }));
  expect(analyse).toHaveBeenCalledWith('A', ['a'], '', ['Projects', 'Projects/AI'], 'a.md');
  // The typed tag counts without Enter and loses its space, and the path is matched to the
  // existing "Projects/AI" despite its small letters and backslash.
  change('Inbox/a.md', { tags: ['#mine'], typedTag: ' soup', manualFolderPath: 'projects\\ai' }); // without Enter
  await propose('B', analysis('Projects'));
  await propose('C', analysis('Projects'));
  expect(await batch).toEqual({ analysed: 3, total: 3 });
  ignore('Inbox/c.md');
  expect(row('a.md')).toMatchObject({ tags: ['#mine'], manualFolderPath: 'projects\\ai' });
  expect(row('c.md')).toMatchObject({ tags: [], suggestion: undefined });

  // The second call must neither write nor move again, hence the single entries expected below.
  await Promise.all([accept('Inbox/a.md'), accept('Inbox/a.md')]); // a double click
  expect(api.updateFrontmatter.mock.calls).toEqual([
    ['Inbox/a.md', { tags: ['mine', 'soup'], reason: 'Topic: AI' }],
  ]);
  expect(api.moveFile.mock.calls).toEqual([['Inbox/a.md', 'Projects/AI/a.md']]);
  expect(row('a.md')).toBeUndefined();
});

test('a proposal and the edits of a note that has left are not given to the next one of its name', async () => {
  const { change, scan, row, reload, propose } = await open();
  change('Inbox/a.md', { manualFolderPath: 'Projects' });
  void scan('Inbox/a.md');
  await vi.waitFor(() => expect(proposals.has('A')).toBe(true));
  delete inbox['a.md'];
  // Loaded once without the note, so that its leaving is seen; only then does another one take its
  // name, while the analysis of the first is still open.
  await reload();
  inbox['a.md'] = 'Another';
  await reload();
  await propose('A', analysis('Projects'));
  expect(row('a.md')).toMatchObject({ manualFolderPath: '', tags: [] });
  expect(row('a.md')?.suggestion).toBeUndefined();
});

test('a proposal stays with its note while that is edited, and not when another note replaces it', async () => {
  const { scan, row, reload, propose } = await open();
  void scan('Inbox/a.md');
  await propose('A', analysis('Projects'));
  const isProposed = async (text: string) => {
    inbox['a.md'] = text;
    await reload();
    return row('a.md')?.suggestion !== undefined;
  };
  // The first two texts grow out of the one before and keep the proposal. The last shares only its
  // frontmatter with the text before, which does not make it the same note.
  expect(await isProposed('A plan for the garden')).toBe(true);
  expect(await isProposed('---\ntags: [x]\n---\nA new plan for the old garden')).toBe(true);
  expect(await isProposed('---\ntags: [x]\n---\nTaxes')).toBe(false);
});

test('a proposal waits for its note until the next visit, and not for another note of that name', async () => {
  const first = await open();
  for (const name of ['a', 'b']) {
    void first.scan(`Inbox/${name}.md`);
    await first.propose(name.toUpperCase(), analysis('Projects'));
  }
  first.stop();
  // Changed between the visits: "a.md" still has the text that was analysed and gets its proposal
  // back, "b.md" does not.
  inbox['b.md'] = 'Another';
  const { row, stop } = await open();
  expect(row('a.md')).toMatchObject({ tags: ['#garden'], suggestion: analysis('Projects') });
  expect(row('b.md')).toMatchObject({ tags: [], suggestion: undefined });
  stop();
});

test('a batch keeps its proposals once a second, at its end, and when the view is left', async () => {
  const keep = vi.spyOn(window.internal, 'keepDraft');
  // The number of proposals in each save: the third argument is the JSON of an object with one key
  // for each of them.
  const kept = () => keep.mock.calls.map(([, , json]) => Object.keys(JSON.parse(json ?? '{}')).length);
  const { scanAll, stop, propose } = await open();
  const batch = scanAll();
  for (const text of ['A', 'B']) await propose(text, analysis('Projects'));
  // Two proposals have arrived and nothing is saved yet; then one save holds both. The third is
  // saved when the batch ends, without another wait in the test.
  expect(kept()).toEqual([]);
  await vi.waitFor(() => expect(kept()).toEqual([2]), 3_000);
  await propose('C', analysis('Projects'));
  await batch;
  expect(kept()).toEqual([2, 3]);

  inbox['d.md'] = 'D';
  inbox['e.md'] = 'E';
  const next = await open();
  void next.scanAll();
  await next.propose('D', analysis('Projects'));
  next.stop();
  // The three from before and the one for "d.md", although "e.md" was never answered and the batch
  // did not end.
  expect(kept().at(-1)).toBe(4);
  stop();
});

test('a failed move leaves the row as it was, and no error text and no reason of the person is overwritten', async () => {
  // This note has a reason of its own, so only its tags may be written.
  inbox['b.md'] = '---\nreason: My own\n---\nB';
  const { change, scanAll, accept, row, propose } = await open();
  const batch = scanAll();
  const failed = { folderSuggestions: [], tags: [], reason: '分析失败: No key' };
  for (const text of ['A', inbox['b.md'], 'C'])
    await propose(text, text === 'A' ? failed : analysis('Projects'));
  await batch;
  // Fails once only, so the second attempt at the same note in the loop below goes through.
  api.moveFile.mockRejectedValueOnce(new Error('DUPLICATE_FILE:Projects/c.md'));
  await expect(accept('Inbox/c.md')).rejects.toThrow('DUPLICATE_FILE:');
  expect(row('c.md')).toMatchObject({ isMoving: false, tags: ['#garden'] });

  change('Inbox/a.md', { manualFolderPath: 'Projects' });
  for (const name of ['a', 'b', 'c']) await accept(`Inbox/${name}.md`);
  // In the order of the calls: c before its failed move, then a, b, and c once more. For a, the
  // reason was the text of an error and is left out; for b, it would replace the person's own.
  expect(api.updateFrontmatter.mock.calls.map(([, data]) => data)).toEqual([
    { tags: ['garden'], reason: 'Topic: AI' },
    { tags: [] },
    { tags: ['garden'] },
    { tags: ['garden'], reason: 'Topic: AI' },
  ]);
});

test('a note that was filed by mistake comes back as it was, with its proposal, but not without what was written since', async () => {
  const { scan, accept, row, propose, reload } = await open();
  for (const name of ['a', 'b']) {
    void scan(`Inbox/${name}.md`);
    await propose(name.toUpperCase(), analysis('Projects'));
    const onMoved = vi.fn<(move: Move) => void>();
    await accept(`Inbox/${name}.md`, onMoved);
    // Written after the note was filed. Its undo must keep this text, so "b.md" returns with the
    // added frontmatter, while the untouched "a.md" gets back exactly what it had.
    if (name === 'b') filed['b.md'] += ' and more';
    await onMoved.mock.calls[0]![0].undo();
    await reload();
    expect(row(`${name}.md`)).toMatchObject({ suggestion: analysis('Projects'), isMoving: false });
  }
  expect(inbox).toEqual({ 'a.md': 'A', 'b.md': '---\nreason: x\n---\nB and more', 'c.md': 'C' });
});

test('a note into which nothing can be written is moved all the same, to the folder that is there', async () => {
  const { scan, accept, row, propose } = await open();
  void scan('Inbox/a.md');
  await propose('A', analysis('Projects'));
  const notUtf8 = errorOf(FAILURES.notUtf8);
  // The frontmatter cannot be written, yet the move goes on, and the error reaches the caller as
  // `unwritten` instead of rejecting accept().
  api.updateFrontmatter.mockRejectedValueOnce(notUtf8);
  const onMoved = vi.fn();
  await accept('Inbox/a.md', onMoved);
  expect(row('a.md')).toBeUndefined();
  expect(onMoved.mock.calls).toMatchObject([[{ target: 'Projects/a.md', unwritten: notUtf8 }]]);
  // In NFD the "ü" is two characters, a "u" and a mark, so a plain comparison would miss the
  // folder. The part that exists takes the spelling on disk; "new" stays as typed.
  expect(spellAsExisting('bücher/new', ['Bücher'.normalize('NFD')])).toBe(`${'Bücher'.normalize('NFD')}/new`);
});

test('a batch in which every analysis fails tells the first failure, and a closed view ends it', async () => {
  // Three more make six notes, more than the four analyses that are expected to start before any
  // is answered. The others start as answers come in, which propose() waits for.
  for (let count = 0; count < 3; count++) inbox[`more ${count}.md`] = `${count}`;
  const { scanAll, stop, propose, analyse, store } = await open();
  const batch = scanAll();
  expect(await scanAll()).toBe('nothing-to-do'); // everything is under way
  await vi.waitFor(() => expect(analyse).toHaveBeenCalledTimes(4));
  for (const text of ['A', 'B', 'C', '0', '1', '2']) {
    await propose(text, { folderSuggestions: [], tags: [], reason: `分析失败: ${text}` });
  }
  expect(await batch).toEqual({ analysed: 0, total: 6, failure: '分析失败: A' });
  expect(store.getState().progress).toBeNull();

  // The resolve functions of the first batch are still here under the same texts. Without this,
  // propose() would find them at once and answer promises that are already settled.
  proposals.clear();
  const again = scanAll();
  for (const text of ['A', 'B', 'C', '0', '1']) await propose(text, analysis('Projects'));
  // One failure among successes is told as well, next to the number of notes that were analysed.
  await propose('2', { folderSuggestions: [], tags: [], reason: '分析失败: 2' });
  expect(await again).toEqual({ analysed: 5, total: 6, failure: '分析失败: 2' });

  inbox = { 'x.md': 'X' };
  const next = await open();
  const left = next.scanAll();
  await vi.waitFor(() => expect(proposals.has('X')).toBe(true));
  // The analysis is still open at this point; its answer arrives after the view has closed and
  // must not reach the row.
  next.stop();
  await next.propose('X', analysis('Projects'));
  expect(await left).toBe('stopped');
  expect(next.row('x.md')?.suggestion).toBeUndefined();
  stop();
});

test('of two loads that overlap, the one that started last stays', async () => {
  const { reload, store } = await open();
  const answers: (() => void)[] = [];
  api.loadInboxFiles.mockImplementation(() => {
    // Listed when the load starts, not when it is answered: the first load holds three notes, the
    // second two.
    const files = Object.keys(inbox).map((name) => ({ path: `Inbox/${name}`, name, content: '' }));
    return new Promise((resolve) => void answers.push(() => resolve(files)));
  });
  await reload();
  delete inbox['a.md'];
  await reload();
  // The newer load answers first, so the older one, which still has "a.md", comes last and must be
  // ignored.
  answers[1]?.();
  answers[0]?.();
  await vi.waitFor(() => expect(store.getState().rows).toHaveLength(2));
  // Gives the older answer time to do harm; the check above could pass before it has arrived.
  await new Promise((resolve) => setTimeout(resolve));
  expect(store.getState().rows).toHaveLength(2);
});
