import { getMemorySystemConfig } from '../memory-settings';
import { computeContentHash } from '../store/memory-entry-utils';
import type { ExtractTurn } from './extract-service';

/**
 * Messages for the next extraction of memories, with the texts that a person has deleted or corrected since they were
 * said: what stands in an old message must not be extracted again.
 */
const MAX_TURNS = 200;

let buffer: ExtractTurn[] = [];
/** Hashes of the texts. */
let withdrawn = new Set<string>();
let isExtracting = false;

/** Collects messages. Nothing is collected while memory or the extraction is switched off. */
export function pushExtractTurns(turns: readonly ExtractTurn[]): void {
  const { enabled, dream } = getMemorySystemConfig();
  if (enabled && dream.extract.enabled) buffer = [...buffer, ...turns].slice(-MAX_TURNS);
}

export const hasExtractTurns = (): boolean => buffer.length > 0;

/** A person may say the same again later, so without messages there is nothing to remember. */
export function withdrawText(content: string): void {
  if (isExtracting || buffer.length > 0) withdrawn.add(hashOf(content));
}

/** Empties the buffer for an extraction. Messages that arrive meanwhile are kept for the next one. */
export function takeExtractTurns() {
  const [turns, earlier] = [buffer, withdrawn];
  clearExtractTurns();
  isExtracting = true;
  return {
    turns,
    isWithdrawn: (content: string): boolean => earlier.has(hashOf(content)) || withdrawn.has(hashOf(content)),
    /** Ends the extraction. `left` are the messages that it has not read. */
    end: (left: readonly ExtractTurn[]): void => {
      isExtracting = false;
      buffer = [...left, ...buffer].slice(-MAX_TURNS);
      if (left.length > 0) withdrawn = new Set([...earlier, ...withdrawn]);
      else if (buffer.length === 0) withdrawn.clear();
    },
  };
}

export function clearExtractTurns(): void {
  buffer = [];
  withdrawn = new Set();
}

const hashOf = (content: string): string => computeContentHash(content.trim());
