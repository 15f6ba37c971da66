import { getLanguage } from '../../../lib/language';
import { askConfirm } from '../../ui/ask';

const TEXT = {
  en: {
    title: 'Delete this conversation?',
    description: (title: string) => `“${title}” will be deleted for good.`,
    confirmLabel: 'Delete',
  },
  zh: {
    title: '确定删除此对话？',
    description: (title: string) => `「${title}」将被永久删除。`,
    confirmLabel: '删除',
  },
};

/** Asks before a conversation is deleted for good, wherever that is possible. It may not be the one on screen. */
export function confirmDeletion(title: string): Promise<boolean> {
  const text = TEXT[getLanguage()];
  return askConfirm({ ...text, description: text.description(title), variant: 'destructive' });
}
