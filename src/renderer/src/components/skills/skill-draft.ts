import type { SkillForm } from './skill-form';

interface SkillDraft {
  /** Missing for a new skill. */
  skillId?: string;
  form: SkillForm;
  /** The form before the person changed it. */
  loaded: SkillForm;
}

let draft: SkillDraft | undefined;

/**
 * The unsaved form of the open skill. It is kept outside React, because the view may be unmounted without a question,
 * for example when the person opens a conversation from the search. The view shows it again when it returns.
 */
export const getSkillDraft = (): SkillDraft | undefined => draft;

export function setSkillDraft(next: SkillDraft | undefined): void {
  draft = next;
}
