import type { ChannelConfig } from '../../shared/types/im-channels';
import { textList } from '../../shared/values';

/** Access control: whether one of these user or chat ids is on the bot's allow-list. An empty list admits nobody. */
export function isOnAccessList(options: ChannelConfig['options'], ids: string[]): boolean {
  const allowed = textList(options?.allowedChatIds).map((id) => id.trim());
  return ids.some((id) => id !== '' && allowed.includes(id));
}

/** The reply to a person who is not on the list. It names the id that the owner of the bot has to add. */
export const refusalHint = (idName: string, id: string): string =>
  `⛔ 未授权访问。你的${idName}：${id}。请联系管理员将此 ID 加入白名单。`;
