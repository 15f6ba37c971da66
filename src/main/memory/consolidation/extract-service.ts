/*
 * Turns a conversation into a prompt for a language model, and the model's answer back into
 * memories; calling the model is left to the caller. Messages are filtered and shortened to turns,
 * which are then written out as dialogue, followed by the known memories and fixed rules. The
 * answer is searched for a JSON list, whose items are checked one by one. No state is kept between
 * these steps.
 */
import { startOf } from '../../../shared/cut-text';
import { findJson } from '../../../shared/json-in-answer';
import { isRecord, textOr, tryTo } from '../../../shared/values';
import { localDay, weekdayOf } from '../../local-day';
import { MEMORY_CATEGORIES } from '../store/memory-entry-utils';

/** A message from which the consolidation extracts memories. */
export interface ExtractTurn {
  role: 'user' | 'assistant';
  content: string;
  /** In epoch milliseconds. */
  saidAt?: number;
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
    // One character is given up for the ellipsis, so that the result stays within the cap.
    const kept = text.length > perMessageCap ? `${startOf(text, perMessageCap - 1)}…` : text;
    return [{ role, content: kept }];
  });
  // Cut after the filter, so that tool calls and empty messages do not use up the limit. The
  // latest turns stay.
  return turns.slice(-maxMessages);
}

/**
 * A category named in this text survives only if VALID_EXTRACT_CATEGORIES has it too, because
 * parseExtractEntries drops the others. The rule on relative dates relies on the day lines that
 * buildExtractPrompt puts into the dialogue.
 */
const RULES = `抽取规则：
值得记（正面信号）：
- 用户的偏好、工作习惯、人格特征、对助手行为的期望
- 项目背景、技术决策、部署信息、关键约束
- 用户对风格/语气/工作流的纠正
- 已经记住的内容中有变化的部分（写出现在的情况）

不要记录（负面禁止）：
- 临时任务细节、一次性问答
- 可从代码/文件/git 推导的信息
- 环境相关失败（缺二进制、配置错误）
- 对工具的负面断言
- 重试就成功的瞬态错误
- 密码、API Key 等机密信息
- 已经记住的内容，换一种说法也不要重复
- 用户要求忘记的内容

“明天”“下周二”等相对日期，要按说话当天换算成具体日期，如 2026-03-17。
如果这段对话没有值得长期记住的内容，直接输出空数组 []（NO-OP）。
宁缺毋滥——不确定就不记。

只输出 JSON 数组，不要解释。每项格式：
{"category": "preference|project|todo|general|daily|news|books|fleeting", "content": "自包含的第三人称陈述句"}

输出：`;

/** Empty without messages. `known` are the texts that are remembered already, newest first. */
export function buildExtractPrompt(turns: readonly ExtractTurn[], known: readonly string[] = []): string {
  if (turns.length === 0) return '';
  let day = '';
  const dialogue = turns.flatMap(({ role, content, saidAt }) => {
    const before = day;
    // A turn without a time counts as said on the day of the one before it. Turns of 16, 16 and 17
    // March thus get two day lines, before the first and the third.
    if (saidAt) day = describeDay(new Date(saidAt));
    const line = `${role === 'user' ? '用户' : '助手'}: ${content}`;
    return day === before ? [line] : [`[${day}]`, line];
  });
  return [
    '你是记忆抽取助手。分析下面这段对话，抽出值得长期记住的事实/偏好/决策。',
    '',
    '对话：',
    ...dialogue,
    '',
    ...(known.length > 0 ? ['已经记住的内容（最新的在前）：', ...known.map((text) => `- ${text}`), ''] : []),
    RULES,
  ].join('\n');
}

const describeDay = (time: Date): string => `${localDay(time)}, ${weekdayOf(time)}`;

/** Parses the model's answer leniently: invalid items are skipped, and an invalid answer gives an empty list. */
export function parseExtractEntries(
  answer: string,
  { maxEntries = DEFAULT_MAX_ENTRIES } = {},
): ExtractedMemory[] {
  // Non-objects go first, since destructuring null would throw. The limit comes last, so that
  // invalid items do not count towards it; a negative one gives an empty list instead of cutting
  // from the end.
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
  // JSON.parse throws on broken JSON. That ends up as an empty list, just like an answer without a
  // list.
  const value = tryTo((): unknown => JSON.parse(findJson(answer, 'list') ?? '[]'));
  return Array.isArray(value) ? value : [];
}
