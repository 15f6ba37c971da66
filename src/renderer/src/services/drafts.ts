import type { DraftName } from '../../../shared/drafts';

/**
 * What the person has typed and not sent or saved yet, by the name of its field or form. The main process keeps it, so that
 * it outlives this page; here is the page's copy, which answers at once.
 */
let drafts = new Map<string, unknown>();
let vaultPath = '';
const listeners = new Set<() => void>();

/** For a new page, and after another vault was opened. */
export async function loadDrafts(): Promise<void> {
  const stored = await window.internal.readDrafts();
  vaultPath = stored.vaultPath;
  drafts = new Map(Object.entries(stored.drafts));
  tellListeners();
}

export const readDraft = (name: DraftName): unknown => drafts.get(name);

/** Undefined when nothing is left to send or save. Sent at every letter: a page that goes would lose what waits. */
export function keepDraft(name: DraftName, value: unknown): void {
  if (drafts.get(name) === value) return;
  if (value === undefined) drafts.delete(name);
  else drafts.set(name, value);
  window.internal.keepDraft(vaultPath, name, JSON.stringify(value)).catch(() => {}); // it fails only when the program ends
  tellListeners();
}

export function subscribeToDrafts(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

const tellListeners = () => listeners.forEach((listener) => listener());
