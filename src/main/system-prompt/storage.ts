import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { readPlainFileSync, setAside, writeFileAtomicSync } from '../../platform/files';
import { isRecord, parseRecord } from '../../shared/values';
import { log } from '../logging/logger';
import { makeFolder } from '../vault/files/vault-folder';
import type { PromptCustomization } from './build-system-prompt';

export const STORAGE_FILENAME = 'system-prompt-custom.json';

const logger = log.scope('system-prompt');
const pathIn = (vaultPath: string) => join(vaultPath, '.marigrove', STORAGE_FILENAME);

/** The texts with which the person has replaced sections; none when the file is missing or cannot be read. */
export async function loadCustomization(vaultPath: string): Promise<PromptCustomization> {
  try {
    const path = pathIn(vaultPath);
    return existsSync(path) ? (parseCustomization(readPlainFileSync(path).toString('utf8')) ?? {}) : {};
  } catch (error) {
    logger.warn('Customized prompt texts cannot be read:', error);
    return {};
  }
}

export async function saveCustomization(
  vaultPath: string,
  customizations: PromptCustomization,
): Promise<void> {
  readForChange(vaultPath); // so that a damaged file is kept
  write(vaultPath, customizations);
}

export async function saveSectionCustomization(vaultPath: string, id: string, text: string): Promise<void> {
  write(vaultPath, { ...readForChange(vaultPath), [id]: text });
}

/** Returns false when there was no custom text. */
export async function resetSectionCustomization(vaultPath: string, id: string): Promise<boolean> {
  const { [id]: removed, ...others } = readForChange(vaultPath);
  if (removed === undefined) return false;
  write(vaultPath, others);
  return true;
}

function write(vaultPath: string, customizations: PromptCustomization): void {
  const path = pathIn(vaultPath);
  makeFolder(dirname(path), vaultPath);
  writeFileAtomicSync(path, JSON.stringify({ version: 1, customizations }, null, 2));
}

/** Throws when the file cannot be read; one with invalid content is renamed and kept. */
function readForChange(vaultPath: string): PromptCustomization {
  const path = pathIn(vaultPath);
  if (!existsSync(path)) return {};
  const customizations = parseCustomization(readPlainFileSync(path).toString('utf8'));
  if (!customizations) logger.error(`Customized prompt texts are damaged, kept as ${setAside(path)}`);
  return customizations ?? {};
}

function parseCustomization(text: string): PromptCustomization | undefined {
  const stored = parseRecord(text);
  const customizations = stored && (stored.customizations ?? {});
  const isText = (entry: [string, unknown]): entry is [string, string] => typeof entry[1] === 'string';
  return isRecord(customizations)
    ? Object.fromEntries(Object.entries(customizations).filter(isText))
    : undefined;
}
