import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';

import { tryTo } from '../../../shared/values';
import { readUtf8Sync } from '../../files';

export interface DesktopEntry {
  /** By which the desktop knows the program's windows: their app id under Wayland. */
  id: string;
  /** The name in menus, and the class of the program's windows under X11. */
  name: string;
  /** A picture file. */
  icon: string;
  /** Starts the program. */
  command: string[];
  /** The argument with which the command ends the program, for a panel without an icon of it. */
  quitArgument: string;
}

/**
 * Tells a Linux desktop the name and the icon of the program, with a file in the person's own applications folder. It
 * stands in the menu of programs, too.
 */
export function writeDesktopEntry({ id, name, icon, command, quitArgument }: DesktopEntry): void {
  const { XDG_DATA_HOME: data = '' } = process.env;
  const folder = join(isAbsolute(data) ? data : join(homedir(), '.local', 'share'), 'applications');
  const file = join(folder, `${id}.desktop`);
  const lines = {
    Type: 'Application',
    Name: name,
    Icon: icon,
    Exec: command.map(quoted).join(' '),
    Categories: 'Office;',
    StartupWMClass: name,
    Actions: 'quit;',
  };
  const quit = { Name: 'Quit', 'Name[zh]': '退出', Exec: [...command, quitArgument].map(quoted).join(' ') };
  const text = `[Desktop Entry]\n${linesOf(lines)}\n[Desktop Action quit]\n${linesOf(quit)}`;
  if (tryTo(() => readUtf8Sync(file)) === text) return; // desktops read all entries again after each change
  mkdirSync(folder, { recursive: true });
  writeFileSync(file, text);
}

const linesOf = (fields: Record<string, string>): string =>
  Object.entries(fields)
    .map(([key, value]) => `${key}=${value.replaceAll('\\', '\\\\')}\n`)
    .join('');

const quoted = (argument: string): string =>
  `"${argument.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`;
