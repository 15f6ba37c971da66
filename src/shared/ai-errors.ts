/*
 * Holds the words for failed model calls in two languages and finds the kind of failure again from
 * a recorded message. Each entry of the table joins a category, a message and a hint. The lookup
 * goes through the entries in order, compares the message with both languages and returns the
 * first match, or undefined. Messages therefore work as keys: once one is reworded, records with
 * the former words no longer lead to their entry.
 */
import { FAILURES } from './failures';
import type { ClassifiedAIError } from './types/messages';
import type { Language } from './types/settings';

/**
 * A sentence must have words for every language of the settings, so a language added to that type
 * makes each sentence incomplete until it is translated. The lookup at the end reads `en` and `zh`
 * by name and would need the new language too.
 */
type Sentence = Readonly<Record<Language, string>>;

/** What a person reads about a failed call of a model. */
export interface AIErrorText {
  /**
   * Coarser than the keys of the table: `diskFull`, `noModel` and `noSuchModel` are all 'config',
   * while `refused`, `noCredit` and `declined` are all 'unknown'. Code that must tell these apart
   * needs the entry, not its category.
   */
  category: ClassifiedAIError['category'];
  /**
   * Compared as a whole, so a message with a detail added to it is not found. Two entries must not
   * share a message, or the earlier one would answer for both. 'No model is set up' and '尚未配置模型'
   * both lead to `noModel`.
   */
  message: Sentence;
  /**
   * Takes no part in the lookup, so it can be reworded without losing the link to older records.
   */
  hint: Sentence;
}

/**
 * Shared by four entries that take their message from `FAILURES`. `toolsTooLong` takes its message
 * from there too, but has a hint of its own.
 */
const NO_HINT = { en: '', zh: '' };
/**
 * The hint for network errors is put together from this once, when the module loads, each language
 * with its own half. A change here changes that hint as well.
 */
export const NO_PROXY: Sentence = {
  en: 'A proxy set in the system is not used.',
  zh: '系统中设置的代理不会被使用。',
};

/** The kinds of errors of model calls, with their words. Records keep them in one language; a window says them in its own. */
export const AI_ERRORS = {
  network: {
    category: 'network',
    message: { en: 'The network connection failed', zh: '网络连接失败' },
    hint: { en: `Check the network. ${NO_PROXY.en}`, zh: `请检查网络连接。${NO_PROXY.zh}` },
  },
  auth: {
    category: 'auth',
    message: { en: 'The API key is not valid, or has expired', zh: 'API 密钥无效或已过期' },
    hint: { en: 'Check the API key in the settings', zh: '请在设置中检查 API 密钥是否正确' },
  },
  rateLimit: {
    category: 'rate_limit',
    message: { en: "Too many requests: the provider's limit is reached", zh: '请求过于频繁，已触发速率限制' },
    hint: {
      en: 'Wait a few minutes and try again, or check your quota with the provider',
      zh: '请等待几分钟后再试，或检查 API 配额',
    },
  },
  contextOverflow: {
    category: 'context_overflow',
    message: { en: 'This conversation is too long for the model', zh: '对话上下文过长' },
    hint: { en: 'Start a new conversation, or compact this one', zh: '请开启新对话，或使用压缩功能精简历史' },
  },
  config: {
    category: 'config',
    message: { en: 'Something in the settings is wrong', zh: '应用配置异常' },
    hint: { en: 'Check the path of the vault and the settings', zh: '请检查 Vault 路径和应用设置' },
  },
  unknown: {
    category: 'unknown',
    message: { en: 'The AI service is not available at the moment', zh: 'AI 服务暂时不可用' },
    hint: { en: 'Try again later, or choose another model', zh: '请稍后重试，或换一个模型' },
  },
  refused: {
    category: 'unknown',
    message: { en: 'The provider has refused this request', zh: '供应商拒绝了此请求' },
    hint: {
      en: 'Its reason stands above. Another model may accept it.',
      zh: '具体原因见上方。可以换一个模型试试。',
    },
  },
  diskFull: {
    category: 'config',
    message: { en: 'The disk is full, so the answer cannot be saved', zh: '磁盘空间不足，无法保存' },
    hint: { en: 'Make room and try again', zh: '请清理空间后重试' },
  },
  vaultReadOnly: {
    category: 'config',
    message: { en: 'The vault cannot be written', zh: '无法写入知识库文件夹' },
    hint: {
      en: 'Check the rights of its folder, and whether its disk is read-only',
      zh: '请检查该文件夹的写入权限，或磁盘是否为只读',
    },
  },
  noModel: {
    category: 'config',
    message: { en: 'No model is set up', zh: '尚未配置模型' },
    hint: { en: 'Add a provider and a model in the settings', zh: '请在设置中添加供应商和模型' },
  },
  noModelAtAddress: {
    category: 'config',
    message: { en: 'There is no model at this address', zh: '此地址不是模型接口' },
    hint: {
      en: "Check the provider's API endpoint; it often ends in /v1",
      zh: '请检查供应商的 API 地址，通常以 /v1 结尾',
    },
  },
  noToolSupport: {
    category: 'config',
    message: { en: 'This model cannot use tools', zh: '该模型不支持工具调用' },
    hint: {
      en: 'Choose another model. The agent reads and writes notes with tools',
      zh: '请换一个模型。助手需要通过工具读写笔记',
    },
  },
  noSuchModel: {
    category: 'config',
    message: { en: 'There is no such model at this address', zh: '此地址没有该模型' },
    hint: {
      en: "Check the model's ID and the provider's API endpoint in the settings",
      zh: '请在设置中检查模型 ID 和供应商的 API 地址',
    },
  },
  noCredit: {
    category: 'unknown',
    message: { en: 'This account has used up its credit', zh: '此账户的余额已用完' },
    hint: { en: 'Check it with the provider, or choose another model', zh: '请到供应商处查看，或换一个模型' },
  },
  declined: {
    category: 'unknown',
    message: { en: 'The provider has declined this content', zh: '内容未通过供应商的审核' },
    hint: {
      en: 'Word it differently, begin a new conversation, or choose another model',
      zh: '请换一种说法、开始新对话，或换一个模型',
    },
  },
  emptyAnswer: { category: 'unknown', message: FAILURES.emptyAnswer, hint: NO_HINT },
  silentAfterTools: { category: 'unknown', message: FAILURES.silentAfterTools, hint: NO_HINT },
  callLoop: { category: 'unknown', message: FAILURES.callLoop, hint: NO_HINT },
  messageTooLong: { category: 'context_overflow', message: FAILURES.messageTooLong, hint: NO_HINT },
  toolsTooLong: {
    category: 'context_overflow',
    message: FAILURES.toolsTooLong,
    hint: {
      en: 'Choose only the tools that you need below the message, or a model with a larger context window',
      zh: '请在输入框下方只选择需要的工具，或换用上下文窗口更大的模型',
    },
  },
} satisfies Record<string, AIErrorText>;

/** The kind whose message this is, in whichever language it was recorded. */
export const findAIError = (message: string): AIErrorText | undefined =>
  Object.values<AIErrorText>(AI_ERRORS).find(({ message: { en, zh } }) => en === message || zh === message);
