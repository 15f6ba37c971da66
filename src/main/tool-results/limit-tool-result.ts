import { resolve } from 'node:path';

import type { AgentOptions, AgentToolResult } from '../../platform/agent';
import { textOfMessage, type ToolResultMessage } from '../../platform/llm';
import { endOf, startOf } from '../../shared/cut-text';
import { isRecord, messageOf, numberOr, optionalText, parseRecord, textOr, tryTo } from '../../shared/values';
import { quoteForShell } from '../bash/shell-syntax';
import { log } from '../logging/logger';
import { lengthWithin, maxTokensOf } from '../model/token-cost';
import { getVaultPath } from '../vault/current-vault';
import { keepResult, type ResultSource } from './keep-result';

/** For models with a huge context window, where every further request pays for the result again. */
const MAX_TOKENS = 20_000;
/** Enough for the name of the file that holds a long result. */
const MIN_TOKENS = 60;
/** A result over the limit is cut to this part of it. The agent can read more where it needs more. */
const CUT_SHARE = 1 / 2;
/** The reports of sub-agents get all of the room: they are short already, and hold what somebody has picked out. */
const REPORTING_TOOL = 'spawn_subagent';
/** Less than this is not cut further, because little would be left to read. */
const MIN_CUT_TOKENS = 500;

const HUGE_CHARS = 1_000_000;
const CHARS_PER_TOKEN = 4;

/** Reserved for the notice and the marks of the cuts. */
const NOTICE_TOKENS = 150;
const MARK_TOKENS = 50;
/** A shorter beginning and end of a text would say nothing. */
const MIN_EXCERPT_TOKENS = 60;

/**
 * The one limit for what a tool adds to the context of a model. It applies to every tool of an agent, those of MCP
 * servers included, so a tool returns all that it has found. `usedTokens` is the length of the conversation so far.
 */
export const limitResultsFor =
  (contextWindow: number, usedTokens = 0): NonNullable<AgentOptions['limitResult']> =>
  (result, { callCount, ...call }) => {
    const maxTokens = maxResultTokens(contextWindow, { callCount, usedTokens });
    return changeTexts(result, call, (text, source) => limitToolResult(text, maxTokens, source));
  };

/** Cuts a result that a model does not take to half of its length. The same one when there is nothing left to cut. */
export function halveResult(message: ToolResultMessage): ToolResultMessage {
  const halved = changeTexts(message, message, (text, source) => {
    const size = sizeOf(text);
    const { rest, notice } = takeNotice(text);
    const half = size > MIN_TOKENS ? cutToolResult(rest, size / 2, { ...source, notice }) : text;
    return sizeOf(half) < size ? half : text;
  });
  return textOfMessage(halved) === textOfMessage(message) ? message : halved;
}

