import { createStore } from 'zustand';

import { errorOf, FAILURES, isFailure } from '../../../shared/failures';
import { nameOf } from '../../../shared/note-tree';
import { bareTag } from '../../../shared/tags';
import type { InboxFile } from '../../../shared/types/notes';
import { messageOf } from '../../../shared/values';
import { extractFrontmatter } from '../components/reading/preview/frontmatter';
import { spellAsExisting } from '../lib/folder-spelling';
import { keepDraft, readDraft } from './drafts';
import type { ParaAnalysis, PARAService } from './PARAService';

/** Analyses that a batch runs at the same time. */
const SCAN_CONCURRENCY = 4;
const RELOAD_DELAY_MS = 100;
/** Each time all proposals are kept, so a batch of hundreds would wait for that more than for the model. */
const KEEP_DURING_BATCH_MS = 1_000;

/** A note of the inbox with everything that was proposed and chosen for it, which goes when the note goes. */
export interface InboxRow {
  file: InboxFile;
  suggestion?: ParaAnalysis;
  /** The chosen one of the suggested folders. */
  selectedFolderIndex: number;
  /** Wins over the suggested folders; empty for none. */
  manualFolderPath: string;
  tags: string[];
  /** A new tag that is not finished yet. */
  typedTag: string;
  isScanning: boolean;
  isMoving: boolean;
  /** The property `reason` of the note is ours. */
  hasOurReason: boolean;
}

interface InboxState {
  rows: InboxRow[];
  /** All folders of the vault. */
  folders: string[];
  /** Of the running batch. */
  progress: { total: number; done: number } | null;
  /** The inbox could not be read. */
  hasFailed: boolean;
}

type Change = Partial<Omit<InboxRow, 'file'>>;

/** What was proposed and chosen for a note. The proposals have cost money, so they outlive the view. */
type Choices = Omit<InboxRow, 'file' | 'isScanning' | 'isMoving'>;

interface KeptChoices extends Choices {
  /** Of the note's text: the next "Untitled.md" is another note. */
  hash: string;
}

const NO_CHOICES: Choices = {
  suggestion: undefined,
  selectedFolderIndex: 0,
  manualFolderPath: '',
  tags: [],
  typedTag: '',
  hasOurReason: false,
};

/** What a batch came to: the number of analysed notes, and the first failure. */
type BatchResult = 'nothing-to-do' | 'stopped' | { analysed: number; total: number; failure?: string };

/** What became of an accepted note. */
export interface Move {
  /** The new path of the note. */
  target: string;
  /** Why its tags and the reason could not be written into it. */
  unwritten?: unknown;
  /** Brings the note back into the inbox, as it was. */
  undo: () => Promise<void>;
}

