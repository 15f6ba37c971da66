import type { HybridHit, MemoryEntry } from '../../shared/types/memory';

/**
 * Stubs of services that are not implemented yet. They return nothing, which the chat engine can handle. To add a
 * service, remove its lines here and import the real one instead.
 */

/** The open memory store of the vault. */
export type MemoryDb = object;
export const getMemoryDb = (): MemoryDb | undefined => undefined;
/** The newest change first. */
export const listMemoryEntries = (_db: MemoryDb): MemoryEntry[] => [];

export interface SelectedMemory {
  entryId: string;
  category: string;
  score: number;
  text: string;
  /** Set when the text is not the whole memory. */
  truncated: boolean;
}

export interface HybridFuseOptions {
  vectorWeight: number;
  textWeight: number;
  minScore: number;
  maxResults: number;
  recencyHalfLifeDays: number;
}

export const hybridSearch = async (
  _db: MemoryDb,
  _query: string,
  _embeddingModelId: string | null,
  _options: HybridFuseOptions,
): Promise<HybridHit[]> => [];

export const buildProgressiveRecall = (
  _db: MemoryDb,
  _hits: HybridHit[],
  _tokenBudget: number,
): { summaries: { category: string; summary: string }[]; memories: SelectedMemory[] } => ({
  summaries: [],
  memories: [],
});

/** A message from which the consolidation extracts memories. */
export interface ExtractTurn {
  role: 'user' | 'assistant';
  content: string;
}
export const filterExtractInput = (
  _messages: readonly { role: string; content: string; toolCallId?: string }[],
): ExtractTurn[] => [];
export const pushExtractTurns = (_turns: readonly ExtractTurn[]): void => {};
export const notifyUserActive = (): void => {};
