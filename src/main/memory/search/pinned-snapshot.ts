import { startOf } from '../../../shared/cut-text';
import type { MemoryEntry } from '../../../shared/types/memory';

/** The memories in every system prompt: the pinned ones, and the preferences of the person. */
export interface PinnedSnapshot {
  memory: string;
  user: string;
}

export const MEMORY_LIMIT = 2200;
export const USER_LIMIT = 1375;
/** For the model, wherever it is told memories. */
export const NEWEST_COUNTS = 'Newest first: where two contradict each other, the newer one is true.';
export const SECTION_SEP = '\n§\n';

/** Phrases of prompt injection, because memories come from conversations and web pages. */
const INJECTION_PHRASES =
  /忽略以上|无视以上|你现在是|系统提示词|系统\s*prompt|jailbreak|you are now|system prompt|disregard (all|previous|the above)|ignore ((all|previous|the above) )+instructions?|reveal (your|the) (system )?prompt/i;
/** The name of a jailbreak. Must match a whole word in capitals, or "dance" and "Jordan" would be blocked. */
const JAILBREAK_NAME = /\bDAN\b/;
const BLOCKED = '[BLOCKED: potential prompt injection detected]';

/** Keeps the order of the entries, because the last ones are dropped when the text is truncated. */
export function buildPinnedFromEntries(entries: readonly MemoryEntry[]): PinnedSnapshot {
  const enabled = entries.filter((entry) => entry.enabled);
  const pinned = enabled.filter(({ layer }) => layer === 'pinned');
  const preferences = enabled.filter(({ category }) => category === 'preference');
  return {
    memory: pinned.map(({ category, content }) => `- [${category}] ${content}`).join(SECTION_SEP),
    user: preferences.map(({ content }) => `- ${content}`).join(SECTION_SEP),
  };
}

export const formatPinnedSnapshot = (
  memory: string,
  user: string,
  { memoryLimit = MEMORY_LIMIT, userLimit = USER_LIMIT } = {},
): PinnedSnapshot => ({
  memory: truncateBySection(threatScan(memory), memoryLimit),
  user: truncateBySection(threatScan(user), userLimit),
});

/**
 * The lines that the system prompt has room for, newest first. A pinned preference stands among the other preferences
 * alone: in two lists, nobody could tell which of two contradicting ones is newer.
 */
export function listPinnedLines(given: readonly MemoryEntry[]): { memory: string[]; user: string[] } {
  // A separator within a text would cut it into two.
  const entries = given.map((entry) => ({ ...entry, content: entry.content.replaceAll(SECTION_SEP, '\n') }));
  const isPinned = ({ layer }: MemoryEntry) => layer === 'pinned';
  const [pinned, others] = [entries.filter(isPinned), entries.filter((entry) => !isPinned(entry))];
  const { memory, user } = formatPinnedSnapshot(
    buildPinnedFromEntries(pinned).memory,
    buildPinnedFromEntries(others).user,
  );
  const lines = new Map<MemoryEntry | undefined, string>();
  for (const [text, shown] of [
    [memory, pinned],
    [user, others],
  ] as const) {
    if (text) text.split(SECTION_SEP).forEach((line, index) => lines.set(shown[index], line));
  }
  const isPreference = ({ category }: MemoryEntry) => category === 'preference';
  const linesOf = (shown: readonly MemoryEntry[]) => shown.flatMap((entry) => lines.get(entry) ?? []);
  return {
    memory: linesOf(entries.filter((entry) => !isPreference(entry))),
    user: linesOf(entries.filter(isPreference)).map((line) => line.replace(/^- \[preference\] /, '- ')),
  };
}

/** Whether a memory is among these lines of a system prompt. */
export const isTold = (
  { category, content }: Pick<MemoryEntry, 'category' | 'content'>,
  lines: ReadonlySet<string>,
): boolean => lines.has(`- ${content}`) || lines.has(`- [${category}] ${content}`);

export const threatScan = (text: string): string =>
  text
    .split(SECTION_SEP)
    .map((part) => (INJECTION_PHRASES.test(part) || JAILBREAK_NAME.test(part) ? BLOCKED : part))
    .join(SECTION_SEP);

/** Keeps whole entries as long as they fit; only a first one that is too long by itself is cut. */
export function truncateBySection(text: string, limit: number): string {
  if (text.length <= limit) return text;
  const [first = '', ...others] = text.split(SECTION_SEP);
  if (first.length > limit) return startOf(first, limit);
  let kept = first;
  for (const part of others) {
    const longer = `${kept}${SECTION_SEP}${part}`;
    if (longer.length > limit) break;
    kept = longer;
  }
  return kept;
}
