/*
 * Answers the analytics request by reading the note files themselves, without asking the index.
 * Each path from the folder walk becomes one record, made from the text of the note and its file
 * times; nothing is kept between two scans.
 */
import { stat } from 'node:fs/promises';
import { join, posix } from 'node:path';

import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import type { VaultAnalyticsNote } from '../../../shared/types/notes';
import { handle } from '../../ipc/handle';
import { getVaultPath } from '../current-vault';
import { readEach, scanMarkdownFiles } from '../files/vault-walk';
import { countWords, parseFrontmatter } from '../notes/frontmatter';
import { creationTimeOf, toDateString } from '../notes/note-figures';
import { readNoteText } from '../notes/note-text';

export function registerAnalyticsHandlers(): void {
  handle(IPC_CHANNELS.ANALYTICS_SCAN_VAULT, scanVaultForAnalytics);
}

/** Statistics of every note, read from the files. */
export async function scanVaultForAnalytics(): Promise<VaultAnalyticsNote[]> {
  // Read once, so that all paths of a scan are joined to the same vault even if another one is set
  // while it waits.
  const vaultPath = getVaultPath();
  const notes = await readEach(await scanMarkdownFiles(vaultPath), async (path) => {
    const file = join(vaultPath, path);
    const { frontmatter, body } = parseFrontmatter(await readNoteText(file));
    const stats = await stat(file);
    // The topmost folder: "Projects/deep/a.md" gives "Projects", while "b.md" has no folder and
    // ends up as "root" below.
    const [level1 = ''] = path.split('/').slice(0, -1);
    return {
      path,
      name: posix.basename(path, '.md'),
      level1: level1 || 'root',
      tags: [frontmatter.tags ?? []].flat(),
      wordCount: countWords(body),
      createdAt: toDateString(creationTimeOf(stats)),
      modifiedAt: toDateString(stats.mtimeMs),
      outlinkCount: countOutlinks(body),
      backlinkCount: 0,
    };
  });
  // Drops the empty places that stand for notes without a result, so the list can be shorter than
  // the walk.
  return notes.flatMap((note) => note ?? []);
}

/**
 * Counts all wiki links, including duplicates and images. The second alternative of the regular expression skips an
 * unclosed "[[" in one step, to avoid quadratic time.
 */
export const countOutlinks = (text: string): number =>
  text.match(/\[\[[^\]]+\]\]|\[\[[^\]]*/g)?.filter((link) => link.endsWith(']]')).length ?? 0;
