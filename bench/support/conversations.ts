import { dirname } from 'node:path';

import { listSessionsFromJsonl } from '../../src/main/sessions/conversation-list';
import { MarigroveSessionManager } from '../../src/main/sessions/session-manager';
import { SessionFile } from '../../src/platform/session-files/session-file';
import { openWindow } from '../../tests/support/open-window';

/** Reads a conversation from disk, which the program does once and then keeps it in memory. */
export async function open(file: string) {
  await SessionFile.open(file, dirname(file));
  let session: MarigroveSessionManager | undefined;
  return {
    async append({ message }: { message: { content: string } }) {
      session ??= await MarigroveSessionManager.open(file, dirname(file));
      session.appendUserMessage(message.content);
    },
  };
}

/** A window that gets this conversation whenever it asks for one, and has a file input. */
export async function openWindowOn(file: string) {
  const session = await MarigroveSessionManager.open(file, dirname(file));
  const shell = await openWindow({ html: '<input type=file>', answer: () => session.toConversation() });
  return { ...shell, conversation: session.toConversation() };
}

export const list = (folder: string) => listSessionsFromJsonl(folder);
