import { afterAll, expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { setVaultPath } from '../vault/current-vault';
import { closeVaultIndexer, initVaultIndexer } from '../vault/open-index';
import { queryVaultDbTool } from './query-vault-db-tool';

afterAll(closeVaultIndexer);

async function ask(params: Record<string, unknown>) {
  const { content } = await queryVaultDbTool.execute('call', params);
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}

test('a model reads the index with as many rows as it asks for, and no more than 200', async () => {
  expect(await ask({ sql: 'SELECT 1' })).toEqual({ error: 'Database not initialized' });
  setVaultPath(makeVault(Object.fromEntries(Array.from({ length: 250 }, (_, n) => [`${n}.md`, '']))));
  await initVaultIndexer();

  const sql = 'select path from notes;';
  const limits = [undefined, null, 0, -5, 'all', 3, '7', 500];
  const counts = await Promise.all(limits.map(async (limit) => (await ask({ sql, limit })).rowCount));
  expect(counts).toEqual([50, 50, 50, 50, 50, 3, 7, 200]);
  expect(await ask({ sql: 'SELECT COUNT(*) AS notes FROM notes LIMIT 1000' })).toEqual({
    rows: [{ notes: 250 }],
    rowCount: 1,
  });
  await expect(ask({ sql: 'WITH a AS (SELECT 1) SELECT * FROM a' })).rejects.toThrow('Only SELECT queries');
});

test('the queries that the model is shown find the notes linked nowhere, and the broken links', async () => {
  await closeVaultIndexer();
  const files = {
    'a.md': '[[beta]] [[c/gamma]] [[gone]] ![[c/pic.png]] [p](c/pic.png)',
    'c/beta.md': '',
    'c/gamma.md': '',
    'alone.md': '',
    'c/pic.png': '',
  };
  setVaultPath(makeVault(files));
  await initVaultIndexer();
  const example = (name: string) => {
    const [, sql] = new RegExp(`${name}: (SELECT .*)`).exec(queryVaultDbTool.description) ?? [];
    return ask({ sql });
  };
  expect((await example('Notes linked nowhere')).rows).toEqual([{ path: 'alone.md' }]);
  expect((await example('Broken links')).rows).toEqual([{ source: 'a.md', target: 'gone.md' }]);
});
