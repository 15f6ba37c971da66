/*
 * Exercises the encrypted store on real files, with a new temporary folder for each test.
 * `openStore` reads the disk when it is called, so opening the folder again stands for a restart
 * of the program; between two openings the tests damage, replace or delete files. The number of
 * writes matters: the first creates no backup, and after a later one the backup holds the state
 * just before it.
 */
import {
  mkdtempSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, test, vi } from 'vitest';

import { openStore } from './open-store';

// Spying keeps the real functions, yet lets a test replace a single call of one of them.
vi.mock('node:fs', { spy: true });

const defaults = { settings: { theme: 'light', mcp: { servers: [] } }, other: '' };
const FILE = 'settings.enc';
const LAST_GOOD = 'settings.last-good.enc';
let folder: string;
/**
 * `folder` is read at each call, so these helpers follow a test that points it elsewhere.
 */
const open = (phrase?: string) => openStore(folder, defaults, phrase);
const path = (name: string) => join(folder, name);
const setAsideFiles = () => readdirSync(folder).filter((name) => name.includes('.damaged-'));

/** Changes one byte in the middle of a file. */
function damage(name: string) {
  const content = readFileSync(path(name));
  // Flipping the lowest bit is certain to change the byte, while the length of the file stays the
  // same.
  content.writeUInt8(content.readUInt8(content.length >> 1) ^ 1, content.length >> 1);
  writeFileSync(path(name), content);
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'store-'));
});

test('defaults stand in for missing root keys only, and values survive a reopening as they were read', () => {
  const store = open();
  expect(store.get('settings.theme')).toBe('light');
  // Opening alone writes nothing; the key and the settings file appear with the first `set`.
  expect(readdirSync(folder)).toEqual([]);

  // Replaces all of `settings`, so the default theme is gone afterwards. Conversion to JSON turns
  // undefined into null within a list, drops it as a property, and makes the date a text.
  store.set('settings', { tags: ['a', undefined], date: new Date(0), gone: undefined });
  // The missing levels `mcp` and `tools` are created on the way.
  store.set('settings.mcp.tools.x', false);

  const expected = {
    settings: { tags: ['a', null], date: '1970-01-01T00:00:00.000Z', mcp: { tools: { x: false } } },
    other: '',
  };
  // The store that wrote and a reopened one must agree, or values would change at a restart.
  for (const opened of [store, open()]) {
    expect({ settings: opened.get('settings'), other: opened.get('other') }).toEqual(expected);
    expect(opened.get('settings.mcp.tools.x')).toBe(false);
    expect(opened.get('settings.theme')).toBeUndefined();
  }
  store.set('settings.mcp', undefined);
  expect(open().get('settings.mcp')).toBeUndefined();
});

test('on Windows a virus scanner that looks at the backup keeps no setting from being saved', () => {
  const store = open();
  store.set('other', 'first');
  // Fails a single rename. Saving makes the backup before it writes the new file, so the backup is
  // hit, and an error that escaped from there would stop the save.
  vi.mocked(renameSync).mockImplementationOnce(() => {
    throw Object.assign(new Error('in use'), { code: 'EPERM' });
  });
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  try {
    store.set('other', 'second');
  } finally {
    // Runs even if the save throws, so that later tests do not see the platform as Windows.
    vi.resetAllMocks().restoreAllMocks();
  }
  expect(open().get('other')).toBe('second');
});

test('values are copied when they are read or written', () => {
  const store = open();
  const written = { servers: ['a'] };
  store.set('settings.mcp', written);
  // One change follows the write and the next one a read; neither may reach the stored value.
  written.servers.push('b');
  (store.get('settings.mcp') as typeof written).servers.push('c');
  expect(store.get('settings.mcp')).toEqual({ servers: ['a'] });
  expect(defaults.settings.mcp).toEqual({ servers: [] });
});

// The first three paths contain refused keys. The last one leads into a list, which can be
// replaced only as a whole.
test.each(['settings.__proto__.polluted', 'settings.constructor', 'prototype.x', 'settings.mcp.servers.0'])(
  '%s cannot be written',
  (key) => {
    const store = open();
    expect(() => store.set(key, true)).toThrow();
    expect(store.get(key)).toBeUndefined();
    expect({}).not.toHaveProperty('polluted');
  },
);

test('only the owner can read the files, and all settings are encrypted', () => {
  const store = open();
  store.set('settings.key', 'sk-secret');
  // The second write creates the backup, so that its mode and content are checked too.
  store.set('settings.key', 'sk-secret-2');
  const files = readdirSync(folder).sort();
  expect(files).toEqual([FILE, 'settings.key', LAST_GOOD]);
  for (const file of files) {
    // The mask removes the file type and leaves the permission bits.
    expect(statSync(path(file)).mode & 0o777).toBe(0o600);
    // Latin-1 maps each byte to one character, so binary content can be searched for the text.
    expect(readFileSync(path(file), 'latin1')).not.toContain('secret');
  }
});

test('a damaged file is kept aside and the last good copy serves, with the next start too', () => {
  const store = open();
  store.set('settings.theme', 'dark');
  // Now the backup holds 'dark' and the main file 'system', the value that the damage will lose.
  store.set('settings.theme', 'system');
  damage(FILE);

  const opened = open();
  expect(opened.get('settings.theme')).toBe('dark');
  expect(setAsideFiles()).toHaveLength(1);
  expect(opened.get('settings.unreadableSettingsFiles')).toEqual(setAsideFiles().map(path)); // a change is lost

  // The damaged file was moved away, so this start finds just the backup and has nothing more to
  // set aside.
  const again = open();
  expect(again.get('settings.theme')).toBe('dark');
  again.set('settings.theme', 'light');
  expect(open().get('settings.theme')).toBe('light');
});

