import { estimateTokenCount } from '../store/memory-entry-utils';

/** A search hit with the text of its memory. */
export interface RecallItem {
  entryId: string;
  category: string;
  score: number;
  content: string;
  summary: string | null;
}

/** A memory in the prompt. */
export interface BudgetedMemory extends Pick<RecallItem, 'entryId' | 'category' | 'score'> {
  text: string;
  tokens: number;
  /** True when the text is not the whole memory. */
  truncated: boolean;
}

export const DEFAULT_PER_ITEM_CAP = 200;

const BYTES_PER_TOKEN = 4;
/** For the ellipsis, which has three bytes. */
const RESERVED_BYTES = 4;

/** Selects the best memories within the token budget, and always at least one. */
export function selectWithinBudget(
  items: readonly RecallItem[],
  budget: number,
  perItemCap = DEFAULT_PER_ITEM_CAP,
): BudgetedMemory[] {
  const selected: BudgetedMemory[] = [];
  let used = 0;
  for (const item of items.toSorted((a, b) => b.score - a.score)) {
    const { text, truncated } = pickItemText(item, perItemCap);
    const tokens = estimateTokenCount(text);
    if (selected.length > 0 && used + tokens > budget) break;
    const { entryId, category, score } = item;
    selected.push({ entryId, category, score, text, tokens, truncated });
    used += tokens;
  }
  return selected;
}

/** Replaces a text that exceeds the limit by its summary, or truncates it. */
export function pickItemText(
  { content, summary }: Pick<RecallItem, 'content' | 'summary'>,
  cap: number,
): { text: string; truncated: boolean } {
  if (estimateTokenCount(content) <= cap) return { text: content, truncated: false };
  return { text: truncateToTokens(summary?.trim() ? summary : content, cap), truncated: true };
}

/** Truncates at a character boundary. */
export function truncateToTokens(text: string, cap: number): string {
  const bytes = Buffer.from(text, 'utf8');
  if (bytes.length <= cap * BYTES_PER_TOKEN) return text;
  let end = Math.max(0, cap * BYTES_PER_TOKEN - RESERVED_BYTES);
  while (end > 0 && isInsideCharacter(bytes[end])) end--;
  return `${bytes.toString('utf8', 0, end).trimEnd()}…`;
}

const isInsideCharacter = (byte = 0): boolean => (byte & 0b1100_0000) === 0b1000_0000;
