import type { ChannelConfig } from '../../shared/types/im-channels';
import { textList } from '../../shared/values';
import { inWindowLanguage, type Sentence } from '../settings/window-language';

/** Access control: whether one of these user or chat ids is on the bot's allow-list. An empty list admits nobody. */
export function isOnAccessList(options: ChannelConfig['options'], ids: string[]): boolean {
  const allowed = textList(options?.allowedChatIds).map((id) => id.trim());
  return ids.some((id) => id !== '' && allowed.includes(id));
}

/** The reply to a person who is not on the list. It names the id that the owner of the bot has to add. */
export const refusalHint = (idName: Sentence, id: string): string =>
  inWindowLanguage({
    en: `⛔ You may not use this bot yet. Your ${idName.en}: ${id}. Ask its owner to add this ID to the allowed IDs.`,
    zh: `⛔ 未授权访问。你的${idName.zh}：${id}。请联系管理员将此 ID 加入白名单。`,
  });
