/*
 * Manages skills, their classification and earlier versions, and the skills a project has in
 * incubation. Skills are addressed by id, incubation by project name. Progress is a request and
 * not an event, so a page has to ask again to see it move.
 */
import { request } from '../channel';
import type {
  IncubationProgress,
  SkillCreateParams,
  SkillDocument,
  SkillListItem,
  SkillMeta,
  SkillUpdateParams,
  SkillVersion,
} from '../types/skills';

/**
 * SKILL_AUTO_CLASSIFY answers with the same record type that SKILL_BATCH_CLASSIFY takes, so a
 * result can be looked over and then sent on. A version is restored by its timestamp string, not
 * by a position in the list.
 */
export const SKILL_CHANNELS = {
  SKILL_LIST: request<[], SkillListItem[]>('skill:list'),
  SKILL_LOAD: request<[id: string], SkillDocument | null>('skill:load'),
  SKILL_CREATE: request<[params: SkillCreateParams], SkillDocument>('skill:create'),
  SKILL_UPDATE: request<[id: string, params: SkillUpdateParams], SkillDocument | null>('skill:update'),
  SKILL_DELETE: request<[id: string], boolean>('skill:delete'),
  SKILL_UPDATE_META: request<[id: string, meta: SkillMeta], boolean>('skill:update-meta'),
  SKILL_BATCH_CLASSIFY: request<[classifications: Record<string, string>], boolean>('skill:batch-classify'),
  SKILL_AUTO_CLASSIFY: request<[], Record<string, string>>('skill:auto-classify'),
  SKILL_VERSIONS_LIST: request<[skillId: string], SkillVersion[]>('skill:versions-list'),
  SKILL_VERSIONS_RESTORE: request<[skillId: string, timestamp: string], boolean>('skill:versions-restore'),
  INCUBATING_GET: request<[projectName: string], string[]>('incubating:get'),
  INCUBATING_SET: request<[projectName: string, skillNames: string[]], void>('incubating:set'),
  INCUBATING_PROGRESS: request<[projectName: string], Record<string, IncubationProgress>>(
    'incubating:progress',
  ),
};
