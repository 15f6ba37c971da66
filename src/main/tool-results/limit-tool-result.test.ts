/*
 * Runs long tool results through the limit and through repeated halving, with a temporary vault as
 * the place where whole texts are stored. The tests compare three things: the shape of what the
 * model gets, its estimated tokens, and the file that its notice names. The clock is fixed because
 * the time is part of the file name.
 */
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, test, vi } from 'vitest';

import { textOfMessage, type ToolResultMessage } from '../../platform/llm';
import { maxTokensOf } from '../model/token-cost';
import { setVaultPath } from '../vault/current-vault';
import { halveResult, limitToolResult, maxResultTokens } from './limit-tool-result';

let vault = '';
beforeEach(() => {
  vault = mkdtempSync(join(tmpdir(), 'vault-'));
  setVaultPath(vault);
  vi.useFakeTimers({ now: new Date('2026-05-30T08:15:42.123Z'), toFake: ['Date'] });
  // Vitest calls a function that the hook returns as the cleanup after the test.
  return () => vi.useRealTimers();
});
const kept = (name: string) => readFileSync(join(vault, '.marigrove/tool-results', name), 'utf8');

test('of a long output the model gets beginning and end, and a file that holds it as it was printed', () => {
  const stdout = Array.from({ length: 9000 }, (_, index) => `line ${index + 1}`).join('\n');
  const result = JSON.stringify({ exitCode: 2, stdout, stderr: 'No such file' });
  // Over the limit of 1000 tokens, the result is cut to 500, the larger of half the limit and the
  // minimum for a cut. The file name takes the id without its `call_`.
  const limited = limitToolResult(result, 1000, { toolName: 'bash', toolCallId: 'call_7Qm2' });
  const { fullResult, ...answer } = JSON.parse(limited) as Record<string, string>;
  expect(answer).toEqual({
    exitCode: 2,
    stdout: expect.stringMatching(/^line 1\nline 2\n[^]*\n\.\.\. \(共 9000 行, \d+KB[^]*\nline 9000$/),
    stderr: 'No such file',
  });
  expect(fullResult).toMatch(
    /^\[输出过大已持久化: \d+KB, 9000 行\]\n\[文件: \.marigrove\/tool-results\/bash-2026-05-30T08-15-42-7Qm2\.txt\]/,
  );
  expect(fullResult).toContain(
    `sed -n '1,300p' '${vault}/.marigrove/tool-results/bash-2026-05-30T08-15-42-7Qm2.txt'`,
  );
  // A single cut text is stored alone, without the JSON around it or a heading with its path, so
  // line numbers in the file match those of the output.
  expect(kept('bash-2026-05-30T08-15-42-7Qm2.txt')).toBe(stdout);
});

// The rows reach different branches: long texts inside JSON are cut in place, many small rows
// leave no room for that and are cut as indented JSON, and the deep nesting stays raw text because
// walking it fails.
test.each<[what: string, result: string]>([
  ['a web page', JSON.stringify({ title: 'Long', content: '<p>word</p>\n'.repeat(60_000) })],
  [
    'many notes',
    JSON.stringify({
      rows: Array.from({ length: 20 }, (_, path) => ({ path, content: `${path}笔记`.repeat(4000) })),
    }),
  ],
  ['many small rows', JSON.stringify({ rows: Array(9000).fill({ path: 'a.md' }) })],
  ['a text without JSON', 'x😀'.repeat(90_000)],
  ['data that is nested very deeply', `{"a":${'['.repeat(50_000)}${']'.repeat(50_000)}}`],
  ['thousands of empty lines', JSON.stringify({ stdout: '\n'.repeat(200_000) })],
  ['the bytes of a picture', JSON.stringify({ stdout: '\u0001\u0002"\ufffd'.repeat(50_000) })],
  ['the same text twice', JSON.stringify({ truncated: 'x'.repeat(200_000), output: 'x'.repeat(200_000) })],
])('%s fits the limit and can be read whole', (_, result) => {
  const limited = limitToolResult(result, 4000, { toolName: 'any', toolCallId: 'a/../../b' });
  // The limit of 4000 is halved to 2000, and the bounds leave some play around that for estimates
  // and notice.
  expect(maxTokensOf(limited)).toBeLessThan(2600);
  expect(maxTokensOf(limited)).toBeGreaterThan(1500);
  const [name = ''] = readdirSync(join(vault, '.marigrove/tool-results'));
  expect(limited).toContain(name);
  // The file may be much shorter than the JSON, where control characters are escaped: the four
  // characters of the picture take 15 there, about 0.27 of which remain. A text that occurs twice
  // is stored once.
  expect(kept(name).length).toBeGreaterThan(result.length * 0.25);
  expect(limitToolResult('x'.repeat(16_000), 4000, { toolName: 'any', toolCallId: '' })).toHaveLength(16_000);
});

test('the results of one answer together leave room in the context window', () => {
  expect([maxResultTokens(1_000_000), maxResultTokens(32_000)]).toEqual([20_000, 16_000]);
  // Of 8000 tokens 600 are left, and half of them shared by two calls gives 150 each.
  expect(maxResultTokens(8000, { callCount: 2, usedTokens: 7400 }) * 2).toBe(300);
});

const LONG = Array.from({ length: 3000 }, (_, index) => `line ${index + 1}`).join('\n');
test.each<[what: string, toolName: string, text: string, details?: object]>([
  ['a note', 'read_note_content', JSON.stringify({ content: LONG }), { file: 'Long.md' }],
  ['an output', 'bash', JSON.stringify({ exitCode: 0, stdout: LONG, stderr: '' })],
  ['a text without JSON', 'any', LONG],
  ['many small rows', 'any', JSON.stringify({ rows: Array(900).fill({ path: 'a.md' }) })],
  ['the report of a sub-agent', 'spawn_subagent', JSON.stringify({ results: [{ output: LONG }] })],
])('%s can be cut to half until only the file is left that holds the whole', (_, toolName, text, details) => {
  const content = [{ type: 'text' as const, text }];
  let message: ToolResultMessage = {
    role: 'toolResult',
    toolCallId: 'c',
    toolName,
    content,
    details,
    isError: false,
    timestamp: 0,
  };
  const sizes = [maxTokensOf(text)];
  const files = new Set<string | undefined>();
  // `halveResult` returns the very same object when no text got shorter, so identity ends the
  // loop.
  for (let next = halveResult(message); next !== message; next = halveResult(message)) {
    message = next;
    const cut = textOfMessage(message);
    sizes.push(maxTokensOf(cut));
    files.add(/\[文件: (.*?)\]/.exec(cut)?.[1]);
  }
  expect(sizes.length).toBeLessThan(12);
  // Once the room falls below that reserved for the notice, its first two lines are all that is
  // left.
  expect(sizes.at(-1)).toBeLessThan(120);
  // Each round must name the same file: the notice of the first cut is handed on, since storing
  // again would keep an already shortened text. A note is named itself and not copied.
  expect([...files]).toEqual([details ? 'Long.md' : expect.stringMatching(/tool-results/)]);
});
