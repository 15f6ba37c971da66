import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { readUtf8Sync, writeFileAtomicSync } from '../../../platform/files';
import { tryTo } from '../../../shared/values';
import { askGit } from './ask-git';

/** Lets a pull or another commit bring these files, which git refuses where they lie already. */
const ITSELF = `/.gitignore
/.gitattributes
`;

/** Names are exact, because skills have files of their own there, also databases. */
const ONLY_HERE = `/analytics.db*
/memory.db*
/background-tasks/
/channels/
/folders.json.lock*
/system-prompt-custom.json.lock*
/memories/store.json*
*.????????-????-????-????-????????????.tmp
`;

/** For `.marigrove`: skills, generated pictures and recordings travel with the notes. */
const IGNORED = `# Marigrove's own records stay on this computer. To have them in git, delete the lines of the second part.
${ITSELF}${ONLY_HERE}/backups/
/tool-results/

/sessions/
/canvas/
/tts-providers/
/deletions/
/folders*.json*
/system-prompt-custom*.json*
`;

const MADE_HERE =
  '# Made anew on each computer, or valid there alone. Everything else belongs to the vault.\n';
/** The same for a vault that has its conversations in git, where they belonged before. */
const IGNORED_BESIDE_CONVERSATIONS = `${MADE_HERE}${ITSELF}${ONLY_HERE}`;

const ATTRIBUTES = `# Conversations only grow: a merge takes the lines of both sides, and Marigrove puts them in order.
/sessions/*.jsonl merge=union
# Two computers may make a backup of the same name in the same second.
/backups/** merge=union
`;

/**
 * Lets a vault lie in git: the program's records stay out of it, unless its conversations are in the commits already. Then git
 * would write older ones over them at the next look at an older commit. A file that a person has written stays.
 */
export function prepareForGit(vaultPath: string): void {
  const folder = join(vaultPath, '.marigrove');
  const attributes = join(folder, '.gitattributes');
  if (!existsSync(attributes)) writeFileAtomicSync(attributes, ATTRIBUTES);
  const ignoring = join(folder, '.gitignore');
  const written = existsSync(ignoring) ? readUtf8Sync(ignoring) : undefined;
  const isFormer =
    written?.replace('/memories/*.lock*', '/memories/store.json*') === `${MADE_HERE}${ONLY_HERE}`;
  if (written !== undefined && !isFormer) return;
  const isCommitted = (name: string) => Boolean(tryTo(() => askGit(folder, ['ls-files', '--', name])));
  if (!isCommitted('sessions') && !isCommitted('.gitignore')) writeFileAtomicSync(ignoring, IGNORED);
  else if (written === undefined) writeFileAtomicSync(ignoring, IGNORED_BESIDE_CONVERSATIONS);
}

/** Two computers may have written the same memory: such notes differ in dates alone. */
const JOINED = '*.md merge=union\n';

/** Lets git join the notes of the memory folder, and keeps generated ones out of it, at which each pull would stop. */
export function prepareMemoryFolderForGit(folder: string, generated: readonly string[]): void {
  const ignoring = join(folder, '.gitignore');
  if (!existsSync(ignoring)) {
    const names = generated.map((name) => `/${name}\n`).join('');
    writeFileAtomicSync(ignoring, `# Made anew on each computer.\n${ITSELF}${names}`);
  }
  const attributes = join(folder, '.gitattributes');
  const written = existsSync(attributes) ? readUtf8Sync(attributes) : '';
  if (!written.includes(JOINED)) writeFileAtomicSync(attributes, JOINED + written);
}
