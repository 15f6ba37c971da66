import { useCallback, useState } from 'react';

import type { NoteSearchResult } from '../../../../../../shared/types/notes';
import { readDraftAttachments } from '../draft';
import { type ChatAttachment, createAttachment, pathInVault } from './create-attachment';

/** Attachments of the next message; at first those of the draft. */
export function useChatAttachments() {
  const [attachments, setAttachments] = useState(readDraftAttachments);
  const [withVaultPath] = useState(prefetchVaultPath);

  const add = useCallback((added: ChatAttachment[]) => {
    const isSame = (one: ChatAttachment) => (other: ChatAttachment) => one.path === other.path;
    // A file that is held already is replaced: it may have been sent, or have another content by now.
    setAttachments((held) => [
      ...held.map((one) => added.find(isSame(one)) ?? one),
      ...added.filter((one) => !held.some(isSame(one))),
    ]);
  }, []);

  const attachFile = useCallback(
    ({ path }: Pick<NoteSearchResult, 'path'>) => {
      withVaultPath((vaultPath) => {
        add([createAttachment(path, crypto.randomUUID(), vaultPath ? `${vaultPath}/${path}` : path)]);
      });
    },
    [add, withVaultPath],
  );

  const dropFiles = useCallback(
    (filePaths: string[]) => {
      withVaultPath((vaultPath) => {
        const files = filePaths.map(withSlashes).map((fullPath) => {
          return createAttachment(pathInVault(vaultPath, fullPath), crypto.randomUUID(), fullPath);
        });
        add(files);
      });
    },
    [add, withVaultPath],
  );

  /**
   * Removes the sent attachments, or all without a list. Files that were added while a message was sent stay for the
   * next one.
   */
  const clearAttachments = useCallback((sent?: ChatAttachment[]) => {
    setAttachments((held) => (sent ? held.filter(({ id }) => !sent.some((one) => one.id === id)) : []));
  }, []);

  const removeAttachment = useCallback((id: string) => {
    setAttachments((held) => held.filter((one) => one.id !== id));
  }, []);

  return { attachments, attachFile, dropFiles, removeAttachment, clearAttachments };
}

/**
 * Prefetches the vault path once. As soon as it is known, attachments are added synchronously, so that a message that
 * is sent with the very next key includes them.
 */
function prefetchVaultPath() {
  let known: string | undefined;
  const asked = readVaultPath().then((vaultPath) => (known = vaultPath));
  return (use: (vaultPath: string) => void): void => {
    if (known === undefined) void asked.then(use);
    else use(known);
  };
}

/** Without a trailing slash. Empty when it cannot be read; files then keep their absolute path. */
async function readVaultPath(): Promise<string> {
  const vaultPath = await window.api.getConfig('vaultPath').catch(() => '');
  return typeof vaultPath === 'string' ? withSlashes(vaultPath).replace(/\/+$/, '') : '';
}

const withSlashes = (path: string): string => path.replaceAll('\\', '/');
