/*
 * Renders the sidebar with a single finished sub-agent that made one tool call, and checks how the
 * outcome of that call is marked and explained. The store is filled directly, so no stream is
 * needed.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { playBridge } from '../../../../../../../tests/support/window/played-bridge';
import type { ToolCallPart } from '../../../../../../shared/types/messages';
import { type SubagentRun, useSubagentStream } from '../../../../hooks/chat/useSubagentStream';
import { SubagentSidebar } from './SubagentSidebar';

const show = (call: Partial<ToolCallPart>) => {
  playBridge({});
  const part: ToolCallPart = {
    type: 'tool_call',
    name: 'bash',
    args: '{}',
    callId: 'c',
    status: 'done',
    ...call,
  };
  const run: Partial<SubagentRun> = { id: 's', agentType: 'research', status: 'completed', parts: [part] };
  // The map key and the active id must match, or the sidebar renders nothing. The cast hides that
  // the run lacks fields such as prompt and turns.
  useSubagentStream.setState({ subagents: new Map([['s', run as SubagentRun]]), activeSubagentId: 's' });
  render(<SubagentSidebar confirmations={null} onFocusComposer={() => {}} />);
};

// The command with exit code 2 ran but gets neither mark; exit code -1 and an error field count as
// failed.
test.each([
  ['bash', '{"exitCode":0}', ['Done']],
  ['bash', '{"exitCode":2,"stdout":"No such file"}', []],
  ['bash', '{"exitCode":-1,"stderr":"The command was not run."}', ['Failed']],
  ['write_file', '{"error":"Path outside vault"}', ['Failed']],
])('a %s call that answers %s is marked with %j', (name, result, marks) => {
  show({ name, result });
  const shown = screen.queryAllByRole('img').map((icon) => icon.getAttribute('aria-label'));
  expect(shown).toEqual(marks);
});

test.each([
  ['{"error":"old_string not found in file"}', 'The file does not hold the text that was to be replaced'],
  [
    '命令被用户拒绝: rm -r notes\nThe user was asked and did not answer in time.',
    'This command was not allowed: rm -r notes The user was asked and did not answer in time.',
  ],
])('a call that failed with %s says why in the language of the window', (result, reason) => {
  show({ result, status: 'error' });
  const head = screen.getByRole('button', { name: /bash/ });
  // The closed card needs to show only the first five words, such as "This command was not
  // allowed:".
  expect(head.textContent).toContain(reason.split(' ', 5).join(' '));
  fireEvent.click(head);
  // Line breaks are collapsed first, and the $ demands that nothing follows the reason in the
  // opened card.
  expect(head.parentElement?.textContent?.replace(/\s+/g, ' ')).toMatch(new RegExp(`${reason}$`));
});
