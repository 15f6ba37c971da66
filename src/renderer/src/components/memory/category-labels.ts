import type { Language } from '../../../../shared/types/settings';

const LABELS: Partial<Record<string, Record<Language, string>>> = {
  project: { en: 'Project', zh: '项目' },
  todo: { en: 'Todo', zh: '待办' },
  fleeting: { en: 'Fleeting', zh: '闪念' },
  daily: { en: 'Daily Note', zh: '日记' },
  news: { en: 'News', zh: '资讯' },
  books: { en: 'Books', zh: '书籍' },
  general: { en: 'General', zh: '通用' },
  preference: { en: 'Preference', zh: '偏好' },
};

/** A category that the agent has invented is shown as it is stored. */
export const getCategoryLabel = (category: string, language: Language): string =>
  LABELS[category]?.[language] ?? category;
