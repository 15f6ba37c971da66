/** Unsaved texts by section id. */
export type SectionDrafts = Map<string, string>;

const draftsByVault = new Map<string, SectionDrafts>();

/**
 * The unsaved texts of a vault's prompt sections. They are kept outside React, because the view is unmounted without a
 * question when the person chooses another one.
 */
export function getSectionDrafts(vaultPath: string): SectionDrafts {
  const drafts = draftsByVault.get(vaultPath) ?? new Map<string, string>();
  draftsByVault.set(vaultPath, drafts);
  return drafts;
}
