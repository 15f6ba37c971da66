import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { readUtf8Sync, writeFileAtomicSync } from '../../../platform/files';

/** Lets a pull or another commit bring these files, which git refuses where they lie already. */
const ITSELF = `/.gitignore
/.gitattributes
`;

/**
 * For `.marigrove`: skills, generated pictures and recordings travel with the notes. Names are exact, because skills have files
 * of their own there, also databases.
 */
const IGNORED = `# Marigrove's own records stay on this computer.
${ITSELF}/analytics.db*
/memory.db*
/background-tasks/
/backups/
/canvas/
/channels/
/sessions/
/tool-results/
/tts-providers/
/folders*.json*
/system-prompt-custom*.json*
/memories/store.json*
*.????????-????-????-????-????????????.tmp
`;

/** Lets a vault lie in git: the program's records stay out of it. A file that is there already stays as it is. */
export function prepareForGit(vaultPath: string): void {
  const ignoring = join(vaultPath, '.marigrove', '.gitignore');
  if (!existsSync(ignoring)) writeFileAtomicSync(ignoring, IGNORED);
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
