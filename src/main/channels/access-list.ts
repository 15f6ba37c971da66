import type { ChannelConfig } from '../../shared/types/im-channels';
import { textList } from '../../shared/values';

/** Whether one of these user or chat ids may use the bot. An empty list admits nobody. */
export function isOnAccessList(options: ChannelConfig['options'], ids: string[]): boolean {
  const allowed = textList(options?.allowedChatIds).map((id) => id.trim());
  return ids.some((id) => id !== '' && allowed.includes(id));
}

/** What a refused person is told, so that the owner of the bot can add the id. */
export const refusalHint = (idName: string, id: string): string =>
  `⛔ 未授权访问。你的${idName}：${id}。请联系管理员将此 ID 加入白名单。`;
