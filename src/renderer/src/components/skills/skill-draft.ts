import type { SkillForm } from './skill-form';

interface SkillDraft {
  /** Missing for a new skill. */
  skillId?: string;
  form: SkillForm;
  /** The form before the person changed it. */
  loaded: SkillForm;
}

/** By vault: what was typed for a skill must not be saved into one of the same name in another vault. */
const drafts = new Map<string, SkillDraft>();
let openVault = '';

/**
 * The unsaved form of the open skill. It is kept outside React, because the view may be unmounted without a question,
 * for example when the person opens a conversation from the search. The view shows it again when it returns.
 */
export const getSkillDraft = (): SkillDraft | undefined => drafts.get(openVault);

/** For the view when it opens, because the vault may have been changed since. */
export async function readSkillDraft(): Promise<SkillDraft | undefined> {
  openVault = String(await window.api.getConfig('vaultPath'));
  return getSkillDraft();
}

export function setSkillDraft(next: SkillDraft | undefined): void {
  if (next) drafts.set(openVault, next);
  else drafts.delete(openVault);
}
