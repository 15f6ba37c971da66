/*
 * Puts the descriptions and tags of preset skills into the window's language as they are handed to
 * the components, and passes other skills through untouched. The hook reads the current language
 * and maps the list through one function per skill, which looks tags up in a table keyed first by
 * target language. Translated skills are copies, so the objects in the caller's list keep their
 * original text.
 */
import { useMemo } from 'react';

import { sayDescription } from '../../../../shared/preset-words';
import type { Language } from '../../../../shared/types/settings';
import type { SkillListItem } from '../../../../shared/types/skills';
import { useLanguage } from '../../lib/language';

/** The tags of the skills that ship with the program, where they are in the other language. */
const TAGS: Record<Language, Record<string, string>> = {
  en: {
    生图: 'images',
    搜索: 'search',
    视频: 'video',
    收件箱: 'inbox',
    报告: 'reports',
    选题: 'topics',
    调研: 'research',
    语音合成: 'speech',
    草图: 'drafts',
    自动化: 'automation',
    网页阅读: 'web pages',
    竞品分析: 'competitors',
    演示: 'slides',
    海报: 'posters',
    流程图: 'flowcharts',
    永久笔记: 'lasting notes',
    架构图: 'architecture',
    文章: 'articles',
    整理: 'tidying',
    播客封面: 'podcast covers',
    播客: 'podcasts',
    摘要: 'summaries',
    插图: 'illustrations',
    技能: 'skills',
    skill: 'skills',
    待办: 'to-dos',
    幻灯片: 'presentations',
    属性: 'properties',
    封面: 'covers',
    头脑风暴: 'brainstorming',
    回顾: 'reviews',
    双链: 'wiki links',
    动画: 'animation',
    创意: 'ideas',
    写作: 'writing',
    信息图: 'infographics',
    代码规范: 'code rules',
    事实核查: 'fact checks',
    'HTML 报告': 'HTML reports',
  },
  zh: { inbox: '收件箱', skill: '技能' },
};

/** The skills with the descriptions and tags of the shipped ones in the window's language. Their files have both. */
export function usePresetWords(skills: SkillListItem[]): SkillListItem[];
/**
 * For a list that is still loading: undefined goes in and comes out.
 */
export function usePresetWords(skills?: SkillListItem[]): SkillListItem[] | undefined;
export function usePresetWords(skills?: SkillListItem[]): SkillListItem[] | undefined {
  const language = useLanguage();
  // Gives the same array until the list or the language changes, so it can serve as a dependency
  // elsewhere.
  return useMemo(() => skills?.map((skill) => sayPreset(skill, language)), [skills, language]);
}

/**
 * A tag without an entry stays as it is, and the Set drops doubles that translation creates: in
 * English, ['技能', 'skill'] becomes ['skills', 'skills'] and then ['skills'].
 */
function sayPreset(skill: SkillListItem, language: Language): SkillListItem {
  if (!skill.isPreset) return skill;
  return {
    ...skill,
    description: sayDescription(skill.description, language),
    tags: skill.tags && [...new Set(skill.tags.map((tag) => TAGS[language][tag] ?? tag))],
  };
}
