/*
 * Connects the IPC channels for skills and incubation to the services that do the work. Handlers
 * differ in what happens without an open vault: those using `withVault` answer with a neutral
 * value, those using `requireVaultPath` let the call fail. `attempt` adds a second layer for some
 * of them, giving `answerOrElse` a log message and a fallback for errors in the work itself.
 */
import {
  IPC_CHANNELS,
  SKILL_CLEANUP_LEGACY,
  SKILL_MIGRATE,
  SKILL_MIGRATE_CHECK,
} from '../../shared/ipc-channels';
import { answerOrElse } from '../ipc/answer-or-else';
import { handle } from '../ipc/handle';
import { log } from '../logging/logger';
import { getVaultPath, requireVaultPath } from '../vault/current-vault';
import { autoClassifySkills, batchClassify } from './auto-classify';
import { getIncubating, getIncubationProgress, renameIncubating, setIncubating } from './incubation-service';
import { setSkillMeta } from './skill-meta-store';
import { cleanUpLegacySkills, listLegacySkills, migrateSkills } from './skill-migration';
import { createSkill, deleteSkill, findSkill, listSkills, loadSkill, SkillNameError } from './skill-service';
import { listSkillVersions, restoreSkillVersion, saveEditedSkill } from './skill-versioning';

const logger = log.scope('skills');

export function registerSkillHandlers(): void {
  handle(IPC_CHANNELS.SKILL_LIST, () =>
    withVault([], (vault) => attempt('Failed to load Marigrove skills:', [], () => listSkills(vault))),
  );
  handle(IPC_CHANNELS.SKILL_LOAD, (id) =>
    withVault(null, (vault) =>
      attempt('Failed to load directory-based skill:', null, () => loadSkill(vault, id)),
    ),
  );
  handle(IPC_CHANNELS.SKILL_CREATE, (params) => createSkill(requireVaultPath(), params));
  handle(IPC_CHANNELS.SKILL_UPDATE, (id, params) => {
    // Fetched outside `attempt`, so that a missing vault fails the call and is not mistaken for
    // the fallback null.
    const vault = requireVaultPath();
    return attempt('Failed to update directory-based skill:', null, async () => {
      const skill = await saveEditedSkill(vault, id, params);
      // `skill.id` is still the name from before the edit when `meta.name` is new. Incubating
      // lists refer to skills by name and would otherwise lose this one.
      if (skill && skill.meta.name !== skill.id) renameIncubating(vault, skill.id, skill.meta.name);
      return skill;
    });
  });
  handle(IPC_CHANNELS.SKILL_DELETE, (id) => {
    const vault = requireVaultPath();
    return attempt(
      'Failed to delete directory-based skill:',
      false,
      async () => !!(await deleteSkill(vault, id)),
    );
  });
  handle(IPC_CHANNELS.SKILL_UPDATE_META, (id, meta) => {
    // Metadata is stored under the skill's name, which the id given here need not equal. An id
    // that matches no skill is used as it is.
    setSkillMeta(findSkill(requireVaultPath(), id)?.name ?? id, meta);
    return true;
  });
  handle(IPC_CHANNELS.SKILL_BATCH_CLASSIFY, (categories) => {
    // The path is not needed here; the call only makes the request fail when no vault is open.
    requireVaultPath();
    batchClassify(categories);
    return true;
  });
  handle(IPC_CHANNELS.SKILL_AUTO_CLASSIFY, () => autoClassifySkills(requireVaultPath()));
  handle(SKILL_MIGRATE_CHECK, () => withVault(false, (vault) => listLegacySkills(vault).length > 0));
  handle(SKILL_MIGRATE, () => migrateSkills(requireVaultPath()));
  handle(SKILL_CLEANUP_LEGACY, () => withVault({ deletedCount: 0 }, cleanUpLegacySkills));
}

export function registerIncubationHandlers(): void {
  handle(IPC_CHANNELS.INCUBATING_GET, (project) => withVault([], (vault) => getIncubating(vault, project)));
  handle(IPC_CHANNELS.INCUBATING_SET, (project, ids) =>
    withVault(undefined, (vault) => setIncubating(vault, project, ids)),
  );
  handle(IPC_CHANNELS.INCUBATING_PROGRESS, (project) =>
    withVault({}, (vault) => getIncubationProgress(vault, project)),
  );
  handle(IPC_CHANNELS.SKILL_VERSIONS_LIST, (id) => withVault([], (vault) => listSkillVersions(vault, id)));
  // The type is spelled out so that the plain `false` fits as the awaited form of the promise.
  handle(IPC_CHANNELS.SKILL_VERSIONS_RESTORE, (id, stamp) =>
    withVault<Promise<boolean>>(false, (vault) => restoreSkillVersion(vault, id, stamp)),
  );
}

/**
 * `without` has the awaited type, so an asynchronous answer can be paired with a plain value: `[]`
 * for a promise of a list.
 */
function withVault<Answer>(
  without: Awaited<Answer>,
  answer: (vaultPath: string) => Answer,
): Answer | Awaited<Answer> {
  const vaultPath = getVaultPath();
  return vaultPath ? answer(vaultPath) : without;
}

/**
 * Takes a function rather than a promise, so that errors thrown before the first await can be
 * caught as well.
 */
const attempt = <Answer>(failure: string, fallback: Answer, answer: () => Answer | Promise<Answer>) =>
  answerOrElse(answer, {
    logger,
    failure,
    fallback: () => fallback,
    isForPerson: (error) => error instanceof SkillNameError, // another name can be chosen
  });
