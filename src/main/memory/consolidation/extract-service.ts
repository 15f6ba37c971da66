import { startOf } from '../../../shared/cut-text';
import { findJson } from '../../../shared/json-in-answer';
import { isRecord, textOr, tryTo } from '../../../shared/values';
import { MEMORY_CATEGORIES } from '../store/memory-entry-utils';

/** A message from which the consolidation extracts memories. */
export interface ExtractTurn {
  role: 'user' | 'assistant';
  content: string;
  /** Where it was said. */
  conversationId?: string;
}

export interface ExtractedMemory {
  category: string;
  content: string;
}

export const VALID_EXTRACT_CATEGORIES: readonly string[] = MEMORY_CATEGORIES;
export const DEFAULT_PER_MESSAGE_CAP = 4000;
export const DEFAULT_MAX_MESSAGES = 40;
export const DEFAULT_MAX_ENTRIES = 10;

/** Filters out tool calls and empty messages, and truncates long ones. */
export function filterExtractInput(
  messages: readonly { role: string; content?: unknown; toolCallId?: string }[],
  { perMessageCap = DEFAULT_PER_MESSAGE_CAP, maxMessages = DEFAULT_MAX_MESSAGES } = {},
): ExtractTurn[] {
  const turns = messages.flatMap(({ role, content, toolCallId }): ExtractTurn[] => {
    const text = textOr(content, '').trim();
    if ((role !== 'user' && role !== 'assistant') || toolCallId || !text) return [];
    return [{ role, content: text.length > perMessageCap ? `${startOf(text, perMessageCap - 1)}…` : text }];
  });
  return turns.slice(-maxMessages);
}

const RULES = `抽取规则：
值得记（正面信号）：
- 用户的偏好、工作习惯、人格特征、对助手行为的期望
- 项目背景、技术决策、部署信息、关键约束
- 用户对风格/语气/工作流的纠正

不要记录（负面禁止）：
- 临时任务细节、一次性问答
- 可从代码/文件/git 推导的信息
- 环境相关失败（缺二进制、配置错误）
- 对工具的负面断言
- 重试就成功的瞬态错误
- 密码、API Key 等机密信息

如果这段对话没有值得长期记住的内容，直接输出空数组 []（NO-OP）。
宁缺毋滥——不确定就不记。

只输出 JSON 数组，不要解释。每项格式：
{"category": "preference|project|todo|general|daily|news|books|fleeting", "content": "自包含的第三人称陈述句"}

输出：`;

/** Empty without messages. */
export function buildExtractPrompt(turns: readonly ExtractTurn[]): string {
  if (turns.length === 0) return '';
  const dialogue = turns.map(({ role, content }) => `${role === 'user' ? '用户' : '助手'}: ${content}`);
  return [
    '你是记忆抽取助手。分析下面这段对话，抽出值得长期记住的事实/偏好/决策。',
    '',
    '对话：',
    ...dialogue,
    '',
    RULES,
  ].join('\n');
}

/** Parses the model's answer leniently: invalid items are skipped, and an invalid answer gives an empty list. */
export function parseExtractEntries(
  answer: string,
  { maxEntries = DEFAULT_MAX_ENTRIES } = {},
): ExtractedMemory[] {
  return parseJsonArray(answer)
    .filter(isRecord)
    .map(({ category, content }) => ({
      category: textOr(category, ''),
      content: textOr(content, '').trim(),
    }))
    .filter(({ category, content }) => content !== '' && VALID_EXTRACT_CATEGORIES.includes(category))
    .slice(0, Math.max(0, maxEntries));
}

/** The JSON list in a model's answer; empty when there is none. */
export function parseJsonArray(answer: string): unknown[] {
  const value = tryTo((): unknown => JSON.parse(findJson(answer, 'list') ?? '[]'));
  return Array.isArray(value) ? value : [];
}
