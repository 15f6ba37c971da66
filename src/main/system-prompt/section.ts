import type { SectionMeta } from '../../shared/types/system-prompt';

/** One chapter of the system prompt. What changes from turn to turn never belongs into one: see `per-turn-context`. */
export interface SystemPromptSection extends SectionMeta {
  /** Empty for what the person cannot edit. */
  defaultValue(): string;
  /** An empty text leaves the section out. */
  buildContent(customText?: string): string;
}

/** A text that the person may replace by another, or by nothing. */
export const editableSection = (id: string, title: string, text: string): SystemPromptSection => ({
  id,
  title,
  editMode: 'editable',
  cacheable: true,
  defaultValue: () => text,
  buildContent: (customText = text) => customText,
});

/** A text that the system writes, anew for every prompt. */
export const builtSection = (meta: SectionMeta, build: () => string): SystemPromptSection => ({
  ...meta,
  defaultValue: () => '',
  buildContent: () => build(),
});