/** Sorts the notes of the inbox into folders: proposals by a model, corrections by the person. */
export function createInboxTriage(inboxPath: string, para: PARAService) {
  const store = createStore<InboxState>(() => ({ rows: [], folders: [], progress: null, hasFailed: false }));
  const { getState, setState } = store;
  const draftName = `inbox:${inboxPath}` as const;
  /** Folders that have got a note: a proposal that was to make one of them needs it by then. */
  const filled = new Set<string>();
  let isOpen = false;
  let loads = 0;
  let shownLoad = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let keeping: ReturnType<typeof setTimeout> | undefined;

  const keep = () => {
    clearTimeout(keeping);
    keeping = undefined;
    keepDraft(draftName, choicesOf(getState().rows));
  };
  store.subscribe(({ rows, progress }, { rows: before }) => {
    if (!isOpen || rows === before) return;
    if (progress) keeping ??= setTimeout(keep, KEEP_DURING_BATCH_MS);
    else keep();
  });

  const find = (path: string) => getState().rows.find(({ file }) => file.path === path);
  const change = (path: string, values: Change, state: Partial<InboxState> = {}) =>
    setState(({ rows }) => ({
      ...state,
      rows: rows.map((row) => (row.file.path === path ? { ...row, ...values } : row)),
    }));

  /** Of two loads that overlap, the result of the one that started last stays. */
  async function load(): Promise<void> {
    const own = ++loads;
    const files = await window.api.loadInboxFiles(inboxPath);
    if (own < shownLoad) return;
    shownLoad = own;
    const kept = (readDraft(draftName) ?? {}) as Record<string, KeptChoices>;
    setState(({ rows }) => ({ rows: takeFiles(rows, files, kept), hasFailed: false }));
    const folders = await window.api.getAllFolders();
    const isNew = folders.join('\n') !== getState().folders.join('\n'); // an equal list would draw every row again
    if (own === shownLoad && isNew) setState({ folders });
  }
  const reload = () => void load().catch(() => setState({ hasFailed: true })); // the list stays as it was
  /** Many notes may arrive at once, and each accepted note is reported by the watcher as well. */
  const reloadSoon = () => {
    clearTimeout(timer);
    if (isOpen) timer = setTimeout(reload, RELOAD_DELAY_MS);
  };

  async function analyse(path: string, context: ScanContext): Promise<ParaAnalysis | undefined> {
    const { tags, tree, folders } = context;
    const { content } = find(path)?.file ?? {};
    if (content === undefined) return undefined;
    const analysis = await para.analyzeDocument(content, tags, tree, folders, nameOf(path));
    // Models also call folders old that they have just thought of.
    for (const proposed of analysis.folderSuggestions) {
      proposed.isNew ||= !folders.includes(proposed.folder);
      proposed.within = lastExisting(spellAsExisting(proposed.folder, folders), folders);
    }
    return analysis;
  }

  /** Ends the scan of a note. A proposal for one that has left the inbox, or for a view that was closed, is dropped. */
  function finishScan(path: string, suggestion?: ParaAnalysis, state?: Partial<InboxState>): void {
    const isWanted = suggestion && isOpen && find(path)?.isScanning;
    const proposed = isWanted && { suggestion, selectedFolderIndex: 0, tags: suggestion.tags };
    change(path, { ...proposed, isScanning: false }, state);
  }

  async function scan(path: string): Promise<void> {
    change(path, { isScanning: true });
    const scanned = loadContext().then((context) => analyse(path, context));
    finishScan(path, await scanned.catch(() => undefined)); // after a failure the note can be scanned again
  }

  async function scanAll(): Promise<BatchResult> {
    const waiting = getState().rows.filter((row) => !row.isScanning && (!row.suggestion || hasFailed(row)));
    if (waiting.length === 0) return 'nothing-to-do';
    const paths = new Set(waiting.map(({ file }) => file.path));
    const total = paths.size;
    let failure: string | undefined;
    let analysed = 0;
    let done = 0;
    setState({ progress: { total, done } });
    const isWaiting = new Set(waiting);
    setState(({ rows }) => ({
      rows: rows.map((row) =>
        isWaiting.has(row) ? { ...row, suggestion: undefined, isScanning: true } : row,
      ),
    }));
    try {
      const context = await loadContext();
      const queue = paths.values(); // shared by the workers
      const work = async () => {
        for (const path of queue) {
          if (!isOpen) return;
          const analysis = await analyse(path, context).catch((error) => void (failure ??= messageOf(error)));
          if (analysis?.newTags) analysed++;
          else failure ??= analysis?.reason;
          done++;
          finishScan(path, analysis, { progress: { total, done } }); // one change, as there may be thousands
        }
      };
      await Promise.all(Array.from({ length: SCAN_CONCURRENCY }, work));
    } finally {
      setState(({ rows }) => ({
        rows: rows.map((row) =>
          row.isScanning && paths.has(row.file.path) ? { ...row, isScanning: false } : row,
        ),
        progress: null,
      }));
    }
    if (!isOpen) return 'stopped';
    return { analysed, total, failure };
  }

  /**
   * Writes the tags and the reason into the note, then moves it. A note into which nothing can be written is moved
   * without them; `unwritten` says why.
   */
  async function moveNote(row: InboxRow) {
    const { path } = row.file;
    const folder = await findFolder(row);
    const target = `${folder}/${nameOf(path)}`;
    const before = await readText(path);
    const reason = reasonFor(row);
    const properties = { tags: withTag(row.tags, row.typedTag).map(bareTag), ...(reason && { reason }) };
    let unwritten: unknown;
    await window.api.updateFrontmatter(path, properties).catch((error) => {
      if (!isFailure(error, FAILURES.notUtf8, FAILURES.foreignProperties)) throw error;
      unwritten = error;
    });
    if (reason && !unwritten) change(path, { hasOurReason: true });
    const after = await readText(path);
    await window.api.moveFile(path, target);
    filled.add(folder);
    const moveBack = async () => {
      await window.api.moveFile(target, path);
      filled.delete(folder); // it goes when it was made for this note
      if (before === undefined || after === undefined || before === after) return;
      // When somebody else has written into the note, it keeps its new properties.
      const isOurs = bodyOf(before) === bodyOf(after) && (await readText(path)) === after;
      if (isOurs) await window.api.writeFile(path, before);
    };
    return { target, unwritten, moveBack };
  }

  /** A proposed folder, or the one in which it is to be made, may have been renamed since: it would be made again. */
  async function findFolder(row: InboxRow): Promise<string> {
    const folders = await window.api.getAllFolders();
    const folder = spellAsExisting(targetFolder(row), folders);
    const proposed = row.manualFolderPath
      ? undefined
      : row.suggestion?.folderSuggestions[row.selectedFolderIndex];
    const isThere = proposed && (proposed.isNew === false || filled.has(folder));
    const needed = spellAsExisting(isThere ? folder : (proposed?.within ?? ''), folders);
    if (needed && !folders.includes(needed)) throw errorOf(FAILURES.folderGone, { folder: needed });
    return folder;
  }

  /** Moves a note to its chosen folder. A failure leaves the row as it is; `onMoved` is called while it is still there. */
  async function accept(path: string, onMoved?: (move: Move) => void): Promise<void> {
    const row = find(path);
    if (!row || !targetFolder(row) || row.isMoving) return;
    change(path, { isMoving: true });
    const { target, unwritten, moveBack } = await moveNote(row).catch((error) => {
      change(path, { isMoving: false });
      throw error;
    });
    const place = getState().rows.findIndex(({ file }) => file.path === path);
    const left = { ...(getState().rows[place] ?? row), isMoving: false };
    const undo = async () => {
      await moveBack();
      setState(({ rows }) => ({ rows: without(path, rows).toSpliced(place, 0, left) }));
      reloadSoon();
    };
    onMoved?.({ target, unwritten, undo });
    shownLoad = ++loads; // a list from before the move would bring the note back
    setState(({ rows }) => ({ rows: without(path, rows) }));
    reloadSoon();
  }

  /** Drops the proposal with its tags; a folder that the person chose stays until it is all that is left. */
  function ignore(path: string): void {
    if (find(path)?.isMoving) return;
    const hasSuggestion = find(path)?.suggestion !== undefined;
    const dropped = { suggestion: undefined, selectedFolderIndex: 0, tags: [], typedTag: '' };
    change(path, hasSuggestion ? dropped : { manualFolderPath: '' });
  }

  return {
    store,
    reload,
    change,
    scan,
    scanAll,
    accept,
    ignore,
    /** Follows the inbox folder. Returns the function that ends it, also a running batch, which costs money. */
    start(): () => void {
      isOpen = true;
      reload();
      void window.api.watchInbox(inboxPath).catch(() => {});
      const stopListening = window.api.onInboxChanged(reloadSoon);
      return () => {
        if (keeping) keep();
        isOpen = false;
        clearTimeout(timer);
        stopListening();
        void window.api.unwatchInbox().catch(() => {});
      };
    },
  };
}

