import { type Dirent, readdirSync } from 'node:fs';

import { tryTo } from '../../shared/values';

/** The entries of a folder; none when it cannot be read, or has just been deleted. */
export const listFolder = (path: string): Dirent[] =>
  tryTo(() => readdirSync(path, { withFileTypes: true })) ?? [];
