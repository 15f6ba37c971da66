export type AttachmentType = 'markdown' | 'image' | 'pdf' | 'code' | 'other';

/** A file that is attached to the next message. */
export interface ChatAttachment {
  id: string;
  /** Without its extension. */
  name: string;
  /** Vault-relative for a file of the vault, else absolute; with "/" on every system. */
  path: string;
  /** Absolute. */
  fullPath: string;
  /** In lower case, without its dot. */
  extension: string;
  type: AttachmentType;
}

const EXTENSIONS: Record<Exclude<AttachmentType, 'other'>, string> = {
  markdown: 'md mdx',
  image: 'png jpg jpeg gif webp svg bmp ico',
  pdf: 'pdf',
  code: 'ts tsx js jsx py json yaml yml toml xml html css scss less sql sh bash rs go java c cpp h rb php swift kt vue svelte',
};

const EXTENSION_MAP = new Map(
  Object.entries(EXTENSIONS).flatMap(([type, extensions]) =>
    extensions.split(' ').map((extension) => [extension, type as AttachmentType]),
  ),
);

export const getFileType = (extension: string): AttachmentType =>
  EXTENSION_MAP.get(extension.toLowerCase()) ?? 'other';

export function createAttachment(filePath: string, id: string, fullPath = filePath): ChatAttachment {
  const fileName = filePath.slice(filePath.lastIndexOf('/') + 1);
  const dot = fileName.lastIndexOf('.');
  const hasExtension = dot > 0; // ".gitignore" is a name
  const extension = hasExtension ? fileName.slice(dot + 1).toLowerCase() : '';
  const name = hasExtension ? fileName.slice(0, dot) : fileName;
  return { id, name, path: filePath, fullPath, extension, type: getFileType(extension) };
}

/** Vault-relative path of a file in the vault, or the path unchanged. `vaultPath` has no trailing slash. */
export function pathInVault(vaultPath: string, fullPath: string): string {
  return vaultPath && fullPath.startsWith(`${vaultPath}/`) ? fullPath.slice(vaultPath.length + 1) : fullPath;
}
