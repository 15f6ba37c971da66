/** Placeholder titles: the first real title replaces them, and none of them replaces a real one. */
const PLACEHOLDER_TITLES = ['New Session', 'New Conversation', '新对话', '正在命名...', 'Naming...'];

export const isPlaceholderTitle = (title: string): boolean => PLACEHOLDER_TITLES.includes(title);