const CUT_BEFORE =
  /^(\[输出过大已持久化: .*\n\[文件: .*(?:\n\[.*){0,2})(?:\n\n--- 预览 ---\n([^]*)\n--- 预览结束 ---)?$/;

/** A result without the notice of an earlier cut, which names the file that holds the whole. */
function takeNotice(result: string): { rest: string; notice?: string } {
  const { fullResult, ...others } = parseRecord(result) ?? {};
  const [, told] = CUT_BEFORE.exec(textOr(fullResult, '')) ?? [];
  if (told) return { rest: JSON.stringify(others), notice: told };
  const [, notice, rest = result] = CUT_BEFORE.exec(result) ?? [];
  return { rest, notice };
}

function changeTexts<Result extends AgentToolResult>(
  result: Result,
  { toolCallId, toolName }: Pick<ResultSource, 'toolCallId' | 'toolName'>,
  change: (text: string, source: ResultSource) => string,
): Result {
  const details = isRecord(result.details) ? result.details : {};
  const file = optionalText(details.file);
  const [firstLine, firstCharacter] = [numberOr(details.firstLine, 1), numberOr(details.firstCharacter, 1)];
  const source = { toolCallId, toolName, file, firstLine, firstCharacter };
  const content = result.content.map((block) =>
    block.type === 'text' ? { ...block, text: change(block.text, source) } : block,
  );
  return { ...result, content };
}

/**
 * The longest result in tokens, for an answer that calls `callCount` tools: together its results take half of the room that is
 * left in the context window.
 */
export function maxResultTokens(contextWindow: number, { callCount = 1, usedTokens = 0 } = {}): number {
  const share = (contextWindow - usedTokens) / 2 / callCount;
  return Math.max(MIN_TOKENS, Math.floor(Math.min(MAX_TOKENS, share)));
}

/**
 * Cuts a result that is too long for the context of a model. The model gets the beginning and the end of each long text,
 * and the name of a file that holds the whole. A JSON result stays JSON.
 */
export function limitToolResult(result: string, maxTokens: number, source: ResultSource): string {
  if (sizeOf(result) <= maxTokens) return result;
  const share = source.toolName === REPORTING_TOOL ? 1 : CUT_SHARE;
  return cutToolResult(result, Math.max(maxTokens * share, Math.min(maxTokens, MIN_CUT_TOKENS)), source);
}

function cutToolResult(result: string, room: number, source: ResultSource): string {
  const record = parseRecord(result);
  // Both fail for data that is nested thousands of levels deep.
  const shortened = record && tryTo(() => shortenTexts(record, room, source));
  if (shortened) return shortened;
  const text = (record && tryTo(() => JSON.stringify(record, null, 2))) ?? result;
  const notice = noticeFor(text, source);
  if (room < NOTICE_TOKENS) return notice.split('\n').slice(0, 2).join('\n');
  const left = room - NOTICE_TOKENS;
  if (left < MIN_EXCERPT_TOKENS) return notice;
  return `${notice}\n\n--- 预览 ---\n${excerptOf(text, left, source)}\n--- 预览结束 ---`;
}

/** Cuts only the long texts of a JSON result. Undefined when its length has another reason, such as many rows. */
function shortenTexts(
  record: Record<string, unknown>,
  maxTokens: number,
  source: ResultSource,
): string | undefined {
  const sizes: number[] = [];
  const sizeInJson = (text: string) => sizeOf(JSON.stringify(text)); // quotes and line ends are escaped there
  const frame = mapTexts(record, (text) => {
    sizes.push(sizeInJson(text));
    return '';
  });
  const room = maxTokens - maxTokensOf(JSON.stringify(frame)) - NOTICE_TOKENS;
  const longest = shareOut(room, sizes);
  if (longest < MIN_EXCERPT_TOKENS) return undefined;

  const whole = new Map<string, string>(); // by text, because some results contain the same one twice
  const shortened = mapTexts(record, (text, path) => {
    if (sizeInJson(text) <= longest) return text;
    if (!whole.has(text)) whole.set(text, path);
    return excerptOf(text, longest, source);
  });
  const [only] = whole.keys();
  if (only === undefined) return undefined;
  const headed = [...whole].map(([text, path]) => `==> ${path} <==\n${text}`);
  const fullResult = noticeFor(whole.size === 1 ? only : headed.join('\n\n'), source);
  return JSON.stringify({ ...(shortened as object), fullResult });
}

/** Cuts the middle out of the longest texts, so that all of them together fit. */
export function fitTexts(texts: readonly string[], maxTokens: number): string[] {
  const longest = shareOut(maxTokens, texts.map(sizeOf));
  return texts.map((text) => (sizeOf(text) > longest ? excerptOf(text, longest) : text));
}

/** The maximum for each text, so that all of them fit the room and short ones stay whole. Infinite when all fit. */
export function shareOut(room: number, sizes: readonly number[]): number {
  let left = room;
  const ascending = sizes.toSorted((one, other) => one - other);
  for (const [index, size] of ascending.entries()) {
    const share = left / (ascending.length - index);
    if (size > share) return Math.floor(share);
    left -= size;
  }
  return Infinity;
}

function mapTexts(value: unknown, change: (text: string, path: string) => string, path = ''): unknown {
  if (typeof value === 'string') return change(value, path);
  if (Array.isArray(value)) return value.map((item, index) => mapTexts(item, change, `${path}[${index}]`));
  if (!isRecord(value)) return value;
  const changed = Object.entries(value).map(([name, item]) => [
    name,
    mapTexts(item, change, path ? `${path}.${name}` : name),
  ]);
  return Object.fromEntries(changed);
}

const inKB = (text: string) => `${Math.round(text.length / 1024)}KB`;

/** Counts without `split`, which takes seconds for millions of lines. */
function countLines(text: string): number {
  let lines = 1;
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) lines++;
  return lines;
}

/** The estimated tokens of a text. Of a huge one only the length counts, because it is over every limit anyway. */
const sizeOf = (text: string): number =>
  text.length > HUGE_CHARS ? text.length / CHARS_PER_TOKEN : maxTokensOf(text);

/** The beginning and the end: errors usually stand at the end of an output. */
function excerptOf(
  text: string,
  maxTokens: number,
  { firstLine = 1, firstCharacter = 1 }: Partial<ResultSource> = {},
): string {
  const half = (maxTokens - MARK_TOKENS) / 2;
  const start = startOf(text, lengthWithin(text, half));
  const end = endOf(text, lengthWithin(text, half, { fromEnd: true }));
  const lineStart = start.lastIndexOf('\n') + 1;
  const line = firstLine + countLines(start) - 1;
  const character = start.length - lineStart + (lineStart === 0 ? firstCharacter : 1);
  return `${start}\n... (共 ${countLines(text)} 行, ${inKB(text)}, 中间部分已省略, 从第 ${line} 行第 ${character} 个字符起) ...\n${end}`;
}

/** Stores the whole text and tells the model how to read it. */
function noticeFor(text: string, source: ResultSource): string {
  if (source.notice) return source.notice;
  const size = `${inKB(text)}, ${countLines(text)} 行`;
  try {
    const path = source.file ?? keepResult(text, source);
    const howToRead = source.file
      ? ['[用 read_note_content 的 firstLine 和 firstCharacter 从省略处继续读取，或用 grep 搜索]'] // the same call would give the same
      : [
          '[使用 read_note_content 工具读取完整内容]',
          // In full, because the shell may be in another folder.
          `[内容较长时请分段读取或搜索，例如 sed -n '1,300p' ${quoteForShell(resolve(getVaultPath(), path))} 或 grep]`,
        ];
    return [`[输出过大已持久化: ${size}]`, `[文件: ${path}]`, ...howToRead].join('\n');
  } catch (error) {
    log.scope('tool-results').warn('A long result could not be stored:', error);
    return `[输出已截断: ${size}, 未能保存完整内容: ${messageOf(error)}]\n[提示: 使用更精确的命令缩小输出范围]`;
  }
}
