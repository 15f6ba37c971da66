import { dirname } from 'node:path';

import { listSessionsFromJsonl } from '../../src/main/sessions/conversation-list';
import { MarigroveSessionManager } from '../../src/main/sessions/session-manager';
import { SessionFile } from '../../src/platform/session-files/session-file';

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

export const list = (folder: string) => listSessionsFromJsonl(folder);
