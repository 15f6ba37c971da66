import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { playBridge } from '../../../../../../../tests/support/window/played-bridge';
import type { ToolCallPart } from '../../../../../../shared/types/messages';
import { type SubagentRun, useSubagentStream } from '../../../../hooks/chat/useSubagentStream';
import { SubagentSidebar } from './SubagentSidebar';

test.each([
  ['bash', '{"exitCode":0}', ['Done']],
  ['bash', '{"exitCode":2,"stdout":"No such file"}', []],
  ['bash', '{"exitCode":-1,"stderr":"The command was not run."}', ['Failed']],
  ['write_file', '{"error":"Path outside vault"}', ['Failed']],
])('a %s call that answers %s is marked with %j', (name, result, marks) => {
  playBridge({});
  const call: ToolCallPart = { type: 'tool_call', name, args: '{}', callId: 'c', status: 'done', result };
  const run: Partial<SubagentRun> = { id: 's', agentType: 'research', status: 'completed', parts: [call] };
  useSubagentStream.setState({ subagents: new Map([['s', run as SubagentRun]]), activeSubagentId: 's' });
  render(<SubagentSidebar confirmations={null} onFocusComposer={() => {}} />);
  const shown = screen.queryAllByRole('img').map((icon) => icon.getAttribute('aria-label'));
  expect(shown).toEqual(marks);
});
