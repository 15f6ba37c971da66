/*
 * Checks how long tool output is stored and previewed, and how it is cut at the hard limit. Each
 * test gets a temporary vault of its own and a fixed date, as the names of the stored files
 * contain the time.
 */
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, test, vi } from 'vitest';

import { setVaultPath } from '../vault/current-vault';
import { enforceCharLimit, limitToolResult } from './tool-result-limiter';

let vault = '';
beforeEach(() => {
  vault = mkdtempSync(join(tmpdir(), 'vault-'));
  setVaultPath(vault);
  vi.useFakeTimers({ now: new Date('2026-05-30T08:15:42.123Z'), toFake: ['Date'] });
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => vi.useRealTimers();
});

test('a long answer goes into a file of its own, and its first lines to the model', () => {
  // 40 lines of 624 characters and 39 line breaks make 24,999 characters, shown as 24KB.
  const lines = Array.from({ length: 40 }, (_, index) => `${index + 1}`.padEnd(624, '.'));
  const text = lines.join('\n');
  expect(limitToolResult(text, 'bash', 'call_7Qm2')).toBe(
    [
      '[输出过大已持久化: 24KB, 40 行]',
      '[文件: .marigrove/tool-results/bash-2026-05-30T08-15-42-7Qm2.txt]',
      '[使用 read_note_content 工具读取完整内容]',
      '',
      '--- 前 30 行预览 ---',
      ...lines.slice(0, 30),
      '... (共 40 行, 24KB, 已持久化到文件) ...',
      '--- 预览结束 ---',
    ].join('\n'),
  );
  const folder = join(vault, '.marigrove/tool-results');
  expect(readFileSync(join(folder, 'bash-2026-05-30T08-15-42-7Qm2.txt'), 'utf8')).toBe(text);

  // Same tool, second and id: the name is taken, so a number is added instead of overwriting.
  limitToolResult(`${text}!`, 'bash', 'call_7Qm2');
  // Cut to 12 characters first, then each slash and dot becomes "_", so the file stays in the
  // folder.
  limitToolResult(text, 'grep', 'a/../../../../b:c');
  expect(readdirSync(folder).sort()).toEqual([
    'bash-2026-05-30T08-15-42-7Qm2-2.txt',
    'bash-2026-05-30T08-15-42-7Qm2.txt',
    'grep-2026-05-30T08-15-42-a___________.txt',
  ]);
});

test('only what is longer than the limit is stored', () => {
  expect(limitToolResult('x'.repeat(20_000), 'bash', '1')).toBe('x'.repeat(20_000));
  const preview = limitToolResult('x'.repeat(20_001), 'bash', '1');
  expect(preview).toContain(`--- 前 3000 字符预览 ---\n${'x'.repeat(3000)}\n---`);
});

test('of a text over the hard limit the end survives, without half an emoji', () => {
  // Of 35,000 characters the last 29,800 would begin with the second half of the emoji, so one
  // less is kept.
  const text = `${'a'.repeat(5199)}😀${'b'.repeat(29_799)}`;
  expect(enforceCharLimit(text)).toBe(
    `[输出已截断: 总计 34KB, 仅保留最后 29KB]\n[提示: 使用更精确的命令（head/tail/grep/wc -l）缩小输出范围]\n\n${'b'.repeat(29_799)}`,
  );
  expect(enforceCharLimit('a'.repeat(30_000))).toBe('a'.repeat(30_000));
});
