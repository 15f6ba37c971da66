import { useEffect, useRef, useState } from 'react';

import type { SkillDocument } from '../../../../shared/types/skills';
import { askConfirm } from '../ui/ask';
import {
  buildFormFromSkill,
  isSameForm,
  keepTyped,
  keepUnsavedSkill,
  readUnsavedSkill,
  type SkillForm,
} from './skill-form';
import { VIEW_TEXT } from './skill-texts';
import { loadSkill, type useSkillLibrary } from './useSkillLibrary';

interface OpenSheet {
  /** A React key for the panel. It stays when a new skill is saved, so that nothing typed meanwhile is lost. */
  opening: number;
  isOpen: boolean;
  /** Missing for a new skill. */
  skill?: SkillDocument;
  /** Unsaved text from an earlier visit. */
  draft?: SkillForm;
}

/** The sheet with the form of one skill. Asks the person before unsaved text is discarded or a skill deleted. */
export function useSkillSheet(library: ReturnType<typeof useSkillLibrary>) {
  const [sheet, setSheet] = useState<OpenSheet>({ opening: 0, isOpen: false });
  const isAsking = useRef(false);
  const lastSave = useRef<Promise<unknown>>(undefined);

  const openSheet = (skill?: SkillDocument, draft?: SkillForm) =>
    setSheet(({ opening }) => ({ opening: opening + 1, isOpen: true, skill, draft }));
  const closeSheet = () => {
    keepUnsavedSkill(undefined);
    setSheet((current) => ({ ...current, isOpen: false }));
  };

  useEffect(() => {
    const reopen = async () => {
      const draft = readUnsavedSkill();
      if (!draft) return;
      const { skillId, form, loaded } = draft;
      const skill = skillId === undefined ? undefined : await loadSkill(skillId);
      // The text of a skill that is gone becomes a new one.
      openSheet(skill, skill ? keepTyped(form, loaded, buildFormFromSkill(skill)) : form);
    };
    void reopen();
  }, []);

  const ask: typeof askConfirm = async (question) => {
    isAsking.current = true;
    const answer = await askConfirm(question);
    // The Escape that closed the question still reaches the sheet, which would ask again.
    setTimeout(() => (isAsking.current = false));
    return answer;
  };
  const askToDiscard = async () =>
    !readUnsavedSkill() ||
    ask((language) => ({
      title: VIEW_TEXT[language].abandonConfirm,
      description: VIEW_TEXT[language].abandonDiscard,
      confirmLabel: VIEW_TEXT[language].discard,
      variant: 'warning',
    }));
  const mayDiscard = async () => {
    await lastSave.current; // what is just being saved is not discarded
    return askToDiscard();
  };
  const openSkill = async (id: string) => {
    if (!(await mayDiscard())) return;
    const skill = await loadSkill(id);
    if (skill) openSheet(skill);
  };
  const createSkill = async () => {
    if (await mayDiscard()) openSheet();
  };
  const leaveSheet = async () => {
    if (isAsking.current) return;
    await lastSave.current;
    if (!isAsking.current && (await askToDiscard())) closeSheet();
  };
  const save = (form: SkillForm, loaded: SkillForm) => {
    const saving = saveForm(form, loaded);
    lastSave.current = saving;
    return saving;
  };
  const saveForm = async (form: SkillForm, loaded: SkillForm) => {
    const { opening } = sheet;
    const saved = await library.save(sheet.skill?.meta.name, form, loaded);
    if (!saved) return undefined;
    // The panel may be gone by now, and could not tell that nothing is left to save.
    const draft = readUnsavedSkill();
    if (draft && isSameForm(draft.form, form)) keepUnsavedSkill(undefined);
    setSheet((current) => (current.opening === opening ? { ...current, skill: saved } : current));
    return saved;
  };
  const restore = async (id: string, timestamp: string) => {
    if (!(await mayDiscard()) || !(await library.restore(id, timestamp))) return undefined;
    return loadSkill(id);
  };
  const deleteSkill = async (id: string) => {
    const name = library.skills?.find((skill) => skill.id === id)?.name ?? id;
    const isSure = await ask((language) => ({
      title: VIEW_TEXT[language].deleteQuestion(name),
      description: VIEW_TEXT[language].deleteDescription,
      confirmLabel: VIEW_TEXT[language].deleteSkill,
      variant: 'destructive',
    }));
    if (isSure && (await library.remove(id))) closeSheet();
  };

  return { sheet, openSkill, createSkill, leaveSheet, save, restore, deleteSkill };
}
