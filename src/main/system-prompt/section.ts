import type { SectionMeta } from '../../shared/types/system-prompt';

/** One section of the system prompt. Text that changes from turn to turn belongs in `per-turn-context` instead. */
export interface SystemPromptSection extends SectionMeta {
  /** Empty for what the person cannot edit. */
  defaultValue(): string;
  /** An empty text leaves the section out. */
  buildContent(customText?: string): string;
}

/** A section whose text the person may change or remove. */
export const editableSection = (id: string, title: string, text: string): SystemPromptSection => ({
  id,
  title,
  editMode: 'editable',
  cacheable: true,
  defaultValue: () => text,
  buildContent: (customText = text) => customText,
});

/** A section that is generated for every prompt. */
export const builtSection = (meta: SectionMeta, build: () => string): SystemPromptSection => ({
  ...meta,
  defaultValue: () => '',
  buildContent: () => build(),
});
