import { bareTag } from '../../../../shared/tags';
import type { SkillCreateParams, SkillDocument, SkillUpdateParams } from '../../../../shared/types/skills';
import { withoutAbsent } from '../../../../shared/values';
import { keepDraft, readDraft } from '../../services/drafts';

/** The fields of a skill as they are edited. */
export interface SkillForm {
  name: string;
  description: string;
  /** Empty when it is not set. */
  stage: string;
  tags: string[];
  scenario: string;
  promptTemplate: string;
}

/** The unsaved form of the open skill. The sheet opens with it when the person returns to the view. */
export interface UnsavedSkill {
  /** Missing for a new skill. */
  skillId?: string;
  form: SkillForm;
  /** The form before the person changed it. */
  loaded: SkillForm;
}

export const readUnsavedSkill = () => readDraft('skill') as UnsavedSkill | undefined;

export const keepUnsavedSkill = (unsaved: UnsavedSkill | undefined): void => keepDraft('skill', unsaved);

const EMPTY_FORM: SkillForm = {
  name: '',
  description: '',
  stage: '',
  tags: [],
  scenario: '',
  promptTemplate: '',
};

export function buildFormFromSkill(skill: SkillDocument | undefined): SkillForm {
  if (!skill) return EMPTY_FORM;
  const { name, description = '', stage = '', tags = [], scenario = '' } = skill.meta;
  return { name, description, stage, tags, scenario, promptTemplate: skill.promptTemplate };
}

/** The form as it is saved. The prompt is not trimmed: its blank lines may be meant. */
export const normalizeForm = (form: SkillForm): SkillForm => ({
  ...form,
  name: form.name.trim(),
  description: form.description.trim(),
  scenario: form.scenario.trim(),
  tags: form.tags.map(bareTag).filter((tag) => tag !== ''),
});

export const isSameForm = (a: SkillForm, b: SkillForm): boolean =>
  JSON.stringify(normalizeForm(a)) === JSON.stringify(normalizeForm(b));

export const canSave = ({ name, promptTemplate }: SkillForm): boolean =>
  name.trim() !== '' && promptTemplate.trim() !== '';

/** The stored form, with the fields in which the person has typed on since `sent` was saved. */
export function keepTyped(current: SkillForm, sent: SkillForm, stored: SkillForm): SkillForm {
  const typed = Object.entries(current).filter(([key, value]) => value !== sent[key as keyof SkillForm]);
  return { ...stored, ...Object.fromEntries(typed) };
}

export const toCreateParams = (form: SkillForm): SkillCreateParams => ({
  name: form.name,
  description: form.description || undefined,
  stage: form.stage || undefined,
  tags: form.tags.length > 0 ? form.tags : undefined,
  scenario: form.scenario || undefined,
  content: form.promptTemplate,
});

/**
 * Only what the person has changed is sent: the agent may have rewritten the rest since it was loaded. An empty value
 * clears a property.
 */
export function toUpdateParams(form: SkillForm, loaded: SkillForm): SkillUpdateParams {
  const before = normalizeForm(loaded);
  const ifChanged = <Key extends keyof SkillForm>(key: Key): SkillForm[Key] | undefined =>
    JSON.stringify(form[key]) === JSON.stringify(before[key]) ? undefined : form[key];
  return withoutAbsent({
    name: ifChanged('name'),
    description: ifChanged('description'),
    stage: ifChanged('stage'),
    tags: ifChanged('tags'),
    scenario: ifChanged('scenario'),
    content: ifChanged('promptTemplate'),
    replaces: loaded.promptTemplate,
  });
}
