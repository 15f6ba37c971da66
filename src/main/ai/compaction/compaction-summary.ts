import { leaveOutMiddle } from '../../../shared/cut-text';
import { FAILURES, errorOf } from '../../../shared/failures';
import { messageOf } from '../../../shared/values';
import { askOnce } from '../../model/ask-once';
import { isContextOverflowError, isRequestTooLarge } from '../../model/context-overflow';
import type { ModelSetting } from '../../model/model-access';
import { CONTEXT_WINDOW_USAGE_CAP, estimateTokens, SAFETY_MARGIN } from '../../model/token-estimation';
import { askForWindowLanguage } from '../../settings/window-language';

const TEMPERATURE = 0.3;
const SUMMARY_MAX_TOKENS = 4000;
/** The same as a share of the context window, for a small model. */
const SUMMARY_MAX_SHARE = 1 / 4;
/** A message is not shortened below this. */
const MIN_CHARS = 500;

const SYSTEM_PROMPT = `你是一个对话摘要专家。请将以下对话历史压缩为结构化摘要。
保留所有关键信息：用户目标、重要决策、代码变更、文件路径、错误和修复方案。
使用以下格式：

## 目标
[用户正在做什么]

## 进展
### 已完成
- [x] 完成的任务

### 进行中
- [ ] 当前工作

## 关键决策
- **[决策]**: 原因

## 关键文件
- \`path/to/file\` — 说明

## 下一步
1. 接下来要做什么

## 重要上下文
- 需要保留的关键信息`;

export interface SummaryRequest {
  model: ModelSetting;
  /** In tokens. A longer transcript is summarised in several requests. */
  contextWindow: number;
  /** Additional instructions from the person. */
  instructions?: string;
  signal?: AbortSignal;
  /** How long each request waits for its model. */
  patienceMs?: number;
}

/**
 * Summarises a transcript of any length. One that exceeds the context window is split into chunks, and each request
 * contains the summary so far. `earlier` is the summary of everything before the transcript.
 */
export async function summarize(
  transcript: readonly string[],
  request: SummaryRequest,
  earlier = '',
): Promise<string> {
  let summary = earlier;
  let rest = [...transcript];
  let room = maxTranscriptTokens(request);
  while (rest.length > 0) {
    const beginning = summary ? [`[Summary of the conversation so far]: ${summary}`] : [];
    const count = countFitting(rest, room - estimateTokens(beginning.join('')));
    const piece = [...beginning, ...rest.slice(0, count)].join('\n\n');
    try {
      summary = await generateSummary(piece, request);
      rest = rest.slice(count);
    } catch (error) {
      const [longest = ''] = rest;
      const isTooLong = isContextOverflowError(error) || isRequestTooLarge(error);
      if (!isTooLong || (count === 1 && longest.length < MIN_CHARS)) throw error;
      room = estimateTokens(piece) / 2; // the real context window is smaller than in the settings
      if (count === 1) rest[0] = leaveOutMiddle(longest, Math.floor(longest.length / 2));
    }
  }
  return summary;
}

/** Maximum number of tokens of a transcript that is summarised in one request. */
export const maxTranscriptTokens = (request: SummaryRequest): number =>
  (request.contextWindow * CONTEXT_WINDOW_USAGE_CAP) / SAFETY_MARGIN - maxSummaryTokens(request);

const maxSummaryTokens = ({ contextWindow }: SummaryRequest): number =>
  Math.min(SUMMARY_MAX_TOKENS, Math.floor(contextWindow * SUMMARY_MAX_SHARE));

/** At least one, whose middle is left out where it does not fit. */
function countFitting(transcript: readonly string[], room: number): number {
  let total = 0;
  const tooMuch = transcript.findIndex((text) => (total += estimateTokens(text)) > room);
  return tooMuch < 0 ? transcript.length : Math.max(1, tooMuch);
}

async function generateSummary(transcript: string, request: SummaryRequest): Promise<string> {
  const { model, instructions, signal, patienceMs } = request;
  const conversation = `以下是需要压缩的对话：\n\n${transcript}`;
  const answer = askOnce({
    config: model,
    system: askForWindowLanguage(SYSTEM_PROMPT, 'Write the summary and its headings in English.'),
    prompt: instructions ? `${instructions}\n\n---\n\n${conversation}` : conversation,
    temperature: TEMPERATURE,
    maxTokens: maxSummaryTokens(request),
    signal,
    patienceMs,
    title: 'Marigrove AI Compact',
    trace: {
      name: 'session.compact',
      operation: 'session_compaction',
      input: { conversationLength: transcript.length, hasCustomInstructions: Boolean(instructions) },
    },
  });
  const summary = await answer.catch((error: unknown) => {
    const reason = messageOf(error);
    throw /^\d{3}\b/.test(reason) ? errorOf(FAILURES.compactRefused, { reason }, { cause: error }) : error;
  });
  if (!summary.trim()) throw errorOf(FAILURES.noSummary);
  return summary;
}
