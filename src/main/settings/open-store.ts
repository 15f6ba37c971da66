import { copyFileSync, existsSync, linkSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { removeLeftovers, replaceFileSync, setAside, writeFileAtomicSync } from '../../platform/files';
import { isRecord, tryTo } from '../../shared/values';
import { log } from '../logging/logger';
import { decrypt, encrypt } from './sealed-text';
import { createStoreKey, isLocked, markAsLocked, markOldLock, readStoreKeys } from './store-key';

const logger = log.scope('config-store');
const REFUSED_KEYS = new Set(['__proto__', 'constructor', 'prototype']);

const UNREADABLE_FILES = 'settings.unreadableSettingsFiles';

type Values = Record<string, unknown>;

/** Values are addressed by dotted paths, such as "settings.goal". */
export interface Store {
  /** A copy of what is stored there, or undefined. */
  get(path: string): unknown;
  /** Durable when it returns. Storing undefined removes the value. */
  set(path: string, value: unknown): void;
}

/**
 * Settings in one encrypted file, which is cached in memory and written completely at each change. The previous file is
 * kept as a backup, for when the newer one cannot be read. Defaults apply only to missing root keys.
 */
export function openStore(folder: string, defaults: Values, phrase?: string): Store {
  const file = join(folder, 'settings.enc');
  const lastGood = join(folder, 'settings.last-good.enc');
  const keys = readStoreKeys(folder, phrase);
  removeLeftovers(file);
  const phraseKeys = phrase ? keys.slice(0, 1) : [];
  if (existsSync(file) && !canOpen(file, keys)) markOldLock(folder);
  if (isLocked(folder)) requireKey([file, lastGood], { keys, phraseKeys }, folder);
  const unreadable: string[] = [];
  const stored = read(file, keys, unreadable) ?? read(lastGood, keys, unreadable);
  let values: Values = { ...defaults, ...stored };
  // The window tells the person: the backup lacks the last change, and without it all providers and keys are gone.
  if (phrase && stored) markAsLocked(folder);
  if (unreadable.length > 0) values = withValue(values, UNREADABLE_FILES.split('.'), unreadable);

  function save(next: Values) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const key = keys[0] ?? createStoreKey(folder);
    keys[0] = key;
    const encrypted = encrypt(JSON.stringify(next), key);
    if (existsSync(file)) backUp(lastGood, file);
    writeFileAtomicSync(file, encrypted, { mode: 0o600 });
    if (phrase) markAsLocked(folder);
    values = next; // only now: what could not be stored must not be read back
  }

  // A new passphrase: the key on disk must not open the backup either.
  const hasOldKey = phrase && [file, lastGood].some((path) => existsSync(path) && !canOpen(path, phraseKeys));
  if (hasOldKey && stored && unreadable.length === 0) {
    for (let copy = 0; copy < 2; copy++) tryTo(() => save(values));
  }

  return {
    get(path) {
      let value: unknown = values;
      for (const key of path.split('.')) {
        if (typeof value !== 'object' || value === null || !Object.hasOwn(value, key)) return undefined;
        value = (value as Values)[key];
      }
      return structuredClone(value);
    },
    set(path, value) {
      const pathKeys = path.split('.');
      if (pathKeys.some((key) => REFUSED_KEYS.has(key))) throw new Error(`"${path}" cannot be stored`);
      save(withValue(values, pathKeys, toPlainJson(value)));
    },
  };
}

/** The settings stay as they are until the program is started with their passphrase. */
export class SettingsLocked extends Error {}

/**
 * Without its passphrase a file looks like a damaged one, and would be replaced by an older one or by empty settings. It is
 * damaged when the passphrase opens its backup.
 */
function requireKey(
  files: string[],
  { keys, phraseKeys }: { keys: Buffer[]; phraseKeys: Buffer[] },
  folder: string,
): void {
  const [newest, ...older] = files.filter((path) => existsSync(path));
  if (!newest || canOpen(newest, keys) || older.some((path) => canOpen(path, phraseKeys))) return;
  throw new SettingsLocked(
    'The settings are locked with a passphrase, and this start has none or another one. Nothing was changed. ' +
      'Start again with the right MARIGROVE_SETTINGS_KEY. ' +
      `To begin with empty settings instead, delete "settings.locked" in ${folder}.`,
  );
}

const canOpen = (path: string, keys: Buffer[]): boolean =>
  tryTo(() => open(readFileSync(path), keys)) !== undefined;

/** Converts a value to plain JSON, so that it is the same before and after a restart. */
function toPlainJson(value: unknown): unknown {
  const text: string | undefined = JSON.stringify(value);
  return text === undefined ? undefined : JSON.parse(text);
}

function withValue(values: unknown, [key = '', ...rest]: string[], value: unknown): Values {
  if (Array.isArray(values)) throw new Error('A list is stored whole, not member by member');
  const changed: Values = isRecord(values) ? { ...values } : {};
  if (rest.length > 0) changed[key] = withValue(changed[key], rest, value);
  else if (value === undefined) delete changed[key];
  else changed[key] = value;
  return changed;
}

function read(path: string, keys: Buffer[], unreadable: string[]): Values | undefined {
  if (!existsSync(path)) return undefined;
  try {
    return open(readFileSync(path), keys);
  } catch (error) {
    const kept = setAside(path);
    unreadable.push(kept);
    logger.error(`Settings file cannot be read, kept as ${kept}:`, error);
    return undefined;
  }
}

function open(encrypted: Buffer, keys: Buffer[]): Values {
  let failure: unknown = new Error('There is no key for it');
  for (const key of keys) {
    try {
      return JSON.parse(decrypt(encrypted, key));
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

/** Backs up a file by a hard link, which is faster than a copy; file systems without hard links get a copy. */
function backUp(path: string, file: string): void {
  const temporary = `${path}.tmp`;
  rmSync(temporary, { force: true });
  try {
    linkSync(file, temporary);
  } catch {
    copyFileSync(file, temporary);
  }
  replaceFileSync(temporary, path);
  rmSync(temporary, { force: true }); // `rename` leaves it if both are links to the same file
}
