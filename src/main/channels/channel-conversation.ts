import { FAILURES, errorOf } from '../../shared/failures';
import { CHANNEL_PLATFORM_LABELS } from '../../shared/im-platform-labels';
import { createKeyedQueue } from '../../shared/task-queue';
import type { ChannelPlatform } from '../../shared/types/im-channels';
import { log } from '../logging/logger';
import { summarizeSessions } from '../sessions/conversation-list';
import { sessionsDirOf } from '../sessions/data-folders';
import { openConversation, rememberConversation } from '../sessions/open-sessions';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { getVaultPath } from '../vault/current-vault';

const logger = log.scope('channels');

/** Cache of the conversation ids by vault and chat. */
const sessionByChat = new Map<string, string>();

/** A queue for each chat, so that two quick first messages do not create two conversations (race condition). */
const inTurn = createKeyedQueue();

const keyOf = (vaultPath: string, platform: ChannelPlatform, chatId: string, threadId = '') =>
  `${vaultPath}\n${platform}:${chatId}:${threadId}`;

/** The id of the conversation that a chat, or a topic of a chat, has with the agent. */
export async function findOrCreateChannelSession(
  platform: ChannelPlatform,
  chatId: string,
  peerName?: string,
  threadId?: string,
): Promise<string> {
  const vaultPath = getVaultPath();
  const key = keyOf(vaultPath, platform, chatId, threadId);
  return inTurn(key, async () => {
    const known = sessionByChat.get(key) ?? (await scan(vaultPath, platform, chatId, threadId));
    if (known) {
      sessionByChat.set(key, known);
      return known;
    }
    if (!vaultPath) throw errorOf(FAILURES.noVault);
    const session = await MarigroveSessionManager.create(vaultPath);
    session.setSessionName(buildDefaultTitle(platform, chatId, peerName, threadId));
    session.appendSessionMeta({ channelInfo: { platform, chatId, title: peerName, threadId } });
    session.persist();
    const id = session.getSessionId();
    rememberConversation(session);
    sessionByChat.set(key, id);
    const topic = threadId ? `/topic:${threadId}` : '';
    logger.info(`[channel-conversation] 新建频道会话 ${platform}/${chatId}${topic} → ${id}`);
    return id;
  });
}

/** The next message of the chat begins a new conversation; the closed one stays in the vault. */
export async function closeChannelSession(
  platform: ChannelPlatform,
  chatId: string,
  threadId?: string,
): Promise<void> {
  const vaultPath = getVaultPath();
  if (!vaultPath) return;
  const key = keyOf(vaultPath, platform, chatId, threadId);
  await inTurn(key, async () => {
    const id = sessionByChat.get(key) ?? (await scan(vaultPath, platform, chatId, threadId));
    sessionByChat.delete(key);
    if (!id) return;
    try {
      const session = await openConversation(id, vaultPath);
      const info = session.getLastSessionMeta()?.channelInfo ?? { platform, chatId, threadId };
      session.appendSessionMeta({ channelInfo: { ...info, closedAt: Date.now() } });
      logger.info(`[channel-conversation] 关闭频道会话 ${platform}/${chatId} → ${id}`);
    } catch (error) {
      logger.error('[channel-conversation] closeChannelSession failed:', error);
    }
  });
}

/** Removes a deleted conversation from the cache. */
export function forgetChannelSession(id: string): void {
  for (const [key, known] of sessionByChat) if (known === id) sessionByChat.delete(key);
}

/** The open conversation of a chat among the session files of the vault. */
export const scanForChannelSession = (
  platform: ChannelPlatform,
  chatId: string,
  threadId?: string,
): Promise<string | undefined> => scan(getVaultPath(), platform, chatId, threadId);

async function scan(
  vaultPath: string,
  platform: ChannelPlatform,
  chatId: string,
  threadId?: string,
): Promise<string | undefined> {
  if (!vaultPath) return undefined;
  const sessions = await summarizeSessions(sessionsDirOf(vaultPath));
  const open = sessions.find(({ summary }) => {
    const info = summary.meta?.channelInfo;
    return (
      info?.platform === platform &&
      info.chatId === chatId &&
      info.threadId === threadId &&
      info.closedAt === undefined
    );
  });
  return open?.summary.id;
}

export function buildDefaultTitle(
  platform: ChannelPlatform,
  chatId: string,
  peerName?: string,
  threadId?: string,
): string {
  const label = CHANNEL_PLATFORM_LABELS[platform]?.zh ?? platform;
  return [label, peerName || chatId, ...(threadId ? [`#${threadId}`] : [])].join(' · ');
}
