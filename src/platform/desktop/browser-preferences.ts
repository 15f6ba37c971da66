import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { isRecord, tryTo } from '../../shared/values';
import { readUtf8Sync } from '../files';

/** Loading from this computer and from the home network, by the names in the browser's preferences. */
const PERMISSIONS = ['loopback_network', 'local_network', 'local_network_access'];
const ALLOW = 1;
/** What the browser would do by itself, by section and name in its preferences. */
const HABITS = [
  // A small window after each download, which would cover the first buttons of the page.
  { section: 'download_bubble', name: 'partial_view_enabled', value: false },
  // The offer to translate the page covers the same buttons, and would send conversations away.
  { section: 'translate', name: 'enabled', value: false },
  // A history. It would hold the titles of conversations, also of deleted ones.
  { section: 'history', name: 'saving_disabled', value: true },
];

/**
 * Sets what neither a flag nor a page can. Pages of this origin load images from this computer and the home network without a
 * question, which would name an address that nobody knows: the same permission given over the DevTools protocol would also
 * hold for web pages in frames. Call it before the browser runs.
 */
export function setPreferences(profile: string, origin: string): void {
  const folder = join(profile, 'Default');
  const file = join(folder, 'Preferences');
  const stored = tryTo(() => JSON.parse(readUtf8Sync(file)) as unknown);
  const preferences = isRecord(stored) ? stored : {};
  const exceptions = recordIn(recordIn(recordIn(preferences, 'profile'), 'content_settings'), 'exceptions');
  const site = `${origin}:80,*`;
  const missing = PERMISSIONS.map((name) => recordIn(exceptions, name)).filter((sites) => {
    const { setting } = recordIn(sites, site);
    return setting !== ALLOW;
  });
  const others = HABITS.filter(({ section, name, value }) => recordIn(preferences, section)[name] !== value);
  if (missing.length === 0 && others.length === 0) return;
  for (const sites of missing) sites[site] = { setting: ALLOW };
  for (const { section, name, value } of others) recordIn(preferences, section)[name] = value;
  for (const name of ['History-journal', 'History']) tryTo(() => rmSync(join(folder, name)));
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify(preferences), { mode: 0o600 });
}

/** The record under this key, which is added when it is missing. */
function recordIn(parent: Record<string, unknown>, key: string): Record<string, unknown> {
  const value = parent[key];
  if (isRecord(value)) return value;
  return (parent[key] = {}) as Record<string, unknown>;
}
