/*
 * Starts a separate Node process that writes, edits and moves one note without end, kills it at a
 * random moment, and checks that the note then lies at exactly one of its two places with its
 * whole text. The functions under test are bundled first, so that the child can import them as one
 * module. The rounds share one vault: each writer goes on from what the killed one left.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { bundleForNode } from '../../../../tests/support/bundle-for-node';

const WRITER = `
  import { writeSync } from 'node:fs';
  const [module, vault] = process.argv.slice(1);
  const { moveFile, readFileContent, setVaultPath, updateFrontmatter, writeVaultFile } = await import(module);
  setVaultPath(vault);
  let [here, there] = ['n.md', 'moved/n.md'];
  if ((await readFileContent(here)).error) [here, there] = [there, here];
  for (let n = 1; ; n++) {
    await writeVaultFile(here, '---\\nkind: note\\n---\\n' + 'x'.repeat(3_000_000) + 'end');
    await updateFrontmatter(here, { n });
    await moveFile(here, there);
    [here, there] = [there, here];
    writeSync(1, '.');
  }`;

const folder = mkdtempSync(join(tmpdir(), 'killed-'));
const entry = join(folder, 'entry.ts');
const parts = ['note-files', 'update-frontmatter', '../current-vault'];
writeFileSync(entry, parts.map((part) => `export * from '${join(import.meta.dirname, part)}';`).join('\n'));
const module = await bundleForNode(entry);

test('a note whose writer is killed is there once, and whole', async () => {
  const vault = join(folder, 'vault');
  mkdirSync(vault);
  for (let round = 0; round < 6; round++) {
    const args = ['--input-type=module', '-e', WRITER, module, vault];
    const writer = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
    // The first dot follows a whole cycle, so a note exists by now.
    await once(writer.stdout, 'data');
    await setTimeout(Math.random() * 20);
    writer.kill('SIGKILL');
    await once(writer, 'close');

    const found = ['n.md', 'moved/n.md'].map((path) => join(vault, path)).filter((path) => existsSync(path));
    expect(found).toHaveLength(1);
    // The `n` line is optional, because the kill may fall between the write and the update.
    expect(readFileSync(found[0] ?? '', 'utf8')).toMatch(/^---\nkind: note\n(?:n: \d+\n)?---\nx+end$/);
  }
  rmSync(folder, { recursive: true, force: true });
}, 180_000);
