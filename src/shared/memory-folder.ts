import { DEFAULT_MEMORY_SYSTEM_CONFIG } from './default-settings';

/** The folder with the notes of the memory, relative to the vault; an unusable setting gives the default. */
export function memoryFolderOf({ memoryDirName }: { memoryDirName: string }): string {
  const names = memoryDirName.split(/[\\/]+/).filter((name) => name !== '' && name !== '.');
  return names.length === 0 || names.includes('..')
    ? DEFAULT_MEMORY_SYSTEM_CONFIG.memoryDirName
    : names.join('/');
}
