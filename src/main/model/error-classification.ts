import { type Failure, FAILURES, isFailure } from '../../shared/failures';
import type { ClassifiedAIError } from '../../shared/types/messages';
import { inWindowLanguage, type Sentence } from '../settings/window-language';
import { OVERFLOWS } from './context-overflow';

interface Kind {
  category: ClassifiedAIError['category'];
  message: string | Sentence;
  hint: string | Sentence;
  keywords?: string[];
  /** Errors of our own. */
  failures?: Failure[];
}

const ABORT_KEYWORDS = ['abort', 'cancelled', 'canceled'];

const NETWORK = {
  category: 'network',
  message: '网络连接失败',
  hint: '请检查网络连接和代理设置',
} as const;

/** The first kind with a keyword in the error's text decides. */
const KINDS: Kind[] = [
  // Before the codes of the file system: a firewall refuses a connection with EACCES or EPERM as well.
  { ...NETWORK, keywords: ['network request failed'] },
  { category: 'unknown', message: FAILURES.emptyAnswer, hint: '', failures: [FAILURES.emptyAnswer] },
  {
    category: 'context_overflow',
    message: FAILURES.toolsTooLong,
    hint: {
      en: 'Choose only the tools that you need below the message, or a model with a larger context window',
      zh: '请在输入框下方只选择需要的工具，或换用上下文窗口更大的模型',
    },
    failures: [FAILURES.toolsTooLong],
  },
  {
    category: 'config',
    message: { en: 'The disk is full, so the answer cannot be saved', zh: '磁盘空间不足，无法保存' },
    hint: { en: 'Make room and try again', zh: '请清理空间后重试' },
    keywords: ['enospc', 'edquot', 'no space left'],
  },
  {
    category: 'config',
    message: { en: 'The vault cannot be written', zh: '无法写入知识库文件夹' },
    hint: {
      en: 'Check the rights of its folder, and whether its disk is read-only',
      zh: '请检查该文件夹的写入权限，或磁盘是否为只读',
    },
    keywords: ['erofs', 'eacces', 'eperm', 'read-only file system'],
  },
  {
    category: 'config',
    message: { en: 'No model is set up', zh: '尚未配置模型' },
    hint: { en: 'Add a provider and a model in the settings', zh: '请在设置中添加供应商和模型' },
    failures: [FAILURES.noModel],
  },
  {
    category: 'config',
    message: { en: 'There is no model at this address', zh: '此地址不是模型接口' },
    hint: {
      en: "Check the provider's API endpoint; it often ends in /v1",
      zh: '请检查供应商的 API 地址，通常以 /v1 结尾',
    },
    failures: [FAILURES.noModelAtAddress, FAILURES.pageForModel],
  },
  {
    category: 'config',
    message: { en: 'This model cannot use tools', zh: '该模型不支持工具调用' },
    hint: {
      en: 'Choose another model. The agent reads and writes notes with tools',
      zh: '请换一个模型。助手需要通过工具读写笔记',
    },
    keywords: ['support tool', 'support function call', 'tool choice requires'],
  },
  {
    category: 'config',
    message: { en: 'There is no such model at this address', zh: '此地址没有该模型' },
    hint: {
      en: "Check the model's ID and the provider's API endpoint in the settings",
      zh: '请在设置中检查模型 ID 和供应商的 API 地址',
    },
    keywords: ['404 not found', 'model_not_found', 'model not exist'],
  },
  {
    category: 'unknown',
    message: { en: 'This account has used up its credit', zh: '此账户的余额已用完' },
    hint: { en: 'Check it with the provider, or choose another model', zh: '请到供应商处查看，或换一个模型' },
    keywords: ['payment required', 'insufficient balance', 'insufficient credit'],
  },
  {
    category: 'unknown',
    message: { en: 'The provider has declined this content', zh: '内容未通过供应商的审核' },
    hint: { en: 'Word it differently, or choose another model', zh: '请换一种说法，或换一个模型' },
    keywords: [
      'content_filter',
      'content management policy',
      'data_inspection_failed',
      'inappropriate content',
      'finish_reason: sensitive',
      'new_sensitive',
    ],
  },
  {
    category: 'auth',
    message: 'API 密钥无效或已过期',
    hint: '请在设置中检查 API 密钥是否正确',
    keywords: [
      '401',
      '403',
      'unauthorized',
      'forbidden',
      'api key',
      'apikey',
      'api_key',
      'invalid key',
      'incorrect api',
      'login fail',
    ],
  },
  {
    category: 'rate_limit',
    message: '请求过于频繁，已触发速率限制',
    hint: '请等待几分钟后再试，或检查 API 配额',
    keywords: ['429', 'rate limit', 'rate_limit', 'quota', 'too many requests', 'capacity'],
  },
  {
    category: 'context_overflow',
    message: '对话上下文过长',
    hint: '请开启新对话，或使用压缩功能精简历史',
    keywords: [...OVERFLOWS, 'token limit', 'max_tokens'],
  },
  {
    ...NETWORK,
    keywords: [
      'fetch failed',
      'econnrefused',
      'etimedout',
      'enotfound',
      'network',
      'dns',
      'socket hang up',
      'connection refused',
      'connection reset',
      'econnreset',
      'proto',
    ],
  },
  {
    category: 'config',
    message: '应用配置异常',
    hint: '请检查 Vault 路径和应用设置',
    keywords: [
      'vault path not set',
      'session not found',
      'not configured',
      'not initialized',
      'entry not found',
    ],
  },
];

const UNKNOWN = {
  category: 'unknown',
  message: 'AI 服务暂时不可用',
  hint: '请稍后重试，如持续出现请查看技术详情',
} as const;

/** Classifies an error and adds a message for the person; null when the text is only about an aborted request. */
export function classifyAIError(error: unknown): ClassifiedAIError | null {
  const raw = getErrorMessage(error);
  if (matches(raw, ABORT_KEYWORDS)) return null;
  const kind = KINDS.find(
    ({ keywords = [], failures = [] }) => matches(raw, keywords) || isFailure(raw, ...failures),
  );
  if (!kind) return { ...UNKNOWN, raw };
  const inWords = (text: string | Sentence) => (typeof text === 'string' ? text : inWindowLanguage(text));
  return { category: kind.category, message: inWords(kind.message), hint: inWords(kind.hint), raw };
}

/** For a run that was not aborted: a word like "cancelled" then belongs to a real error. */
export const classifyFailure = (error: unknown): ClassifiedAIError =>
  classifyAIError(error) ?? { ...UNKNOWN, raw: getErrorMessage(error) };

function getErrorMessage(error: unknown): string {
  if (error instanceof Error) return error.message;
  if (typeof error === 'string') return error;
  try {
    return JSON.stringify(error) ?? String(error);
  } catch {
    return String(error);
  }
}

function matches(text: string, keywords: readonly string[]): boolean {
  const lower = text.toLowerCase();
  const numbers: string[] = lower.match(/\d+/g) ?? []; // "429" is a status, and no part of "8429 tokens"
  return keywords.some((keyword) => (/^\d+$/.test(keyword) ? numbers : lower).includes(keyword));
}
