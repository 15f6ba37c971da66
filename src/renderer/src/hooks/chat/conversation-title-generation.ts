import { startOf } from '../../../../shared/cut-text';
import { secondaryModelOf } from '../../../../shared/model-choice';
import { isPlaceholderTitle, titleFromText } from '../../../../shared/placeholder-titles';
import type { ModelConfig } from '../../../../shared/types/settings';
import { getLanguage } from '../../lib/language';
import { createLogger } from '../../lib/logger';
import { useModelLists } from '../../services/model-lists';
import { showTitle } from './useConversationList';

const logger = createLogger('conversation-title');

/** The placeholder title of a conversation until its title is generated. */
export const PENDING_CONVERSATION_TITLE = '正在命名...';

const TITLE_SYSTEM_PROMPT =
  '你是对话标题生成器。根据用户第一条消息生成一个简短、具体的中文标题。只输出标题本身，不要解释，不要引号。';

/** The person reads English, though the request asks for a Chinese title. */
const IN_ENGLISH = 'The user reads English: write the title in English, 2 to 6 words.';

const buildConversationTitlePrompt = (userMessage: string): string =>
  '请为下面这段用户需求生成一个对话标题，要求 4-12 个字，避免泛泛的“新对话/需求讨论”。\n\n' +
  `用户消息：\n${startOf(userMessage, 1200)}`;

export const selectSecondaryTitleModel = (models: ModelConfig[]): ModelConfig | undefined =>
  secondaryModelOf({ ...useModelLists.getState(), models });

/** Removes what models add to a title: heading and list markers, bold type, quotes, explanations. */
export function normalizeGeneratedConversationTitle(raw: string): string {
  const line = raw.split('\n').find((text) => text.trim() !== '') ?? '';
  const title = line
    .trim()
    .replaceAll('**', '')
    .replace(/^#+\s*/, '')
    .replace(/^[-*]\s*/, '')
    .replace(/^["'`“”‘’]+|["'`“”‘’]+$/g, '');
  return startOf(title.trim(), 40).trim();
}

/** Undefined when no secondary model is configured, or when its answer was empty. */
async function generateTitle(userMessage: string): Promise<string | undefined> {
  const model = selectSecondaryTitleModel(await window.api.getModels());
  if (!model) return undefined;
  const answer = await window.api.aiGenerateText({
    system: getLanguage() === 'en' ? `${TITLE_SYSTEM_PROMPT}\n${IN_ENGLISH}` : TITLE_SYSTEM_PROMPT,
    prompt: buildConversationTitlePrompt(userMessage),
    config: { providerId: model.providerId, modelId: model.modelId },
  });
  return normalizeGeneratedConversationTitle(answer) || undefined;
}

/** Generates the title of a new conversation while its first answer streams, unless the person sets one meanwhile. */
export async function startConversationTitleGeneration(id: string, firstUserMessage: string): Promise<void> {
  try {
    const title = await generateTitle(firstUserMessage);
    const stored = title && (await window.api.conversationGet(id));
    if (!stored) return;
    if (!isPlaceholderTitle(stored.title) && stored.title !== titleFromText(firstUserMessage)) return;
    if (await window.api.sessionRename(id, title)) showTitle(id, title);
  } catch (error) {
    logger.debug('conversation title generation failed:', error);
  }
}
