import type { HybridHit, MemoryEntry } from '../../shared/types/memory';

/**
 * What the chat engine asks of areas that are not there yet. Everything here answers "none", and the engine does
 * without. Whoever adds an area removes its lines and lets the importers take the real thing.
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

/** Something that was said, for the consolidation that makes memories of it. */
export interface ExtractTurn {
  role: 'user' | 'assistant';
  content: string;
}
export const filterExtractInput = (
  _messages: readonly { role: string; content: string; toolCallId?: string }[],
): ExtractTurn[] => [];
export const pushExtractTurns = (_turns: readonly ExtractTurn[]): void => {};
export const notifyUserActive = (): void => {};
