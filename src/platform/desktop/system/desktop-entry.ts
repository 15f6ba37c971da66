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
}

/**
 * Tells a Linux desktop the name and the icon of the program, with a file in the person's own applications folder. It
 * stands in the menu of programs, too.
 */
export function writeDesktopEntry({ id, name, icon, command }: DesktopEntry): void {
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
  };
  const entries = Object.entries(lines).map(([key, value]) => `${key}=${value.replaceAll('\\', '\\\\')}\n`);
  const text = `[Desktop Entry]\n${entries.join('')}`;
  if (tryTo(() => readUtf8Sync(file)) === text) return; // desktops read all entries again after each change
  mkdirSync(folder, { recursive: true });
  writeFileSync(file, text);
}

const quoted = (argument: string): string =>
  `"${argument.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`;
