/*
 * Types for a list of search providers and the answer to a preset skill reset.
 */
import type { SearchProviderConfig } from './settings';
import type { PresetSyncResult } from './skills';

export interface SearchProviderList {
  providers: SearchProviderConfig[];
  defaultProviderId: string;
  /** By preset id, and one for "custom". */
  descriptions: Record<string, string>;
}

/**
 * Checking `success` narrows nothing: the sync fields stay optional either way.
 */
export type PresetSkillReset = { success: boolean; message: string } & Partial<PresetSyncResult>;
