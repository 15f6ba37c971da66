import type { NoteSlice } from '../../../shared/types/notes';

/** Metadata of a note for lists and trees, as the index stores it. */
export interface NoteTreeRow {
  /** Vault-relative, with "/" on every system. */
  path: string;
  name: string;
  /** The folder of the note, empty at the top of the vault. */
  folder_full: string;
  mtime_ms: number;
  title: string;
  cover_ref: string;
  preview: string;
  tags: string[];
}

/** The part of the note index that the file channels use. */
export interface NoteLookup {
  getNotesForTree(slice?: NoteSlice): NoteTreeRow[] | Promise<NoteTreeRow[]>;
  /** Resolves a wiki link to the path of its note. */
  resolveNotePath(target: string): string | null | undefined | Promise<string | null | undefined>;
}
