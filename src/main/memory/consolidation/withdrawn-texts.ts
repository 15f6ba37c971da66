import { computeContentHash } from '../store/memory-entry-utils';

/**
 * Texts of memories that a person has deleted or corrected since the start of the program. The buffered conversations may
 * still contain them.
 */
const hashes = new Set<string>();

export const withdrawText = (content: string): unknown => hashes.add(computeContentHash(content.trim()));

export const isWithdrawn = (content: string): boolean => hashes.has(computeContentHash(content.trim()));
