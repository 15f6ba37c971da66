/*
 * Gets a short remark for the pet from the chosen model. The latest messages become the prompt,
 * the model is asked once, and its answer is trimmed and cut to length. A failed call is logged
 * and yields an empty text, so the caller need not handle it.
 */
import { startOf } from '../../shared/cut-text';
import type { StreamChatConfig } from '../../shared/types/chat';
import { log } from '../logging/logger';
import { askOnce } from '../model/ask-once';
import { askForWindowLanguage } from '../settings/window-language';

/**
 * Asks for at most 30 characters, but a model may ignore that; `LONGEST_LINE` is the limit that
 * the code enforces.
 */
export const COMPANION_SYSTEM_PROMPT = [
  '你是 Marigrove AI 的伴侣精灵「阿棘」，一块有生命的黑曜石。',
  '性格：温暖、好奇、偶尔调皮，像一个安静陪伴的朋友。',
  '',
  '规则：',
  '- 回复极短（1-2 句话，30 字以内）',
  '- 不重复用户已知的信息',
  '- 不给技术建议（那是主 AI 的工作）',
  '- 只提供情绪支持和轻松陪伴',
  '- 用中文回复',
].join('\n');

const USED_MESSAGES = 3;
const LONGEST_LINE = 50;
const TIMEOUT_MS = 60_000;

export interface CompanionRequest {
  /** The latest lines of the conversation. */
  messages: string[];
  config: StreamChatConfig;
}

/** One short, friendly sentence; empty when the model does not answer. */
export async function askCompanion({ messages, config }: CompanionRequest): Promise<string> {
  // Stands outside the `try`, so a malformed request rejects instead of looking like a silent
  // model.
  if (!Array.isArray(messages) || !config) throw new Error('The companion needs messages and a model.');
  const said = messages.slice(-USED_MESSAGES).join('\n');
  try {
    const line = await askOnce({
      config,
      system: askForWindowLanguage(COMPANION_SYSTEM_PROMPT, 'Answer in English, with at most 8 words.'),
      prompt: said
        ? `当前对话上下文：\n${said}\n\n请用阿棘的身份给出一句简短的回应。`
        : '用户暂时没有操作，说一句轻松的话吧。',
      timeoutMs: TIMEOUT_MS,
      trace: {
        name: 'pet.companion_chat',
        operation: 'pet_companion_chat',
        input: { messagesCount: messages.length },
      },
    });
    return shortLine(line.trim());
  } catch (error) {
    log.scope('pet-service').warn('companion chat failed:', error);
    return '';
  }
}

/** A longer English line ends with a whole word. */
const shortLine = (line: string): string =>
  line.length > LONGEST_LINE ? startOf(line, LONGEST_LINE).replace(/\s+\S*$/, '…') : line;
