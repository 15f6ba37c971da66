export type SkillStage = 'capture' | 'organize' | 'distill' | 'express';

export interface SkillFrontmatter {
  name: string;
  description?: string;
  stage?: SkillStage;
  category?: string;
  tags?: string[];
  scenario?: string;
  parentId?: string | null;
  isPreset: boolean;
  syncId?: string | null;
  /** An ISO time. */
  updatedAt?: string;
}

/** Other agent tools, whose skills would be read-only, or the program itself. */
export type SkillSource = 'vault' | 'claude' | 'cursor' | 'antigravity';

export interface SkillListItem {
  /** A skill is known by its name. */
  id: string;
  name: string;
  description: string;
  source: SkillSource;
  stage?: SkillStage;
  category?: string;
  scenario?: string;
  tags?: string[];
  isPreset?: boolean;
  enabled?: boolean;
}

export interface SkillDocument {
  id: string;
  relativePath: string;
  meta: SkillFrontmatter;
  promptTemplate: string;
}

/** `stage` is taken as given and not compared with the four stages. */
export interface SkillCreateParams {
  name: string;
  description?: string;
  stage?: string;
  tags?: string[];
  scenario?: string;
  content?: string;
}

export interface SkillUpdateParams extends Partial<SkillCreateParams> {
  /** The content that the person has edited. What the agent has written in its place meanwhile is kept as a version. */
  replaces?: string;
}

/** What a person sets for a skill on this machine, whatever the vault. */
export interface SkillMeta {
  enabled?: boolean;
  category?: string;
  scenario?: string;
}

export interface SkillVersion {
  /** The version's file name without ".md". */
  timestamp: string;
  file: string;
}

/** The times are version stamps, null while there are no versions. */
export interface IncubationProgress {
  versionCount: number;
  firstEvolvedAt: string | null;
  lastEvolvedAt: string | null;
}

export interface PresetSyncResult {
  installed: string[];
  skipped: string[];
  errors: { skill: string; error: string }[];
  sourceDir: string | null;
}

export interface SkillMigrationAnswer {
  success: boolean;
  migratedCount: number;
  errors: string[];
}

/** The `code` of the error when a name is refused: it has no Latin letter or digit, or another skill has it. */
export type SkillNameProblem = 'SKILL_NAME_INVALID' | 'SKILL_NAME_TAKEN';
