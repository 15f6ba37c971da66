/*
 * Checks the pure functions behind the tool cards with tables of input and expected output:
 * summaries, card status, elapsed time, timeouts, cut output, sizes, note content and host names.
 * Many rows hold broken, doubly encoded or plain-text input, since arguments and results arrive as
 * text that need not be complete JSON. Summaries are asked for in Chinese, so the expected texts
 * depend on the wording of that language.
 */
import { expect, test } from 'vitest';

import type { ToolCallPart } from '../../../../../shared/types/messages';
import { formatSize } from './results/FileResults';
import { extractNoteContent } from './results/NotePreview';
import { getHostname } from './results/web-results';
import { formatElapsed, lastLines, parseBashTimeout } from './shell/bash-output';
import { getToolCardStatus } from './tool-status';
import { getSummary } from './tool-summary';

/**
 * Already JSON text; the row that stringifies it once more tests a doubly encoded result.
 */
const rows = JSON.stringify({ rows: [{ a: 1 }, { a: 2 }], rowCount: 2 });
/**
 * Exactly as long as a summary may be, so that one more character shows how the cut is made.
 */
const fifty = 'x'.repeat(50);

// Arguments given as a string go in unchanged, which allows cut-off JSON such as a path without
// its end; other values are stringified first. A command of 52 characters loses 2 without a mark,
// while a spoken text of 51 ends in three dots. An empty list of rows reads as finished, not as 0
// results.
test.each<[string, unknown, string | undefined, string]>([
  ['read_note_content', { path: 'a.md' }, undefined, 'a.md'],
  ['write_file', '{"path":"a.m', undefined, ''],
  ['list_files', {}, undefined, '.'],
  ['list_files', '{', undefined, ''],
  ['bash', { command: `${fifty}yz` }, undefined, fifty],
  ['text_to_speech', { text: fifty }, undefined, fifty],
  ['text_to_speech', { text: `${fifty}y` }, undefined, `${fifty}...`],
  ['query_vault_db', {}, undefined, ''],
  ['query_vault_db', {}, rows, '2 条结果'],
  ['query_vault_db', {}, JSON.stringify(rows), '2 条结果'],
  ['query_vault_db', {}, '{"rows":[],"rowCount":0}', '已完成'],
  ['query_vault_db', {}, 'no such column: wordcount', ''],
  ['query_vault_db', {}, '{"error":"Database not initialized"}', ''],
  ['render_chart', {}, undefined, '验证中...'],
  ['render_chart', {}, '{"valid":true,"option":{}}', '验证通过'],
  ['render_chart', {}, '{"valid":false,"errors":["no series","no data"]}', '验证失败: no series'],
  ['generate_image', { prompt: `${fifty}yz` }, undefined, fifty],
  [
    'generate_image',
    { prompt: 'A cat' },
    '{"success":true,"fileName":"cat.png","prompt":"A cat"}',
    'cat.png',
  ],
  ['generate_image', { prompt: 'A cat' }, '{"success":false,"error":"NOT_CONFIGURED"}', '未配置'],
  ['spawn_subagent', { agent_type: 'research', description: 'Look' }, undefined, 'research'],
  ['spawn_subagent', 'Look', undefined, 'Look'],
  ['web_search', { query: { toString: 1 } }, undefined, '{"toString":1}'],
  ['glob', { path: 'a' }, '{}', ''],
])('%s with %j and %j says "%s"', (name, args, result, summary) =>
  expect(getSummary(name, typeof args === 'string' ? args : JSON.stringify(args), result, 'zh')).toBe(
    summary,
  ),
);

// The result outranks the status of the call: a background answer makes a calling part done, and a
// reported failure makes a done part an error. Text in stderr counts as a failure unless code is
// 0, so the row with exit code -1 fails for its stderr, not for its exit code.
test.each<[ToolCallPart['status'], string | undefined, string]>([
  ['preparing', undefined, 'calling'],
  ['calling', undefined, 'calling'],
  ['calling', '{"backgrounded":true}', 'done'],
  ['done', '{"exitCode":1,"stdout":"x"}', 'done'],
  ['done', '{"exitCode":-1,"stderr":"no shell"}', 'error'],
  ['done', '{"code":0,"stderr":"a warning"}', 'done'],
  ['done', '{"success":false}', 'error'],
  ['done', '{"error":{}}', 'error'],
  ['done', '{"valid":false,"errors":["x"]}', 'error'],
  ['done', 'null', 'done'],
  ['done', 'Error: plain text', 'done'],
  ['error', '{"path":"a.md"}', 'error'],
])('a call that is %s with %s is shown as %s', (status, result, shown) =>
  expect(getToolCardStatus({ type: 'tool_call', name: 'x', args: '', callId: '', status, result })).toBe(
    shown,
  ),
);

// Minutes are not turned into hours: 3600 seconds are 60 minutes and read 60:00.
test.each([
  [59, '59s'],
  [60, '1:00'],
  [125, '2:05'],
  [3600, '60:00'],
])('%i seconds read %s', (seconds, text) => expect(formatElapsed(seconds)).toBe(text));

// Numeric text is accepted, 900 is lowered to 600 and 0.5 raised to 1. A missing timeout or
// unreadable arguments give the maximum.
test.each([
  ['{"timeout":30}', 30],
  ['{"timeout":"45"}', 45],
  ['{}', 600],
  ['{"timeout":900}', 600],
  ['{"timeout":0.5}', 1],
  ['null', 600],
  ['{"tim', 600],
])('a command called with %s may run %i seconds', (args, seconds) =>
  expect(parseBashTimeout(args)).toBe(seconds),
);

test('of a long output the last thirty lines are shown', () => {
  const lines = (count: number) => Array.from({ length: count }, (_, index) => `${index}`).join('\n');
  expect(lastLines(lines(30))).toEqual({ text: lines(30), hidden: 0 });
  expect(lastLines(`${lines(30)}\n`)).toEqual({ text: `${lines(30).slice(2)}\n`, hidden: 1 });
});

// 1024 is the last size written in bytes; 1025 / 1024 rounds to 1.0.
test.each([
  [1024, '1024B'],
  [1025, '1.0KB'],
])('%i bytes read %s', (bytes, text) => expect(formatSize(bytes)).toBe(text));

// Without a content field the result comes back as it was, quotation marks included.
test.each([
  ['{"content":"# Note"}', '# Note'],
  [JSON.stringify('{"content":"# Note"}'), '# Note'],
  ['{"error":"gone"}', '{"error":"gone"}'],
  ['"just text"', '"just text"'],
  ['null', 'null'],
])('the note in %s is %s', (result, note) => expect(extractNoteContent(result)).toBe(note));

// A mailto address is a valid URL with an empty host, so it takes the same fallback as text that
// is no URL.
test.each([
  ['https://a.example.com/x?y', 'a.example.com'],
  ['mailto:me', 'mailto:me'],
  ['not an address', 'not an address'],
])('the host of %s is %s', (url, host) => expect(getHostname(url)).toBe(host));
