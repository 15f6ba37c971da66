import type { DraftName } from '../../../../shared/drafts';

/** The name of the draft of a section. */
export const sectionDraft = (sectionId: string): DraftName => `prompt-section:${sectionId}`;
