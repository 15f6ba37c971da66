import type { NoteSearchResult } from '../../../../../../shared/types/notes';

export interface SkillChip {
  id: string;
  name: string;
}

export interface ToolChip {
  /** The tool's own name, such as "web_search". */
  name: string;
  /** Display name. */
  label: string;
}

/** Follows the chips of skills and tools, because the caret needs text to stand in. */
export const NON_BREAKING_SPACE = '\u00a0';

/** Selector of all chips; each kind has one of these attributes. */
export const ANY_CHIP = '[data-skill-id], [data-tool-name], [data-doc-ref]';

export const createSkillChip = ({ id, name }: SkillChip): HTMLElement =>
  createChip(`/${name}`, { skillId: id, skillName: name });

export const createToolChip = ({ name, label }: ToolChip): HTMLElement =>
  createChip(`@${label}`, { toolName: name, toolLabel: label });

export const createDocRefChip = ({ path, name }: Pick<NoteSearchResult, 'path' | 'name'>): HTMLElement =>
  createChip(`@${name}`, { docRef: path, docName: name });

/** A non-editable element in the text: the caret skips it, and one key press deletes it. Styled in chips.css. */
function createChip(text: string, marks: Record<string, string>): HTMLElement {
  const chip = document.createElement('span');
  chip.className = 'chat-chip';
  chip.contentEditable = 'false';
  chip.textContent = text;
  Object.assign(chip.dataset, marks);
  return chip;
}

export const findSkillChips = (editor: Element): SkillChip[] =>
  findChips(editor, '[data-skill-id]').map(readSkillChip);

export const findChips = (editor: Element, selector = ANY_CHIP): HTMLElement[] => [
  ...editor.querySelectorAll<HTMLElement>(selector),
];

export const readSkillChip = ({ dataset }: HTMLElement): SkillChip => ({
  id: dataset.skillId ?? '',
  name: dataset.skillName ?? '',
});

export const readToolChip = ({ dataset }: HTMLElement): ToolChip => ({
  name: dataset.toolName ?? '',
  label: dataset.toolLabel ?? '',
});
