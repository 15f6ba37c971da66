/** What lists and trees need to know of a note, as the index stores it. */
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

/** The open note index, as far as the file channels ask it. */
export interface NoteLookup {
  getNotesForTree(): NoteTreeRow[] | Promise<NoteTreeRow[]>;
  /** The note that a wiki link means. */
  resolveNotePath(target: string): string | null | undefined | Promise<string | null | undefined>;
}
