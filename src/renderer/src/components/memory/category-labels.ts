/** English for everybody. */
export const MEMORY_CATEGORY_LABELS: Readonly<Record<string, string>> = {
  project: 'Project',
  todo: 'Todo',
  fleeting: 'Fleeting',
  daily: 'Daily Note',
  news: 'News',
  books: 'Books',
  general: 'General',
  preference: 'Preference',
};
