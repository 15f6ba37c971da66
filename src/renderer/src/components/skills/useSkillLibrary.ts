/*
 * Keeps the list of skills in React state and wraps the `window.api` calls that read or change
 * them. Failures end in a toast, and callers get undefined, false or nothing instead of an
 * exception. After a successful change the whole list is read again, so the state follows what the
 * API reports. Only a change of meta is also applied to the state beforehand.
 */
import { useEffect, useState } from 'react';
import { toast } from 'sonner';

import { describeFailure } from '../../../../shared/describe-failure';
import type {
  SkillDocument,
  SkillListItem,
  SkillMeta,
  SkillNameProblem,
  SkillUpdateParams,
} from '../../../../shared/types/skills';
import { isRecord } from '../../../../shared/values';
import { getLanguage } from '../../lib/language';
import { createLogger } from '../../lib/logger';
import { type SkillForm, toCreateParams, toUpdateParams } from './skill-form';
import { VIEW_TEXT } from './skill-texts';
import { usePresetWords } from './use-preset-words';

const logger = createLogger('useSkillLibrary');

/**
 * Functions, not constants, so that the language is looked up when a message is needed and not
 * once when the module loads.
 */
const getText = () => VIEW_TEXT[getLanguage()];
const messageOf = (error: unknown) => describeFailure(error, getLanguage());

/** Undefined when the skill cannot be read. */
export async function loadSkill(id: string): Promise<SkillDocument | undefined> {
  // The handler returns nothing, so a rejected call and an empty answer both arrive at the check
  // below and give the same toast.
  const skill = await window.api.skillLoad(id).catch((error: unknown) => {
    logger.error('Failed to load skill:', error);
  });
  if (!skill) toast.error(getText().loadSkillFailed);
  return skill ?? undefined;
}

/**
 * Passes an empty answer on and does not catch rejections; `save` deals with both.
 */
async function updateSkill(id: string, params: SkillUpdateParams): Promise<SkillDocument | null> {
  const skill = await window.api.skillUpdate(id, params);
  // An unsent prompt comes back with the blank lines around it, which `skillLoad` leaves out.
  return skill && params.content === undefined
    ? { ...skill, promptTemplate: skill.promptTemplate.trim() }
    : skill;
}

/**
 * Undefined means that reading failed, which callers must tell apart from an empty list.
 */
async function readSkills(): Promise<SkillListItem[] | undefined> {
  try {
    return await window.api.skillList();
  } catch (error) {
    logger.error('Failed to load skills:', error);
    toast.error(getText().loadSkillFailed);
    return undefined;
  }
}

/** All skills and the operations on them, each of which tells the person how it ended. */
export function useSkillLibrary() {
  /** Undefined until they are loaded. */
  const [skills, setSkills] = useState<SkillListItem[]>();

  // A failed first read becomes an empty list, because undefined would look like loading that
  // never ends.
  useEffect(() => void readSkills().then((found) => setSkills(found ?? [])), []);
  const reload = async () => {
    const found = await readSkills();
    // After a failed read the list already on the screen stays.
    if (found) setSkills(found);
  };

  return {
    skills: usePresetWords(skills),

    /** Creates a skill when there is no id. Undefined when it could not be saved. */
    save: async (
      id: string | undefined,
      form: SkillForm,
      loaded: SkillForm,
    ): Promise<SkillDocument | undefined> => {
      const text = getText();
      try {
        const saved =
          id === undefined
            ? await window.api.skillCreate(toCreateParams(form))
            : await updateSkill(id, toUpdateParams(form, loaded));
        // An empty answer counts as a failure although nothing was thrown; the list is not read
        // again.
        if (!saved) {
          toast.error(text.updateSkillFailed);
          return undefined;
        }
        toast.success(id === undefined ? text.createSkill : text.updateSkillSuccess);
        // Awaited so that the list has been read again before the caller gets the saved skill. A
        // failure of this read is handled inside `readSkills`, so it cannot turn a finished save
        // into a reported failure.
        await reload();
        return saved;
      } catch (error) {
        logger.error('Failed to save skill:', error);
        toast.error(text.saveSkillFailed, { description: explainRefusal(error) });
        return undefined;
      }
    },

    remove: async (id: string): Promise<boolean> => {
      // A rejection becomes false and so takes the same path as a refusal by the API.
      const isDeleted = await window.api.skillDelete(id).catch((error: unknown) => {
        logger.error('Failed to delete skill:', error);
        return false;
      });
      if (isDeleted) toast.success(getText().skillDeleted);
      else toast.error(getText().deleteSkillFailed);
      if (isDeleted) await reload();
      return isDeleted;
    },

    changeMeta: async (id: string, meta: SkillMeta): Promise<void> => {
      // Shown at once, so that the next press does the opposite even while the first is being written.
      setSkills((shown) => shown?.map((skill) => (skill.id === id ? { ...skill, ...meta } : skill)));
      try {
        await window.api.skillUpdateMeta(id, meta);
        toast.success(getText().metaUpdated);
      } catch (error) {
        logger.error('Failed to update skill meta:', error);
        toast.error(getText().metaUpdateFailed);
      }
      // Runs after a failure too: the stored values then replace the ones shown in advance. If
      // this read fails as well, the advance values remain.
      await reload();
    },

    restore: async (id: string, timestamp: string): Promise<boolean> => {
      const isRestored = await window.api.skillVersionsRestore(id, timestamp).catch((error: unknown) => {
        logger.error('Failed to restore version:', error);
        return false;
      });
      // As with `remove`, the list is read again only after success, and before the caller learns
      // the result.
      if (isRestored) toast.success(getText().restored);
      else toast.error(getText().restoreFailed);
      if (isRestored) await reload();
      return isRestored;
    },

    classify: async (): Promise<void> => {
      const text = getText();
      try {
        // Counts the top-level keys of the answer: an object with two keys puts "2" in place of
        // {count}.
        const count = Object.keys(await window.api.skillAutoClassify()).length;
        await reload();
        toast.success(text.classifySuccess, {
          description: text.classifySuccessDetail.replace('{count}', String(count)),
        });
      } catch (error) {
        logger.error('AI auto-classify failed:', error);
        toast.error(text.classifyFailed, { description: messageOf(error) });
      }
    },
  };
}

/**
 * Name problems are recognised by the error's `code` and get a text of their own; other errors get
 * the general description. An error with the code SKILL_NAME_TAKEN, for example, yields
 * `takenName`.
 */
function explainRefusal(error: unknown): string | undefined {
  const text = getText();
  const refusals: Record<SkillNameProblem, string> = {
    SKILL_NAME_INVALID: text.invalidName,
    SKILL_NAME_TAKEN: text.takenName,
  };
  // A thrown value may be anything, so `code` is read only from a record; undefined matches
  // neither problem.
  const code = isRecord(error) ? error.code : undefined;
  return Object.entries(refusals).find(([problem]) => problem === code)?.[1] ?? messageOf(error);
}
