/*
 * Connects the editor of the system prompt to the sections and to the texts stored for a vault.
 * Reading builds the prompt anew from the stored texts, while saving and resetting first wait for
 * bringBack and then touch the storage.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { bringBack } from '../guard/guard';
import { handle } from '../ipc/handle';
import { getVaultPath, requireVaultPath } from '../vault/current-vault';
import { buildSystemPrompt, getDefaultCustomization, getSectionMeta } from './build-system-prompt';
import { loadCustomization, resetSectionCustomization, saveSectionCustomization } from './storage';

export function registerSystemPromptHandlers(): void {
  handle(IPC_CHANNELS.SYSTEM_PROMPT_GET_META, getSectionMeta);
  handle(IPC_CHANNELS.SYSTEM_PROMPT_GET_SECTION, async (id) => {
    const vaultPath = getVaultPath();
    // Without an open vault there are no stored texts to load, so the answer is null and not the
    // default text.
    if (!vaultPath) return null;
    const { sections } = buildSystemPrompt(await loadCustomization(vaultPath));
    // Null stands both for an unknown id and for a section left out because its text is empty.
    return sections.find((section) => section.id === id)?.content ?? null;
  });
  handle(IPC_CHANNELS.SYSTEM_PROMPT_SAVE_SECTION, async (id, text) => {
    await bringBack(); // or the other texts would be lost that a running command has changed
    await saveSectionCustomization(requireVaultPath('Vault path not set'), id, text);
    return true;
  });
  handle(IPC_CHANNELS.SYSTEM_PROMPT_RESET_SECTION, async (id) => {
    // Has to finish before the reset, for the same reason as when saving.
    await bringBack();
    return resetSectionCustomization(requireVaultPath('Vault path not set'), id);
  });
  handle(IPC_CHANNELS.SYSTEM_PROMPT_GET_DEFAULTS, getDefaultCustomization);
}
