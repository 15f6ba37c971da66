import { useCallback, useState } from 'react';

import type { NoteSearchResult } from '../../../../../../shared/types/notes';
import { type ChatAttachment, createAttachment, pathInVault } from './create-attachment';

/** The files that go along with the next message. */
export function useChatAttachments() {
  const [attachments, setAttachments] = useState<ChatAttachment[]>([]);
  const [withVaultPath] = useState(askForVaultPath);

  const add = useCallback((added: ChatAttachment[]) => {
    setAttachments((held) => [
      ...held,
      ...added.filter(({ path }) => !held.some((one) => one.path === path)),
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

  /** Without a list, all of them. What was added since a message went out belongs to the next one. */
  const clearAttachments = useCallback((sent?: ChatAttachment[]) => {
    setAttachments((held) => (sent ? held.filter(({ id }) => !sent.some((one) => one.id === id)) : []));
  }, []);

  const removeAttachment = useCallback((id: string) => {
    setAttachments((held) => held.filter((one) => one.id !== id));
  }, []);

  return { attachments, attachFile, dropFiles, removeAttachment, clearAttachments };
}

/**
 * Asks once, in good time: a file is then held the moment it is chosen, and goes along even when the next key sends the
 * message.
 */
function askForVaultPath() {
  let known: string | undefined;
  const asked = readVaultPath().then((vaultPath) => (known = vaultPath));
  return (use: (vaultPath: string) => void): void => {
    if (known === undefined) void asked.then(use);
    else use(known);
  };
}

/** Without a slash at its end; empty when it cannot be read, and files then keep their whole path. */
async function readVaultPath(): Promise<string> {
  const vaultPath = await window.api.getConfig('vaultPath').catch(() => '');
  return typeof vaultPath === 'string' ? withSlashes(vaultPath).replace(/\/+$/, '') : '';
}

const withSlashes = (path: string): string => path.replaceAll('\\', '/');
