import { access } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

import { FAILURES, errorOf, isFailure } from '../../../shared/failures';
import { findProgram } from './find-program';
import { handOver } from './hand-over';
import { connectSessionBus } from './session-bus';

const FILE_MANAGER_TIMEOUT_MS = 5_000; // it may have to start first

/**
 * Opens a web page in the person's browser, or a mail link in their mail program. Any other kind of address could start
 * a program, so it is refused.
 */
export async function openExternal(url: string): Promise<void> {
  const address = new URL(url);
  if (address.protocol === 'mailto:') keepMailFields(address);
  else if (!/^https?:$/.test(address.protocol)) {
    throw errorOf(FAILURES.notToOpen, { name: address.protocol });
  }
  await open(address.href);
}

/** Removes the fields by which some mail programs attach any file of the person. */
function keepMailFields(address: URL): void {
  const fields = address.search.slice(1).split('&');
  address.search = fields.filter((field) => /^(to|cc|bcc|subject|body)=/i.test(field)).join('&');
}

/** Opens a file or folder with the program that the person has chosen for its kind. */
export async function openPath(path: string): Promise<void> {
  const target = resolve(path); // an absolute path can never be taken for an option
  await access(target);
  await open(target);
}

/** Shows a file or folder, selected, in the file manager. */
export async function showItemInFolder(path: string): Promise<void> {
  const item = resolve(path);
  await access(item);
  if (process.platform === 'darwin') {
    await handOver('open', ['-R', item]);
  } else if (process.platform === 'win32') {
    // Explorer has its own rules for quoting arguments, and exits with code 1 even on success.
    await handOver('explorer.exe', [`/select,"${item}"`], { verbatimArguments: true, ignoreExitCode: true });
  } else if (!(await showInFileManager(item))) {
    await open(dirname(item));
  }
}

/** `target` is a web address or an absolute path. */
async function open(target: string): Promise<void> {
  await handToOpener(target).catch((cause) => {
    throw isFailure(cause, FAILURES.noOpener) ? cause : errorOf(FAILURES.noProgram, undefined, { cause });
  });
}

async function handToOpener(target: string): Promise<void> {
  if (process.platform === 'darwin') return handOver('open', [target]);
  if (process.platform === 'win32') {
    const command = /^(https?|mailto):/.test(target) ? 'Start-Process -FilePath' : 'Invoke-Item -LiteralPath';
    return handOver(
      'powershell.exe',
      // Prevents command injection: the target is an environment variable, which PowerShell never reads as code.
      ['-NoProfile', '-NonInteractive', '-Command', `${command} $env:OPEN_TARGET -ErrorAction Stop`],
      { env: { OPEN_TARGET: target } },
    );
  }
  const opener = findProgram('xdg-open', 'gio');
  if (!opener) throw errorOf(FAILURES.noOpener);
  return handOver(opener, basename(opener) === 'gio' ? ['open', target] : [target]);
}

/** False when no file manager answers on the session bus, as on most small desktops. */
async function showInFileManager(item: string): Promise<boolean> {
  const bus = await connectSessionBus();
  if (!bus) return false;
  try {
    await bus.invoke(
      {
        destination: 'org.freedesktop.FileManager1',
        path: '/org/freedesktop/FileManager1',
        interface: 'org.freedesktop.FileManager1',
        member: 'ShowItems',
        signature: 'ass',
        body: [[pathToFileURL(item).href], ''],
      },
      { timeout: FILE_MANAGER_TIMEOUT_MS },
    );
    return true;
  } catch {
    return false;
  } finally {
    void bus.close();
  }
}
