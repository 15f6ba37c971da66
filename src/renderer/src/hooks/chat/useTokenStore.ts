import { create } from 'zustand';

import { estimateTokens } from '../../../../shared/tokens';
import type { ChatMessage, MessagePart } from '../../../../shared/types/messages';

interface TokenStore {
  /** Estimated tokens of the conversation on screen. */
  used: number;
  total: number;
  /** Epoch milliseconds. */
  lastUpdated: number;
  /** `total`, or the context window of the model where that is smaller. */
  limit: (contextWindow?: number) => number;
  percent: (contextWindow?: number) => number;
  isWarning: (contextWindow?: number) => boolean;
  isDanger: (contextWindow?: number) => boolean;
  setTokenUsage: (used: number, total: number) => void;
  /** For a new conversation; the budget stays. */
  reset: () => void;
}

const DEFAULT_TOTAL = 100_000;

/** How full the model's context is. */
export const useTokenStore = create<TokenStore>((set, get) => ({
  used: 0,
  total: DEFAULT_TOTAL,
  lastUpdated: 0,
  limit: (contextWindow) => Math.min(get().total, contextWindow || Infinity),
  percent: (contextWindow) => {
    const limit = get().limit(contextWindow);
    return limit > 0 ? Math.round((get().used / limit) * 100) : 0;
  },
  isWarning: (contextWindow) => get().percent(contextWindow) >= 70,
  isDanger: (contextWindow) => get().percent(contextWindow) >= 85,
  setTokenUsage: (used, total) => set({ used, total, lastUpdated: Date.now() }),
  reset: () => set({ used: 0, lastUpdated: Date.now() }),
}));

/** The fallback estimate, for when the engine reports no token usage. */
export const estimateMessagesTokens = (messages: ChatMessage[]): number =>
  messages
    .flatMap(({ parts }) => parts)
    .reduce((tokens, part) => tokens + estimateTokens(textOfPart(part)), 0);

function textOfPart(part: MessagePart): string {
  switch (part.type) {
    case 'image':
      return '';
    case 'echarts':
      return part.config;
    case 'hil':
      return [part.title, part.description, part.answer].flat().filter(Boolean).join('\n');
    case 'tool_call':
      return [part.name, part.args, part.result].filter(Boolean).join('\n');
    default:
      return part.text;
  }
}