export type InboxTriage = ReturnType<typeof createInboxTriage>;

const lastExisting = (path: string, folders: string[]): string | undefined =>
  folders.filter((folder) => `${path}/`.startsWith(`${folder}/`)).toSorted((a, b) => b.length - a.length)[0];

const without = (path: string, rows: InboxRow[]) => rows.filter(({ file }) => file.path !== path);

/** The text without its properties. */
const bodyOf = (content: string): string => extractFrontmatter(content).body.trim();

/** Undefined when it cannot be read. */
async function readText(path: string): Promise<string | undefined> {
  const { content, error } = await window.api.readFileContent(path);
  return error === undefined ? content : undefined;
}

/** Adds a tag that somebody has typed, also one without Enter, unless it is there. */
export function withTag(tags: string[], typed: string): string[] {
  const tag = bareTag(typed);
  return tag && !tags.some((other) => bareTag(other) === tag) ? [...tags, `#${tag}`] : tags;
}

/** Empty while there is no folder to move the note to. */
export const targetFolder = ({ manualFolderPath, suggestion, selectedFolderIndex }: InboxRow): string =>
  manualFolderPath || (suggestion?.folderSuggestions[selectedFolderIndex]?.folder ?? '');

/** The reason of a failed analysis is an error. */
export const hasFailed = ({ suggestion }: InboxRow): boolean =>
  suggestion !== undefined && !suggestion.newTags;