test('when both copies are damaged, both are kept aside and the defaults serve', () => {
  const store = open();
  store.set('settings.theme', 'dark');
  store.set('settings.theme', 'system');
  // Two kinds of damage: a file cut off after 20 bytes and an empty one.
  writeFileSync(path(FILE), readFileSync(path(FILE)).subarray(0, 20));
  writeFileSync(path(LAST_GOOD), '');

  const opened = open();
  expect(opened.get('settings.theme')).toBe('light');
  expect(setAsideFiles()).toHaveLength(2);
  const named = opened.get('settings.unreadableSettingsFiles') as string[]; // for the window to tell
  expect(named.toSorted()).toEqual(setAsideFiles().map(path).toSorted());
});

test('the settings stay readable when one byte of the key file is damaged', () => {
  open().set('settings.theme', 'dark');
  // Replaces the first character and leaves the rest, which must be enough to open the settings.
  writeFileSync(path('settings.key'), `?${readFileSync(path('settings.key'), 'latin1').slice(1)}`);
  expect(open().get('settings.theme')).toBe('dark');
});

test('without a usable key the settings are kept aside, and new ones are stored under a new key', () => {
  open().set('settings.theme', 'dark');
  writeFileSync(path('settings.key'), 'no key');
  const store = open();
  expect(store.get('settings.theme')).toBe('light');
  store.set('settings.theme', 'system');
  expect(open().get('settings.theme')).toBe('system');
  // After a single write there was no backup, so the two are the settings file and the unusable
  // key file.
  expect(setAsideFiles()).toHaveLength(2);
});

test('a passphrase takes over, and without it the file is neither opened nor replaced', () => {
  open().set('settings.theme', 'dark');
  const phrase = 'a passphrase';
  // The key on disk still opens the file, so opening saves the values twice under the passphrase:
  // the first save makes the old file the backup, the second replaces that backup too.
  const store = open(phrase);
  expect(store.get('settings.theme')).toBe('dark');
  expect(() => open()).toThrow('locked with a passphrase'); // not even the backup opens with the key on disk
  store.set('settings.theme', 'system');
  expect(open(phrase).get('settings.theme')).toBe('system');

  expect(() => open()).toThrow('locked with a passphrase');
  expect(() => open('another one')).toThrow('locked with a passphrase');
  expect(open(phrase).get('settings.theme')).toBe('system');
  // Refused starts must not treat the locked file as damaged and move it away.
  expect(setAsideFiles()).toEqual([]);
  // The passphrase opens the backup, which shows that this file is damaged and not locked with
  // another one.
  writeFileSync(path('settings.enc'), 'damaged');
  expect(open(phrase).get('settings.theme')).toBe('dark'); // from the backup
  // Without the mark, the remaining backup is treated as unreadable and the defaults apply.
  rmSync(path('settings.locked'));
  expect(open().get('settings.theme')).toBe('light');
});

test('settings that were locked from the beginning wait for their passphrase, also without their mark', () => {
  open('a passphrase').set('settings.theme', 'dark');
  rmSync(path('settings.locked')); // as after a kill before it was written
  // The start without a passphrase is repeated, because the first refusal must not make the second
  // one succeed.
  for (const phrase of [undefined, undefined, 'another one']) {
    expect(() => open(phrase)).toThrow('locked with a passphrase');
  }
  expect(open('a passphrase').get('settings.theme')).toBe('dark');
  // The same deletion has another result here: after a start with the right passphrase, it means
  // beginning anew.
  rmSync(path('settings.locked')); // as somebody does who has forgotten the passphrase
  expect(open().get('settings.theme')).toBe('light');
});

test('what could not be stored is not read back, and storing works again once it can', () => {
  const store = open();
  store.set('settings.theme', 'dark');
  const circular: Record<string, unknown> = {};
  circular.self = circular;
  // The conversion to JSON throws before anything is saved.
  expect(() => store.set('settings.theme', circular)).toThrow();

  writeFileSync(path('blocked'), ''); // a file where the folder should be
  // `store` keeps the folder it was opened with; only `blocked` uses this one.
  folder = path('blocked/deeper');
  const blocked = open();
  expect(() => blocked.set('settings.theme', 'dark')).toThrow();
  // The value in memory changes after the file is written, so a failed write leaves the default
  // visible.
  expect(blocked.get('settings.theme')).toBe('light');
  expect(store.get('settings.theme')).toBe('dark');
});

test('temporary files of a killed write are removed, those of a running write are not', () => {
  open().set('settings.theme', 'dark');
  for (const name of ['old', 'new']) writeFileSync(path(`${FILE}.${name}.tmp`), 'half');
  // In seconds, as `utimesSync` expects, hence the division.
  const anHourAgo = Date.now() / 1000 - 3600;
  utimesSync(path(`${FILE}.old.tmp`), anHourAgo, anHourAgo);
  open();
  // Age decides: the recent file could belong to a write still going on in another process.
  expect(readdirSync(folder).filter((name) => name.endsWith('.tmp'))).toEqual([`${FILE}.new.tmp`]);
});
