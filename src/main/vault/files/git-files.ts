import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { writeFileAtomicSync } from '../../../platform/files';

/** Paths are relative to `.marigrove`. Names are exact, because skills have files of their own there, also databases. */
const FILES = {
  '.gitignore': `# Made anew on each computer, or valid there alone. Everything else belongs to the vault.
/analytics.db*
/memory.db*
/background-tasks/
/channels/
/folders.json.lock*
/system-prompt-custom.json.lock*
/memories/store.json*
*.????????-????-????-????-????????????.tmp
`,
  '.gitattributes': `# Conversations only grow: a merge takes the lines of both sides, and Marigrove puts them in order.
/sessions/*.jsonl merge=union
# Two computers may make a backup of the same name in the same second.
/backups/** merge=union
`,
};

/**
 * Lets a vault lie in git: databases would conflict at each pull, and so would conversations that have gone on on two
 * computers. A file that exists belongs to the person.
 */
export function prepareForGit(vaultPath: string): void {
  for (const [name, text] of Object.entries(FILES)) {
    const path = join(vaultPath, '.marigrove', name);
    if (!existsSync(path)) writeFileAtomicSync(path, text);
  }
}
