import { expect, test, vi } from 'vitest';

vi.mock('node:path', async (importOriginal) => (await importOriginal<typeof import('node:path')>()).win32);

test.each([
  ['C:\\Notes\\Plans\\a.md', 'Plans/a.md'],
  ['D:\\Settings\\drafts.json', 'D:\\Settings\\drafts.json'], // another drive, which is no part of the vault
  ['C:\\Users\\Ada\\settings.json', 'C:\\Users\\Ada\\settings.json'],
])('on Windows %s is called %s', async (path, name) => {
  const { pathForTools } = await import('./vault-path');
  expect(pathForTools('C:\\Notes', path)).toBe(name);
});
