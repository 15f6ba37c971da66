/** The name of the draft of a section. */
export const sectionDraft = (sectionId: string): string => `prompt-section:${sectionId}`;
