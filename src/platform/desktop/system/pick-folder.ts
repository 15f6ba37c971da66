import { execFile, type ChildProcess } from 'node:child_process';
import { homedir } from 'node:os';

import { findProgram } from './find-program';
import { utf8Locale } from './utf8-locale';

let openDialog: ChildProcess | undefined;

/**
 * Lets the person choose a folder in the system's own dialog. Answers null when they cancel, and undefined when this
 * machine cannot show such a dialog: offer them `listFolders` then.
 */
export async function pickFolder(title = 'Choose a folder'): Promise<string | null | undefined> {
  for (const [program, args] of dialogPrograms(title)) {
    const answer = await ask(program, args, title);
    if (answer !== undefined) return answer;
  }
  return undefined;
}

function dialogPrograms(title: string): [program: string, args: string[]][] {
  if (process.platform === 'darwin') {
    const choose = 'POSIX path of (choose folder with prompt (item 1 of argv))';
    return [['osascript', ['-e', 'on run argv', '-e', choose, '-e', 'end run', title]]];
  }
  if (process.platform === 'win32') {
    return [['powershell.exe', ['-NoProfile', '-STA', '-Command', WINDOWS_DIALOG]]];
  }
  if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return [];
  const home = homedir();
  const programs: [string | undefined, string[]][] = [
    [findProgram('zenity'), ['--file-selection', '--directory', `--title=${title}`, `--filename=${home}/`]],
    [findProgram('kdialog'), ['--title', title, '--getexistingdirectory', home]],
  ];
  return programs.flatMap(([program, args]) => (program ? [[program, args]] : []));
}

/** Prevents command injection: the title is an environment variable, which is never read as code. */
const WINDOWS_DIALOG = `
  Add-Type -AssemblyName System.Windows.Forms
  [Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
  $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
  $dialog.Description = $env:DIALOG_TITLE
  $front = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
  if ($dialog.ShowDialog($front) -eq 'OK') { [Console]::Out.WriteLine($dialog.SelectedPath) }`;

/** Error output of zenity, kdialog and osascript without a screen; their exit code is the same as for "Cancel". */
const CANNOT_SHOW = /open display|connect to display|user interaction/i;

function ask(program: string, args: string[], title: string): Promise<string | null | undefined> {
  // The window stays usable while the dialog is open, so the dialog may be hidden behind it: a second call replaces it.
  openDialog?.kill();
  return new Promise((resolve) => {
    const env = { ...process.env, ...utf8Locale(), DIALOG_TITLE: title };
    const dialog = execFile(program, args, { env, windowsHide: true }, (error, output, errorOutput) => {
      process.off('exit', close);
      if (openDialog === dialog) openDialog = undefined;
      if (!error) resolve(chosenPath(output));
      else if (dialog.killed || (error.code === 1 && !CANNOT_SHOW.test(errorOutput))) resolve(null);
      else resolve(undefined);
    });
    const close = () => dialog.kill();
    process.once('exit', close);
    openDialog = dialog;
  });
}

function chosenPath(output: string): string | null {
  const path = output.replace(/\r?\n$/, ''); // no trim: a folder's name may end with spaces or a line break
  if (path === '') return null;
  return path.length > 1 && path.endsWith('/') ? path.slice(0, -1) : path;
}
