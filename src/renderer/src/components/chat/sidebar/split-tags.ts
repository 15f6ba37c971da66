import { bareTag } from '../../../../../shared/tags';

/** Splits a line of tags at commas, also at full-width ones. */
export const splitTags = (line: string): string[] => line.split(/[,，]/).map(bareTag).filter(Boolean);
