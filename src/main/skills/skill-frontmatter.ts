/*
 * Turns the properties of a SKILL.md into typed fields, with a fallback for a missing name. Text
 * goes through readSkillFrontmatter, which collects raw values and leaves checking them to
 * normalizeSkillFrontmatter; that one also takes a record directly.
 */
import { readSkillProperties } from '../../platform/skills-loader';
import type { SkillFrontmatter, SkillStage } from '../../shared/types/skills';
import { optionalText, textList, textOr, withoutAbsent } from '../../shared/values';
import { readTags } from '../vault/notes/note-tags';

export const SKILL_STAGES: readonly SkillStage[] = ['capture', 'organize', 'distill', 'express'];

/**
 * Tags are not listed, because readTags gets them from the text separately.
 */
const TEXT_KEYS = [
  'name',
  'description',
  'stage',
  'category',
  'scenario',
  'parentId',
  'isPreset',
  'syncId',
  'updatedAt',
];

/** Parses the frontmatter of a SKILL.md in every YAML style that authors use: quoted, folded, one tag per line. */
export function readSkillFrontmatter(text: string, fallbackName: string): SkillFrontmatter {
  const properties = readSkillProperties(text);
  // Empty values are dropped here, so an empty name ends up as the fallback name.
  const texts = TEXT_KEYS.map((key) => [key, properties.get(key)]).filter(([, value]) => value);
  const tags = readTags(text);
  return normalizeSkillFrontmatter(
    { ...Object.fromEntries(texts), ...(tags.length > 0 && { tags }) },
    fallbackName,
  );
}

export function normalizeSkillFrontmatter(
  frontmatter: Record<string, unknown>,
  fallbackName: string,
): SkillFrontmatter {
  const { name, isPreset, parentId, stage, syncId, tags } = frontmatter;
  // A stage has to match exactly: "Capture" is left out. For parentId and syncId, null is passed
  // on as a value distinct from a missing one.
  return withoutAbsent({
    name: textOr(name, fallbackName),
    description: optionalText(frontmatter.description),
    stage: SKILL_STAGES.find((known) => known === stage),
    category: optionalText(frontmatter.category),
    tags: Array.isArray(tags) ? textList(tags) : undefined,
    scenario: optionalText(frontmatter.scenario),
    parentId: parentId === null ? null : optionalText(parentId),
    isPreset: isPreset === true || isPreset === 'true',
    syncId: syncId === null ? null : optionalText(syncId),
    updatedAt: optionalText(frontmatter.updatedAt),
  });
}
