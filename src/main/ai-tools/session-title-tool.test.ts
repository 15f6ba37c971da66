/*
 * Runs the title tool against a real session manager on a fresh temporary folder, and checks both
 * the JSON that the agent gets back and the name that the session has afterwards.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { MarigroveSessionManager } from '../sessions/session-manager';
import { callFrom } from './calling-session';
import { setSessionTitleTool } from './session-title-tool';

// The rows hold the asked title, the name before, the custom-title flag, the answer and the name
// after. '新对话' gives way despite its flag because it is a placeholder, while 'Mine' stays.
test.each([
  ['  ', 'Old', false, { error: 'Title cannot be empty' }, 'Old'],
  [' On birds ', 'Old', false, { success: true, title: 'On birds' }, 'On birds'],
  [
    'On birds',
    'Mine',
    true,
    { skipped: true, reason: 'Conversation already has a custom title: "Mine"' },
    'Mine',
  ],
  ['On birds', '新对话', true, { success: true, title: 'On birds' }, 'On birds'],
])(
  'the title %j for a conversation called %j (by its person: %j)',
  async (title, name, customTitle, answer, after) => {
    const session = await MarigroveSessionManager.create(mkdtempSync(join(tmpdir(), 'vault-')));
    session.setSessionName(name);
    session.appendSessionMeta({ customTitle });
    // The tool takes no session as an argument but asks for the calling one, hence the call
    // through callFrom.
    const { content } = await callFrom(session)(setSessionTitleTool).execute('call', { title, reason: 'x' });
    expect(content).toEqual([{ type: 'text', text: JSON.stringify(answer) }]);
    expect(session.getSessionName()).toBe(after);
  },
);
