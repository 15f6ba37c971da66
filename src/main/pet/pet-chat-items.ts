/*
 * Keeps the pet's chat items in memory and hands out the newest two. Storing an item whose answer
 * is under way also starts a follower, which waits until the conversation's run is idle and then
 * completes the item from the open conversation. The map is shared by both paths, so the follower
 * reads the item afresh after its waits and leaves alone one that was settled or removed
 * meanwhile.
 */
import { endOf } from '../../shared/cut-text';
import type { ChatStatus } from '../../shared/types/chat';
import type { PetChatItem, PetChatState } from '../../shared/types/pet';
import { isRecord } from '../../shared/values';
import { activeChatRuns } from '../sessions/active-chat-runs';
import { getOpenConversation } from '../sessions/open-sessions';
import { previewText } from '../sessions/session-summary';

/** What the pet's bubble shows, by item id. */
export const petChatItems = new Map<string, PetChatItem>();

const SHOWN_ITEMS = 2;
const STATUSES: readonly unknown[] = ['ready', 'submitted', 'streaming', 'error'] satisfies ChatStatus[];
const PREVIEW_LENGTH = 220;
const WINDOW_REPORTS_WITHIN_MS = 1_000;

export function isPetChatItem(value: unknown): value is PetChatItem {
  if (!isRecord(value)) return false;
  const { id, conversationId, text, updatedAt, status } = value;
  const areTexts = [id, conversationId, text].every((field) => typeof field === 'string');
  return areTexts && typeof updatedAt === 'number' && STATUSES.includes(status);
}

export function getPetChatState(): PetChatState {
  const newestFirst = [...petChatItems.values()].sort((a, b) => b.updatedAt - a.updatedAt);
  return { items: newestFirst.slice(0, SHOWN_ITEMS) };
}

/** An item without text is removed. */
export function storePetChatItem(item: PetChatItem, onChange: () => void): void {
  const text = item.text.trim();
  if (text) petChatItems.set(item.id, { ...item, text });
  else petChatItems.delete(item.id);
  // Looks at the map and not at the argument, so an item just removed for want of text starts no
  // follower.
  if (isUnderWay(item.id)) void endWithAnswer(item, onChange);
}

const isUnderWay = (id: string) => ['submitted', 'streaming'].includes(petChatItems.get(id)?.status ?? '');

const followed = new Set<string>();

/**
 * Only the chat view reports how an answer goes on, and only while it is open. When the answer ends without it, the item
 * is completed here.
 */
async function endWithAnswer({ id, conversationId }: PetChatItem, onChange: () => void): Promise<void> {
  // One follower per id is enough: later reports only change the map, which it reads at the end.
  if (followed.has(id)) return;
  followed.add(id);
  try {
    let hasFailed = false;
    do {
      await waitForWindow(); // the item may arrive before its run
      hasFailed = await activeChatRuns.whenIdle(conversationId);
      // Gives the view a second to report the end itself; a run that has begun by then starts
      // another round.
      await waitForWindow();
    } while (activeChatRuns.isActive(conversationId));
    const item = petChatItems.get(id);
    if (!item || !isUnderWay(id)) return;
    // A failed run, or an answer without text, keeps the last text reported.
    const text = hasFailed ? item.text : readAnswer(conversationId) || item.text;
    petChatItems.set(id, { ...item, text, status: hasFailed ? 'error' : 'ready', updatedAt: Date.now() });
    onChange();
  } finally {
    followed.delete(id);
  }
}

/**
 * Unreferenced, so that a pending wait does not keep the process alive.
 */
const waitForWindow = () => new Promise((resolve) => setTimeout(resolve, WINDOW_REPORTS_WITHIN_MS).unref());

function readAnswer(conversationId: string): string {
  const entries = getOpenConversation(conversationId)?.getEntries() ?? [];
  for (const entry of entries.toReversed()) {
    if (entry.type !== 'message' || entry.message.role !== 'assistant') continue;
    const text = previewText(entry.message.content);
    if (text) return endOf(text.replace(/\s+/g, ' ').trim(), PREVIEW_LENGTH);
  }
  return '';
}
