/*
 * Puts together the question that is asked before a permanent deletion and hands the promise of
 * the answer to the caller. The wording is built inside a callback, because the language is only
 * known once askConfirm passes it in.
 */
import { sayTitle } from '../../../../../shared/placeholder-titles';
import { askConfirm } from '../../ui/ask';

const TEXT = {
  en: {
    title: (count: number) => (count === 1 ? 'Delete this conversation?' : `Delete ${count} conversations?`),
    quote: (title: string) => `“${title}”`,
    more: (count: number) => `${count} more`,
    deleted: (titles: string) =>
      `${titles} will be deleted for good. Pictures, recordings, canvases, memories and long results of sub-agents stay.`,
    confirmLabel: 'Delete',
  },
  zh: {
    title: (count: number) => (count === 1 ? '确定删除此对话？' : `确定删除 ${count} 个对话？`),
    quote: (title: string) => `「${title}」`,
    more: (count: number) => `另外 ${count} 个对话`,
    deleted: (titles: string) =>
      `${titles}将被永久删除，但图片、音频、画布、记忆和子 Agent 的较长结果会保留。`,
    confirmLabel: '删除',
  },
};

/**
 * Longer selections are cut to this many quoted titles, so that the description stays readable.
 */
const MOST_NAMED = 3;

/** Asks before conversations are deleted for good, wherever that is possible. They may not be on screen. */
export function confirmDeletion(...titles: string[]): Promise<boolean> {
  return askConfirm((language) => {
    const text = TEXT[language];
    const names = titles.slice(0, MOST_NAMED).map((title) => text.quote(sayTitle(title, language)));
    // The remainder becomes one last item of the same list: five titles give three quoted names
    // and “2 more”, which Intl.ListFormat joins in English with commas and “and”.
    if (titles.length > MOST_NAMED) names.push(text.more(titles.length - MOST_NAMED));
    return {
      title: text.title(titles.length),
      description: text.deleted(new Intl.ListFormat(language).format(names)),
      confirmLabel: text.confirmLabel,
      variant: 'destructive',
    };
  });
}
