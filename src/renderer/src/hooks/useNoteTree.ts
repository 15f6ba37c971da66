import { useEffect, useEffectEvent, useState } from 'react';

import { assembleNoteTree, changeNote } from '../../../shared/note-tree';
import { createTaskQueue } from '../../../shared/task-queue';
import type { NoteTreeNode, VaultFileEvent } from '../../../shared/types/notes';

/** Notes that arrive at once: more of them would hold up the page. */
const SLICE = 500;
const RELOAD_DELAY_MS = 400;
/** After more changes than this, all notes are loaded again. */
const MOST_CHANGES = 50;

/** A cache of the notes that were shown last: a large vault takes a while to load, and the view is opened often. */
let lastShown: { index: string; tree: NoteTreeNode[] } | undefined;

/**
 * The notes of the vault, which follow every change on the disk. Null until they are loaded; `onFailure` is called when
 * they cannot be.
 */
export function useNoteTree(onFailure: () => void = () => {}): NoteTreeNode[] | null {
  const [tree, setTree] = useState<NoteTreeNode[] | null>(null);
  const fail = useEffectEvent(onFailure);
  useEffect(() => followNotes(setTree, fail), []);
  return tree;
}

function followNotes(show: (tree: NoteTreeNode[]) => void, onFailure: () => void): () => void {
  const enqueue = createTaskQueue();
  let tree: NoteTreeNode[] | undefined;
  let isLoaded = false;
  /** Tells the vaults apart. */
  let index: string | null = null;
  /** Paths of notes. */
  let changed = new Set<string>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOpen = true;

  const load = async () => {
    if (!isOpen) return;
    const paths = [...changed];
    changed = new Set();
    try {
      const changesOnly = isLoaded && paths.length <= MOST_CHANGES;
      // The index may still be busy with so many changes, and would answer with a part of the notes.
      if (isLoaded && !changesOnly) await window.api.dbFullSync();
      tree = changesOnly ? await loadChanges(tree ?? [], paths) : await loadAll(() => isOpen);
      isLoaded = true;
    } catch {
      for (const path of paths) changed.add(path); // with the next change; until then the old notes stay
    }
    if (!isOpen) return;
    if (!tree) return onFailure();
    show(tree);
    if (index) lastShown = { index, tree };
  };
  const start = async () => {
    const loading = enqueue(load);
    const { dbPath, lastFullSync } = await window.api.dbGetStatus();
    index = dbPath;
    if (isOpen && !tree && lastShown?.index === index) {
      tree = lastShown.tree;
      show(tree);
    }
    await loading;
    const isFresh = lastFullSync && Date.parse(lastFullSync) > performance.timeOrigin;
    if (isFresh || !isOpen) return;
    // The program has just been started: the index does not know yet what has changed since it last ran.
    await window.api.dbFullSync();
    isLoaded = false;
    await enqueue(load);
  };
  const onEvent = ({ path, oldPath }: VaultFileEvent) => {
    for (const one of [path, oldPath]) if (one?.endsWith('.md')) changed.add(one);
    clearTimeout(timer);
    timer = setTimeout(() => changed.size > 0 && void enqueue(load), RELOAD_DELAY_MS);
  };

  void start().catch(() => {});
  const stopListening = window.api.onVaultFileEvent(onEvent);
  return () => {
    isOpen = false;
    clearTimeout(timer);
    stopListening();
  };
}

async function loadAll(isWanted: () => boolean): Promise<NoteTreeNode[]> {
  const notes: NoteTreeNode[] = [];
  while (isWanted()) {
    const slice = await window.api.getNoteTree({ after: notes.at(-1)?.path ?? '', count: SLICE });
    notes.push(...slice);
    if (slice.length < SLICE) break;
  }
  return assembleNoteTree(notes);
}

async function loadChanges(tree: NoteTreeNode[], paths: string[]): Promise<NoteTreeNode[]> {
  const notes = await window.api.getNoteTree({ paths });
  const found = new Map(notes.map((note) => [note.path, note]));
  return paths.reduce((latest, path) => changeNote(latest, path, found.get(path)), tree);
}
