import { writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';

import { numberedPath } from '../../platform/files';
import { endOf, startOf } from '../../shared/cut-text';
import { fileTimeToSecond } from '../../shared/file-time';
import { isRecord } from '../../shared/values';
import { MAX_RESULT_CHARS, PERSIST_PREVIEW_LINES, PERSIST_THRESHOLD_CHARS } from '../bash/output-limits';
import { getVaultPath } from '../vault/current-vault';
import { makeFolder } from '../vault/files/vault-folder';

/** Length of the preview for a text of a few very long lines, which a number of lines would not limit. */
const PREVIEW_MAX_CHARS = 3000;

/** Reserved for the notice that says how much was truncated. */
const NOTICE_CHARS = 200;

const inKB = (length: number) => Math.round(length / 1024);

/** Writes a result that is too long for the model's context to a file, and returns a preview that names the file. */
export function limitToolResult(content: string, toolName: string, toolCallId: string): string {
  if (content.length <= PERSIST_THRESHOLD_CHARS) return content;
  return enforceCharLimit(buildPersistedPreview(content, persistToFile(content, toolName, toolCallId)));
}

/** Returns the path of the new file. */
export function persistToFile(content: string, toolName: string, toolCallId: string): string {
  const folder = join(getVaultPath() || homedir(), '.marigrove', 'tool-results');
  makeFolder(folder);

  // Sanitized against path traversal: the id comes from the model's endpoint and may hold anything, even "../".
  const shortId = toolCallId
    .replace(/^call_/, '')
    .slice(0, 12)
    .replace(/[^A-Za-z0-9_-]/g, '_');
  const name = `${toolName}-${fileTimeToSecond()}-${shortId}.txt`;
  for (let number = 1; ; number++) {
    const path = numberedPath(join(folder, name), number);
    try {
      writeFileSync(path, content, { flag: 'wx' });
      return path;
    } catch (error) {
      if (!isRecord(error) || error.code !== 'EEXIST') throw error;
    }
  }
}

export function buildPersistedPreview(content: string, filepath: string): string {
  const lines = content.split('\n');
  const size = `${inKB(content.length)}KB`;
  const isBlob = lines.length <= 3 && content.length > PREVIEW_MAX_CHARS;
  const shownLines = Math.min(lines.length, PERSIST_PREVIEW_LINES);
  return [
    `[输出过大已持久化: ${size}, ${lines.length} 行]`,
    `[文件: .marigrove/tool-results/${basename(filepath)}]`,
    '[使用 read_note_content 工具读取完整内容]',
    '',
    `--- ${isBlob ? `前 ${PREVIEW_MAX_CHARS} 字符预览` : `前 ${shownLines} 行预览`} ---`,
    isBlob ? startOf(content, PREVIEW_MAX_CHARS) : lines.slice(0, shownLines).join('\n'),
    ...(lines.length > shownLines ? [`... (共 ${lines.length} 行, ${size}, 已持久化到文件) ...`] : []),
    '--- 预览结束 ---',
  ].join('\n');
}

/** Truncates the beginning rather than the end, because the last lines of a command's output matter most. */
export function enforceCharLimit(content: string): string {
  if (content.length <= MAX_RESULT_CHARS) return content;
  return [
    `[输出已截断: 总计 ${inKB(content.length)}KB, 仅保留最后 ${inKB(MAX_RESULT_CHARS)}KB]`,
    '[提示: 使用更精确的命令（head/tail/grep/wc -l）缩小输出范围]',
    '',
    endOf(content, MAX_RESULT_CHARS - NOTICE_CHARS),
  ].join('\n');
}
