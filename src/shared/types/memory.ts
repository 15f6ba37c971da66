export type MemoryState = 'draft' | 'active' | 'pinned' | 'stale' | 'archived';

/** One remembered statement, named as the memory database names its columns. */
export interface MemoryEntry {
  id: string;
  content: string;
  category: string;
  source: string;
  provenance: string | null;
  layer: string;
  score: number;
  recall_count: number;
  enabled: boolean;
  created_at: number;
  updated_at: number;
  /** When the text was written. `updated_at` is also the time of a switch or another category. */
  content_updated_at: number;
  last_recalled_at: number | null;
  expires_at: number | null;
  metadata: Record<string, unknown> | null;
  content_hash: string | null;
  token_count: number;
  summary: string | null;
  parent_id: string | null;
  state: MemoryState;
  file_path: string | null;
  conflict_with: string[] | null;
  /** Of its note, relative to the vault and with "/". Null until it has one. */
  note_path: string | null;
}

/** The same statement as the memory screen shows it. */
export interface MemoryItem {
  id: string;
  content: string;
  category: string;
  source: string;
  createdAt: number;
  updatedAt: number;
  enabled: boolean;
  metadata?: Record<string, unknown>;
  layer?: string;
  recallCount?: number;
  provenance?: string;
  lastRecalledAt?: number;
}

export interface HybridHit {
  entryId: string;
  /** After the decay by age; hits are ranked by it. */
  score: number;
  rawScore: number;
  vecScore: number;
  textScore: number;
}

export interface RecalledMemory {
  content: string;
  category: string;
  score: number;
}

export interface DreamStatus {
  running: boolean;
  lastRunAt: number | null;
  lastError: string | null;
}

export interface DreamRunSummary {
  extract: { extracted: number; skipped: boolean };
  rem: { summaries: number; skipped: boolean };
  deep: { archived: number; promoted: number; conflicts: number; aggregates: boolean };
}

export type DreamRunAnswer = DreamRunSummary | { skipped: 'already-running' } | { error: string };

export type EmbeddingTestAnswer = { ok: true; dims: number } | { ok: false; dims: null; error: string };
