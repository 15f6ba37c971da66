import { localDay, timeZone, weekdayOf } from '../local-day';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { describePinnedMemories } from '../system-prompt/sections/memory-pinned';
import { getVaultPath } from '../vault/current-vault';

interface Surroundings {
  session?: MarigroveSessionManager;
  /** Nobody is at the window, as in a task at night. */
  isUnattended?: boolean;
}

/** What a sub-agent has to know beside its task. The same for all of a batch, so that endpoints can use their prompt cache. */
export function describeSurroundings({ session, isUnattended }: Surroundings): string {
  const vaultPath = getVaultPath();
  const shellFolder = session?.getShellFolder();
  const place = [
    `Today is ${localDay()}, ${weekdayOf(new Date())} (${timeZone()}).`,
    vaultPath && `The vault is ${vaultPath}.`,
    shellFolder && shellFolder !== vaultPath && `Your commands run in ${shellFolder}.`,
  ];
  const rules = [
    'Nobody replies to what you write. Where something is left open, choose what is reasonable and can be undone, and say so in your report. Name each file that you have made or changed.',
    isUnattended && 'Nobody is at the computer, so no question will be answered.',
  ];
  return [place, [describePinnedMemories()], rules]
    .map((lines) => lines.filter(Boolean).join(' '))
    .filter(Boolean)
    .join('\n\n');
}
