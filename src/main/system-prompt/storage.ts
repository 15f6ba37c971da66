/*
 * Keeps the prompt texts of a vault by section id in one JSON file, which may have several
 * versions to be merged. Reading and writing share the description from `fileIn`, and saves and
 * resets go through `change`, which applies a function to the stored texts. Loading answers a
 * failure with no texts, while saving and resetting let the error out.
 */
import { dirname, join } from 'node:path';

import { changeSharedJson, readSharedJson, type SharedJson } from '../../platform/files';
import { isRecord, parseRecord } from '../../shared/values';
import { log } from '../logging/logger';
import { makeFolder } from '../vault/files/vault-folder';
import type { PromptCustomization } from './build-system-prompt';

export const STORAGE_FILENAME = 'system-prompt-custom.json';

const logger = log.scope('system-prompt');

interface Stored {
  version: 1;
  customizations: PromptCustomization;
}

/**
 * The merge assigns the versions in reverse, so the first one is written last and wins:
 * `{identity: 'here'}` before `{identity: 'there', language: 'Latin'}` gives 'here' and 'Latin'.
 */
const fileIn = (vaultPath: string): SharedJson<Stored> => ({
  path: join(vaultPath, '.marigrove', STORAGE_FILENAME),
  parse(text) {
    const stored = parseRecord(text);
    // A record without customizations counts as empty, not as damaged.
    const customizations = stored && (stored.customizations ?? {});
    const isText = (entry: [string, unknown]): entry is [string, string] => typeof entry[1] === 'string';
    return isRecord(customizations)
      ? { version: 1, customizations: Object.fromEntries(Object.entries(customizations).filter(isText)) }
      : undefined;
  },
  /** Of two texts for one section, that of the file itself counts. */
  merge: (versions) => ({
    version: 1,
    customizations: Object.assign({}, ...versions.toReversed().map(({ customizations }) => customizations)),
  }),
});

/** The texts with which the person has replaced sections; none when the file is missing or cannot be read. */
export async function loadCustomization(vaultPath: string): Promise<PromptCustomization> {
  try {
    return readSharedJson(fileIn(vaultPath)).customizations;
  } catch (error) {
    logger.warn('Customized prompt texts cannot be read:', error);
    return {};
  }
}

/**
 * Replaces the whole set: a section that is missing from the argument loses its text.
 */
export const saveCustomization = async (
  vaultPath: string,
  customizations: PromptCustomization,
): Promise<void> => change(vaultPath, () => customizations);

export const saveSectionCustomization = async (vaultPath: string, id: string, text: string): Promise<void> =>
  change(vaultPath, (customizations) => ({ ...customizations, [id]: text }));

/** Returns false when there was no custom text. */
export async function resetSectionCustomization(vaultPath: string, id: string): Promise<boolean> {
  // Compared with undefined, because an empty string is a custom text as well.
  if (readSharedJson(fileIn(vaultPath)).customizations[id] === undefined) return false;
  change(vaultPath, ({ [id]: _removed, ...others }) => others);
  return true;
}

/**
 * Runs without an await, so no other call in this process can come between reading the texts and
 * writing them.
 */
function change(
  vaultPath: string,
  apply: (customizations: PromptCustomization) => PromptCustomization,
): void {
  const file = fileIn(vaultPath);
  makeFolder(dirname(file.path), vaultPath);
  const kept = changeSharedJson(file, ({ version, customizations }) => ({
    version,
    customizations: apply(customizations),
  }));
  if (kept.length > 0) logger.warn('Other or damaged versions of the prompt texts are kept as', kept);
}
