import {
  appendFileSync,
  chmodSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';

import { tryTo } from '../../shared/values';
import { appFolders } from '../app-folders';

const MAX_BYTES = 5 * 1024 * 1024;
const UTF8_BOM = Buffer.from([0xef, 0xbb, 0xbf]);

/** The log whose permissions are set: it may quote notes and answers, so only its owner may read it. */
let privatePath = '';

const logFilePath = () => join(appFolders().logs, 'main.log');

/** Appends a line to the log file. Log rotation: a full file is renamed, and replaces the one older file. */
export function appendToLogFile(line: string, path = logFilePath()): void {
  const size = statSync(path, { throwIfNoEntry: false })?.size;
  if (size === undefined) mkdirSync(dirname(path), { recursive: true });
  else if (size + Buffer.byteLength(line) + 1 > MAX_BYTES)
    renameSync(path, path.replace(/\.log$/, '.old.log'));
  appendFileSync(path, `${line}\n`, { mode: 0o600 });
  if (path !== privatePath) tryTo(() => chmodSync((privatePath = path), 0o600)); // a file made by another program may be readable for others
}

/** Adds a byte order mark (BOM), without which editors on Windows may open the log in the system's legacy encoding. */
export function ensureLogFileUtf8Bom(platform = process.platform): void {
  if (platform !== 'win32') return;
  const path = logFilePath();
  try {
    if (!existsSync(path)) return;
    const content = readFileSync(path);
    if (!content.subarray(0, 3).equals(UTF8_BOM)) writeFileSync(path, Buffer.concat([UTF8_BOM, content]));
  } catch {
    // The log stays readable without the mark.
  }
}
