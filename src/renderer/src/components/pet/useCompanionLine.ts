import { useRef } from 'react';

import type { PetChatItem } from '../../../../shared/types/pet';
import { getLanguage } from '../../lib/language';

const UNHEARD = {
  en: 'Bramble did not catch that. Try again in a moment.',
  zh: '阿棘没听清，稍后再试试。',
};

const ID = 'companion';
const item = (status: PetChatItem['status'], text: string): PetChatItem => ({
  id: ID,
  conversationId: '',
  text,
  status,
  updatedAt: Date.now(),
});

/**
 * Asks the pet for a friendly line, with what its bubbles say as the context. Only with the smart companion on and a
 * model chosen; and only one at a time, since each costs money.
 */
export function useCompanionLine(show: (item: PetChatItem) => void): () => Promise<void> {
  const isAsking = useRef(false);
  return async () => {
    if (isAsking.current) return;
    isAsking.current = true;
    try {
      const { petGetConfig, getModels, petGetChatState, petChat } = window.api;
      const { companionEnabled, companionModelId } = await petGetConfig();
      const model = companionEnabled && (await getModels()).find(({ id }) => id === companionModelId);
      if (!model) return;
      show(item('submitted', '……'));
      const { items } = await petGetChatState();
      const messages = items.map(({ text }) => text).toReversed(); // the newest last
      const { providerId, modelId } = model;
      const line = await petChat({ messages, config: { providerId, modelId } });
      show(line ? item('ready', line) : item('error', UNHEARD[getLanguage()]));
    } catch (error) {
      console.error('Failed to ask the companion:', error);
    } finally {
      isAsking.current = false;
    }
  };
}
