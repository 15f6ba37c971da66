import { getLanguage } from '../../../lib/language';
import { askConfirm } from '../../ui/ask';

const TEXT = {
  en: { title: 'Delete this conversation?', confirmLabel: 'Delete' },
  zh: { title: '确定删除此对话？', confirmLabel: '删除' },
};

/** Asks before a conversation is deleted for good, wherever that is possible. */
export const confirmDeletion = (): Promise<boolean> =>
  askConfirm({ ...TEXT[getLanguage()], variant: 'destructive' });