export const isAnalysed = (row: InboxRow): boolean => row.suggestion !== undefined && !hasFailed(row);

/** Nothing after a failed analysis, and for a note with a reason of its own. */
function reasonFor(row: InboxRow): string | undefined {
  const { suggestion, file, hasOurReason } = row;
  if (!suggestion || hasFailed(row)) return undefined;
  const written = extractFrontmatter(file.content).properties?.get('reason');
  return written && !hasOurReason ? undefined : suggestion.reason;
}

/** Keeps the rows in their order and adds new notes at the end, so that nothing moves under the pointer. */
function takeFiles(rows: InboxRow[], files: InboxFile[], kept: Record<string, KeptChoices>): InboxRow[] {
  const waiting = new Map(files.map((file) => [file.path, file]));
  const staying = rows.flatMap((row) => {
    const file = waiting.get(row.file.path);
    if (!file || isOther(row.file, file)) return [];
    waiting.delete(row.file.path);
    return file.content === row.file.content ? row : { ...row, file };
  });
  const added = [...waiting.values()].map((file) => {
    const { hash, ...choices } = kept[file.path] ?? { hash: '' };
    return {
      ...NO_CHOICES,
      ...(hash !== '' && hash === hashOf(file) && choices),
      file,
      isScanning: false,
      isMoving: false,
    };
  });
  return [...staying, ...added];
}

/**
 * Whether another note has taken the name at once, as a sync service does it. An edited one still begins or ends as before, for at
 * least a quarter of its text.
 */
function isOther(before: InboxFile, after: InboxFile): boolean {
  if (before.content === after.content) return false;
  const [old, now] = [bodyOf(before.content), bodyOf(after.content)];
  const length = Math.min(old.length, now.length);
  let same = 0;
  while (same < length && old[same] === now[same]) same++;
  for (let end = 1; same < length && old.at(-end) === now.at(-end); end++) same++;
  return same < length / 4;
}

/** By path, for the notes that have any; undefined when there are none. */
function choicesOf(rows: InboxRow[]): Record<string, KeptChoices> | undefined {
  const chosen = rows.filter(({ suggestion, manualFolderPath }) => suggestion || manualFolderPath);
  if (chosen.length === 0) return undefined;
  return Object.fromEntries(
    chosen.map(({ file, isScanning: _isScanning, isMoving: _isMoving, ...choices }) => [
      file.path,
      { ...choices, hash: hashOf(file) },
    ]),
  );
}

const hashes = new WeakMap<InboxFile, string>();

/** A hash of the text (FNV-1a). */
function hashOf(file: InboxFile): string {
  const known = hashes.get(file);
  if (known !== undefined) return known;
  let hash = 0x811c9dc5;
  for (let at = 0; at < file.content.length; at++) {
    hash = Math.imul(hash ^ file.content.charCodeAt(at), 0x01000193);
  }
  const text = `${file.content.length} ${hash}`;
  hashes.set(file, text);
  return text;
}

interface ScanContext {
  tags: string[];
  tree: string;
  folders: string[];
}

async function loadContext(): Promise<ScanContext> {
  const tags = await loadTags();
  const tree = await window.api.getFolderTree();
  return { tags, tree, folders: await window.api.getAllFolders() };
}

/** From the index, because the other way reads every note of the vault. */
async function loadTags(): Promise<string[]> {
  try {
    const { rows } = await window.api.dbQuery('SELECT DISTINCT tag FROM note_tags LIMIT 1000000');
    return [...new Set(rows.map(({ tag }) => bareTag(String(tag))))];
  } catch {
    return window.api.getAllTags();
  }
}
