/*
 * Checks the logger through the real log file: what a line contains, which secrets are masked, and
 * what happens with huge texts, full files and values that cannot be shown. Lines pass from `log`
 * through redaction to the file, which the tests then read back. Because they share that one file,
 * its folder is removed before each test.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import { appFolders } from '../app-folders';
import { ensureLogFileUtf8Bom } from './log-file';
import { createLog, log } from './logger';
import { redactText } from './redact';

const folder = appFolders().logs;
const file = join(folder, 'main.log');
const older = join(folder, 'main.old.log');
/**
 * With 20 characters, it is long enough for each redaction rule; the strictest asks for 16 after
 * "sk-".
 */
const key20 = 'abcdefghij0123456789';

beforeEach(() => rmSync(folder, { recursive: true, force: true }));

// Pairs around the minimum lengths: ten characters after "sk-" stay, and a bearer token is hidden
// from eight characters on, not with seven.
test.each([
  [`key sk-${key20}.`, 'key sk-***.'],
  ['key sk-abcdefghij.', 'key sk-abcdefghij.'],
  [`sk-lf-${key20} pk-lf-${key20}`, 'sk-lf-*** pk-lf-***'],
  ['bearer abcdefgh', 'Bearer ***'],
  ['Bearer abcdefg', 'Bearer abcdefg'],
  [`{"api_key": "${key20}"}`, '{"api_key": "***"}'],
  [`https://x.test/?q=1&apikey=${key20}&r=2`, 'https://x.test/?q=1&apikey=***&r=2'],
])('%j is logged as %j', (text, redacted) => expect(redactText(text)).toBe(redacted));

test('a line carries time, level, scope and every value, and no secret of any of them', () => {
  const failure = new Error('The endpoint refused', {
    cause: new Error(`GET https://x.test/?api_key=${key20} failed`),
  });

  log.scope('mcp').error('Init failed:', failure, { apiKey: key20, tries: 3 });
  // Name and key are separate values here. They are only recognised because the values are joined
  // before redaction.
  log.scope('mcp').warn('Using apiKey', key20);
  log.info('Ready');

  const text = readFileSync(file, 'utf8');
  expect(text).toMatch(
    /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d \[error\] mcp - Init failed: Error: The endpoint refused\n/,
  );
  expect(text).toMatch(/ at .*logger\.test\.ts/);
  expect(text).toContain('GET https://x.test/?api_key=*** failed');
  expect(text).toContain("{ apiKey: '***', tries: 3 }");
  expect(text).toContain(' [warn] mcp - Using apiKey ***\n');
  // Without a scope the name is empty, which leaves two spaces before the dash.
  expect(text).toMatch(/ \[info\] {2}- Ready\n$/);
  expect(text).not.toContain(key20);
});

test('each target takes the lines from its own level on', () => {
  const taken: string[] = [];
  const { error, info, debug } = createLog([
    { from: 'info', write: (line) => taken.push(`file ${line.split(' - ')[1]}`) },
    { from: 'warn', write: (line) => taken.push(`console ${line.split(' - ')[1]}`) },
  ]);
  debug('a');
  info('b');
  error('c');
  expect(taken).toEqual(['file b', 'file c', 'console c']);
});

test('no line throws, whatever it is given and wherever it should go', () => {
  const circular: Record<string, unknown> = {};
  circular.self = circular;
  const hostile = Object.defineProperty(new Error('x'), 'stack', {
    get: () => {
      throw new Error('no stack');
    },
  });
  mkdirSync(file, { recursive: true }); // nothing can be appended to a folder

  // Joining a symbol to a string or writing a BigInt as JSON would throw, so this also guards the
  // way values are rendered.
  expect(() => log.error('Odd', circular, hostile, undefined, Symbol('s'), 10n)).not.toThrow();
});

test('a huge text is cut, and not inside a key', () => {
  // The key starts at character 99,994, so a cut at exactly 100,000 would leave "sk-" with six
  // characters, too few for redaction. The cut moves back to the space before it.
  log.info(`${'word '.repeat(19_998)} sk-${key20}${'x'.repeat(1e6)}`);

  const text = readFileSync(file, 'utf8');
  expect(text).not.toContain('sk-');
  expect(text).toMatch(/word {2}… \(1100014 characters\)\n$/);
});

test('the file stays under its cap and one older file is kept', () => {
  const cap = 5 * 1024 * 1024;
  mkdirSync(folder, { recursive: true });
  writeFileSync(older, 'oldest');
  writeFileSync(file, Buffer.alloc(cap - 100, 'x'));

  // The line has 91 characters with its line break, which would fit into the 100 free bytes, but
  // it takes 211 bytes. Counting characters would therefore exceed the cap.
  log.info('笔记'.repeat(30)); // more bytes than characters

  expect(statSync(older).size).toBe(cap - 100);
  expect(readFileSync(file, 'utf8')).toContain('笔记');
  expect(statSync(file).size).toBeLessThan(300);
});

test('on Windows alone the file gets its byte-order mark, once', () => {
  ensureLogFileUtf8Bom('win32');
  expect(existsSync(file)).toBe(false);

  log.info('笔记');
  const plain = readFileSync(file);
  ensureLogFileUtf8Bom('linux');
  expect(readFileSync(file)).toEqual(plain);

  ensureLogFileUtf8Bom('win32');
  // The second call finds the mark and must not add another.
  ensureLogFileUtf8Bom('win32');
  expect(readFileSync(file, 'utf8')).toBe(`\uFEFF${plain.toString()}`);
});
