/*
 * Compares the indexer with a plain index over the same notes, for a vault of 10,000 and then one
 * of 50,000. Building comes first and has to: its last round leaves both indexes filled, and the
 * changes and searches that follow work on exactly these. Each round of building replaces the
 * indexer by a new one, which is why it is handed on as a function there and as an object
 * afterwards.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';

import { makeLargeVault } from './support/large-vault';
import { longestStall } from './support/longest-stall';
import { atMost, compare, type Measurement } from './support/measurement';
import { searchQuery, VaultIndexer } from './support/note-index';
import { createPlainIndex, listNotes, type PlainIndex } from './support/plain-index';

const SAVES = 10;
const LETTERS = 'tpno7';
/**
 * The recursion has no end condition, so the count never finishes by itself. Only the abort
 * signal, after 1000 ms, can stop it.
 */
const ENDLESS =
  'SELECT COUNT(*) FROM (WITH RECURSIVE c(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM c) SELECT x FROM c)';

export default async (): Promise<Measurement[]> => [
  ...(await measureVault(10_000)),
  ...(await measureVault(50_000)),
];

async function measureVault(noteCount: number): Promise<Measurement[]> {
  const vault = makeLargeVault(noteCount);
  // Lies beside .marigrove rather than in it, so that startAnew leaves it alone.
  const plain = createPlainIndex(vault, join(vault, '.plain.db'));
  let index = new VaultIndexer(vault);
  const startAnew = async () => {
    // Closes the old indexer before its files are deleted, and only then creates the next one on
    // the emptied place.
    await index.close();
    rmSync(join(vault, '.marigrove'), { recursive: true, force: true });
    index = new VaultIndexer(vault);
  };
  try {
    const building = await measureBuilding(noteCount, plain, async () => {
      await startAnew();
      return index;
    });
    return [
      ...building,
      ...(await measureChanges(vault, plain, index)),
      ...(await measureSearch(plain, index)),
    ];
  } finally {
    plain.db.close();
    // By now the variable holds the newest indexer; startAnew has closed the ones before it.
    await index.close();
    rmSync(vault, { recursive: true, force: true });
  }
}

async function measureBuilding(
  noteCount: number,
  plain: PlainIndex,
  startAnew: () => Promise<VaultIndexer>,
): Promise<Measurement[]> {
  const stalls: number[] = [];
  const speed = await compare(`First index of ${noteCount.toLocaleString('en')} notes`, {
    limit: () => {
      // Emptying the plain index stays off the clock, as startAnew does for the program.
      plain.clear();
      return timeOf(() => plain.putAll());
    },
    program: async () => {
      const index = await startAnew();
      const build = async () => {
        await index.initSchema();
        await index.fullSync();
      };
      // One run gives both figures: the stall goes into the list, the time is returned to compare.
      return timeOf(async () => stalls.push(await longestStall(build)));
    },
    goal: 1.2,
    rounds: 3,
  });
  return [speed, atMost('Longest stall meanwhile', Math.min(...stalls), 16)];
}

async function measureChanges(vault: string, plain: PlainIndex, index: VaultIndexer): Promise<Measurement[]> {
  const paths = listNotes(vault);
  let next = 0;
  // The counter runs on across calls and is shared by both sides. The first call takes the paths
  // at 37, 74 and so on up to 370, the next one starts at 407, and the remainder wraps around at
  // the end of the list.
  const saved = () => Array.from({ length: SAVES }, () => paths[(next += 37) % paths.length] ?? '');
  return [
    await compare('The same again, nothing changed', {
      limit: () => void plain.countChanged(),
      program: () => index.fullSync(),
      goal: 1.5,
      rounds: 9,
    }),
    await compare(`${SAVES} notes, saved one by one`, {
      limit: () => saved().forEach((path) => plain.put(path)),
      program: async () => {
        for (const path of saved()) await index.upsertNote(path, true);
      },
      goal: 1.6,
      rounds: 15,
    }),
  ];
}

async function measureSearch(plain: PlainIndex, index: VaultIndexer): Promise<Measurement[]> {
  const [common = '', rare = ''] = wordsOf(plain);
  // Left open at the end, because each side adds its own order: the limit calls bm25 itself, the
  // program sorts by rank, which in FTS5 stands for the same score by default.
  const search = 'SELECT path, name FROM notes_fts WHERE notes_fts MATCH ? ORDER BY';
  const limit = plain.db.prepare(`${search} bm25(notes_fts) LIMIT 20`);
  const measure = (what: string, word: string, goal: number) =>
    compare(what, {
      limit: () => limit.all(word),
      program: () => index.query(`${search} rank LIMIT 20`, [word]),
      goal,
      rounds: 25,
    });
  const paths = plain.db.prepare<[], string>('SELECT path FROM notes').pluck().all();
  // Lowered once in advance, so that the limit pays for the filtering alone.
  const lowered = paths.map((path) => path.toLowerCase());
  return [
    await measure('The best 20 notes with a rare word', rare, 1.5),
    await measure('The best 20 notes with a common word', common, 1.6),
    await compare('Quick open', {
      limit: () => lowered.filter((path) => holdsLetters(path)),
      program: () => searchQuery(LETTERS, 20),
      goal: 2,
      rounds: 25,
    }),
    atMost(
      'Longest stall while an endless query is stopped',
      await longestStall(() => index.ask(ENDLESS, AbortSignal.timeout(1000)).catch(() => {})),
      16,
    ),
  ];
}

/** The word that most notes hold, and one that few do. */
function wordsOf({ db }: PlainIndex): string[] {
  // Gives one row per term, with the number of notes that hold it in doc. The table stays in the
  // database, so this can run only once for each plain index.
  db.exec("CREATE VIRTUAL TABLE words USING fts5vocab('notes_fts', 'row')");
  const pick = (order: string) =>
    db.prepare<[], string>(
      `SELECT term FROM words WHERE doc > 20 AND term GLOB '[a-z]*' ORDER BY ${order} LIMIT 1`,
    );
  // Because of doc > 20, even the rare word is in at least 21 notes, enough to fill a result of
  // 20.
  return [pick('doc DESC').pluck().get() ?? '', pick('doc').pluck().get() ?? ''];
}

/**
 * The letters must occur in this order, with gaps allowed. "topic 4/note 7.md" passes, "topic
 * 7/note 4.md" doesn't, since no 7 follows the "no". Expects a path in lower case.
 */
function holdsLetters(path: string): boolean {
  let at = -1;
  for (const letter of LETTERS) {
    at = path.indexOf(letter, at + 1);
    if (at < 0) return false;
  }
  return true;
}

async function timeOf(work: () => unknown): Promise<number> {
  const started = performance.now();
  await work();
  return performance.now() - started;
}
