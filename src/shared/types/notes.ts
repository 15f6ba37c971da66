/** What is shown of a note; a field is present only when there is something to show. */
export interface NoteMetadata {
  title?: string;
  tags?: string[];
  coverRef?: string;
  preview?: string;
}

export interface NoteTreeNode extends NoteMetadata {
  /** A note's name ends in ".md". */
  name: string;
  /** Vault-relative, with "/" on every system. */
  path: string;
  type: 'folder' | 'note';
  /** Folders only. */
  children?: NoteTreeNode[];
  mtime?: number;
}

/** The next notes behind a path, in the order of their paths; the first slice has an empty one. */
export interface NoteSlice {
  after: string;
  count: number;
}

export interface InboxFile {
  path: string;
  name: string;
  content: string;
}

export interface FileContent {
  content: string;
  /** Set when reading failed. */
  error?: string;
}

export interface VaultFileEvent {
  type: 'create' | 'delete' | 'move' | 'change';
  path: string;
  /** Only for "move". */
  oldPath?: string;
  itemType: 'file' | 'dir';
  /** Set for changes that get no notification, because the program made them for itself. */
  isSilent?: boolean;
}

export interface VaultStats {
  totalFiles: number;
  /** `date` is "MM-DD". */
  recentFiles: { name: string; date: string }[];
  folderDistribution: Record<string, number>;
}

export interface FileTypeStat {
  /** With its dot and in lower case, or "(no ext)". */
  ext: string;
  count: number;
  size: number;
}

export interface NoteSearchResult {
  path: string;
  name: string;
  snippet: string;
}

export interface DbQueryResult {
  columns: string[];
  rows: Record<string, unknown>[];
  rowCount: number;
}

export interface IndexStatus {
  ready: boolean;
  noteCount: number;
  /** An ISO time. */
  lastFullSync: string | null;
  /** Null without a vault. */
  dbPath: string | null;
}

/** `initError` tells why the index could not be opened. */
export type IndexStatusAnswer = IndexStatus & { initError: string | null };

export interface VaultAnalyticsNote {
  path: string;
  name: string;
  /** The first folder of the path, or "root". */
  level1: string;
  tags: string[];
  wordCount: number;
  /** Dates are "YYYY-MM-DD". */
  createdAt: string;
  modifiedAt: string;
  outlinkCount: number;
  backlinkCount: number;
}

export interface CaptureResult {
  title: string;
  summary: string;
  tags: string[];
  sourceUrl: string;
  markdown: string;
  excerpt: string;
  wordCount: number;
  /** Minutes. */
  readingTime: number;
  author: string | null;
}

export interface CapturedNote {
  /** Vault-relative. */
  path: string;
  result: CaptureResult;
}
