/*
 * Renders tool calls into a DOM and checks what a person can read and press while a call waits,
 * runs, succeeds, fails or is refused. Most tests build a call with one helper, then rerender the
 * same view with other fields to play the progress of that call. The bridge to the main process is
 * replaced before each test. Pending confirmations, the page language and the clock are shared
 * between tests, so a test that changes one of them sets it back at its end.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../tests/support/window/played-bridge';
import { FAILURES, textOf } from '../../../../../shared/failures';
import type { ToolCallPart } from '../../../../../shared/types/messages';
import { useSubagentStream } from '../../../hooks/chat/useSubagentStream';
import { setPageLanguage } from '../../../lib/language';
import { dismissCommand, usePendingConfirmations } from '../cards/confirmation/pending-confirmations';
import { ToolCallGroupAccordion } from '../messages/ToolCallGroupAccordion';
import { TOOL_ICONS } from './tool-config';
import { ToolCall } from './ToolCall';

/**
 * A finished call without arguments, unless the fields say otherwise. The confirmation requests
 * further down refer to the default callId.
 */
const part = (name: string, fields: Partial<ToolCallPart>): ToolCallPart => ({
  type: 'tool_call',
  name,
  args: '{}',
  callId: 'call',
  status: 'done',
  ...fields,
});
/**
 * The first button of the page is the head of the card when a single card is rendered; it throws
 * when there is no button.
 */
const head = () => screen.getAllByRole('button')[0]!;
/**
 * Joins neighbouring elements without a space, so patterns below contain runs such as "exit
 * 2done".
 */
const text = () => document.body.textContent;

beforeEach(() => {
  // No speech has audio by default; the speech test installs another bridge when it needs some.
  playBridge({ imageGetData: async () => 'data:image/png;base64,', ttsGetAudio: async () => null });
});

test('only a question that somebody can answer takes an answer', () => {
  const args = '{"type":"confirm","title":"Now?"}';
  // Only hil differs between the two calls: with false, ToolCall passes the status "answered" to
  // the question card although the call is still "calling".
  const isOpen = (hil: boolean) => {
    const call = part('ask_user', { args, hil, status: 'calling' });
    const view = render(<ToolCall part={call} onHilSubmit={async () => true} />);
    const enabled = view.container.querySelectorAll('button:not([disabled])').length > 0;
    view.unmount();
    return enabled;
  };
  expect([isOpen(true), isOpen(false)]).toEqual([true, false]);
});

test('a question that was refused for its arguments is no question without an answer', () => {
  const result = textOf(FAILURES.invalidArguments, { name: 'ask_user', reason: 'there is no choices' });
  render(<ToolCall part={part('ask_user', { args: '{"title":"Tea?"}', result, status: 'error' })} />);
  expect(text()).not.toContain('Not answered');
});

/**
 * Splitting at any run of white space also removes the line breaks and the indentation of the
 * template.
 */
const FIELDS =
  `success valid tool agentType filePath fileName path url title query results rows entries errors option
  options content output exitCode stdout textLength model prompt message provider total turns totalDurationSeconds type
  description name agent_type command sql answer subagentId replacements`.split(/\s+/);
/** String() throws for this object. */
const ODD = { toString: 1, valueOf: 1 };
/**
 * Puts one and the same value under every field name, so that whichever field a card reads, it
 * meets that value.
 */
const everyField = (value: unknown) => Object.fromEntries(FIELDS.map((field) => [field, value]));
/**
 * Valid JSON, 20,000 arrays deep, for code that would go down one call per level.
 */
const nested = `${'['.repeat(20_000)}${']'.repeat(20_000)}`;
const ANY_JSON = ['null', '0', '[]', '[null]', '"null"', '"text"', 'plain text', '{}', nested];
/**
 * ODD survives JSON.stringify as an object with the same two numbers, so converting it to a string
 * still throws after parsing.
 */
const ANY_VALUE = [null, 1, ODD, [null], [[ODD]], [everyField(ODD)]];

// "constructor" is inherited by every plain object: a lookup by tool name in an object literal
// would find a function there instead of nothing.
test.each([...TOOL_ICONS.keys(), 'ask_user', 'constructor'])(
  'whatever %s is called with and answers, its card can be drawn',
  (name) => {
    // Four answers for each of the six values: plain, encoded twice, marked as a success of this
    // very tool so that the successful branches are reached, and as an error.
    const answers = ANY_VALUE.flatMap((value) => {
      const fields = everyField(value);
      return [
        fields,
        JSON.stringify(fields),
        { ...fields, tool: name, success: true, valid: true },
        { error: value },
      ];
    });
    const texts = [...ANY_JSON, ...answers.map((answer) => JSON.stringify(answer)), `{"error":${nested}}`];
    for (const json of [...texts, `{"valid":true,"option":${nested}}`]) {
      // Each text serves once as the arguments of a running call and once as the result of a
      // finished one.
      for (const call of [{ args: json }, { result: json }]) {
        const view = render(
          <ToolCall part={part(name, { ...call, status: call.args ? 'calling' : 'done' })} />,
        );
        // A card that has opened by itself must not be clicked, as that would close it and hide
        // the details under test.
        const closed = view.container.querySelector('.tool-card-head[data-state=closed]');
        if (closed) fireEvent.click(closed);
        // The text under test is the failure message, cut because the nested one has 40,000
        // characters.
        expect(text(), json.slice(0, 200)).not.toContain('cannot be shown');
        view.unmount();
      }
    }
  },
);

// A command of two lines is answered with a sentence that quotes its first line, a single line
// with the reason alone.
test.each([
  ['rm a\nrm b', 'This command was not allowed: rm a', '命令被用户拒绝: rm a'],
  ['rm a', 'The user has refused this command.', '用户拒绝了此命令。'],
])('the card of %j says in the language of the window why it was refused', (command, en, zh) => {
  const reason = FAILURES.personRefused.text;
  const result = textOf(FAILURES.commandRefused, { command, reason });
  render(<ToolCall part={part('bash', { args: JSON.stringify({ command }), result, status: 'error' })} />);
  expect(text()).toContain(en);
  // Nothing is rerendered here: the mounted card has to follow the change of language by itself.
  act(() => setPageLanguage('zh'));
  expect(text()).toContain(zh);
  act(() => setPageLanguage('en'));
});

test('a tool without a card of its own says in words why it failed', () => {
  // The status stays "done", so the error field in the result is the only sign of the failure.
  const result = JSON.stringify({ error: "grep failed: ENOENT: no such file or directory, stat '/vault/x'" });
  render(<ToolCall part={part('grep', { result })} />);
  expect(text()).toContain('This file or folder no longer exists.');
  expect(text()).not.toContain('ENOENT');
});

test('a card opens by itself when its call fails, and only then', () => {
  const view = render(<ToolCall part={part('write_file', { status: 'calling' })} />);
  expect(head().getAttribute('aria-expanded')).toBe('false');
  view.rerender(<ToolCall part={part('write_file', { status: 'error', result: 'Disk full' })} />);
  expect(head().getAttribute('aria-expanded')).toBe('true');
  expect(text()).toContain('Disk full');
  // Once the person has closed the failed card, another failing result must leave it closed.
  fireEvent.click(head());
  view.rerender(<ToolCall part={part('write_file', { status: 'error', result: 'Disk full again' })} />);
  expect(head().getAttribute('aria-expanded')).toBe('false');
});

test('rows come in pages, and the chosen tab outlives a closed card', () => {
  // One row more than a page holds: the first page ends with row 20, and the second has row 21
  // alone.
  const rows = Array.from({ length: 21 }, (_, index) => ({ n: `row ${index + 1}` }));
  const query = part('query_vault_db', { args: '{"sql":"SELECT n"}', result: JSON.stringify({ rows }) });
  render(<ToolCall part={query} />);
  fireEvent.click(head());
  expect(screen.queryByText('row 21')).toBeNull();
  expect(screen.getByLabelText('Previous page')).toHaveProperty('disabled', true);
  fireEvent.click(screen.getByLabelText('Next page'));
  expect(screen.getAllByRole('cell').map((cell) => cell.textContent)).toEqual(['row 21']);
  expect(screen.getByLabelText('Next page')).toHaveProperty('disabled', true);

  // The tab is chosen on mouse down, an event that fireEvent.click does not send.
  fireEvent.mouseDown(screen.getByText('SQL'), { button: 0 });
  expect(text()).toContain('SELECT n');
  // Closes the card and opens it again; the SQL tab has to be the chosen one still.
  fireEvent.click(head());
  fireEvent.click(head());
  expect(text()).toContain('SELECT n');
});

test('an address from the web is a link only when it leads to the web', () => {
  const page = (url: string) => ({ title: url, url, snippet: '' });
  const results = [page('https://a.example'), page('javascript:alert(1)'), page('file:///etc/passwd')];
  const result = JSON.stringify({ tool: 'web_search', query: 'q', provider: 'p', results });
  render(<ToolCall part={part('web_search', { result })} />);
  fireEvent.click(head());
  // Collects only anchors that have an href, so the other two results may appear as text but not
  // as links.
  expect([...document.querySelectorAll('a[href]')].map((link) => link.getAttribute('href'))).toEqual([
    'https://a.example',
  ]);
});

test('a running command shows its newest lines and its time, then how it ended', () => {
  // The call started at 5,000 ms and it is now 70,000 ms, so 65 seconds have passed, shown as
  // 1:05.
  vi.useFakeTimers({ now: 70_000 });
  const liveOutput = Array.from({ length: 31 }, (_, index) => `line ${index}.`).join('\n');
  const running = part('bash', { status: 'calling', startedAt: 5000, liveOutput, args: '{"timeout":90}' });
  const view = render(<ToolCall part={running} />);
  fireEvent.click(head());
  expect(text()).toMatch(/Running1:05 \/ 90s↑ 1 more lineline 1\./);
  act(() => void vi.advanceTimersByTime(1000));
  expect(text()).toContain('1:06');
  view.rerender(<ToolCall part={part('bash', { result: '{"exitCode":2,"stdout":"done"}' })} />);
  expect(text()).toMatch(/exit 2done/);
  expect(head().textContent).toContain('exit 2');
  // The call itself is "done", but a command that timed out has no exit code and must not be
  // marked as a success.
  view.rerender(<ToolCall part={part('bash', { result: '{"exitCode":null,"timedOut":true}' })} />);
  expect(screen.queryByLabelText('Done')).toBeNull();
  // findByText and waitFor in later tests need a clock that runs.
  vi.useRealTimers();
});

test('a command runs, and its time counts, only when the person has allowed it', () => {
  vi.useFakeTimers({ now: 40_000 });
  // The callId is that of the bash call, so the other call of the group is not the one that waits.
  const request = { callId: 'call', command: 'rm -rf old', reason: '', key: 'a', askedAt: 0 };
  usePendingConfirmations.setState({ commands: [request] });
  // Counted from startedAt, the time would be over 40 seconds; the 2s expected at the end show
  // that it counts from the permission.
  const parts = [part('list_files', { callId: 'a' }), part('bash', { status: 'calling', startedAt: 0 })];
  render(<ToolCallGroupAccordion parts={parts} isGrowing />);
  fireEvent.click(screen.getAllByRole('button').at(-1)!);
  // The end of the pattern rules out a time after the waiting text.
  expect(text()).toMatch(/Waiting for you.*Waiting until you allow it\.\.\.$/);
  expect(screen.queryByLabelText('Running')).toBeNull();
  act(() => dismissCommand(() => true));
  act(() => void vi.advanceTimersByTime(2000));
  expect(text()).toMatch(/Running.*Running\.\.\.2s$/);
  vi.useRealTimers();
});

test.each(['write_file', 'spawn_subagent'])('%s does not say that it works before it is allowed', (name) => {
  const request = { callId: 'call', command: name, reason: '', key: 'a', askedAt: 0 };
  // The request stays pending until the end of the test, so it is the result alone that ends the
  // waiting text.
  usePendingConfirmations.setState({ commands: [request] });
  const view = render(<ToolCall part={part(name, { status: 'calling' })} />);
  fireEvent.click(head());
  expect(text()).toMatch(/Waiting until you allow it\.\.\.$/);
  view.rerender(<ToolCall part={part(name, { result: '{"path":"a"}' })} />); // of an earlier run, with the same id
  expect(text()).not.toContain('Waiting until');
  act(() => dismissCommand(() => true));
});

test('the link to the work of a sub-agent is there only when there is work to show', () => {
  const open = vi.fn();
  const result = JSON.stringify({
    subagentId: 'sub-1',
    agentType: 'research',
    success: true,
    output: 'Found',
  });
  const agent = part('spawn_subagent', { result });
  render(<ToolCall part={agent} onOpenSubagentSidebar={open} />);
  fireEvent.click(head());
  expect(screen.queryByText(/See every step/)).toBeNull();
  // An empty object will do, because the link depends only on whether the id is in the map.
  act(() => useSubagentStream.setState({ subagents: new Map([['sub-1', {} as never]]) }));
  fireEvent.click(screen.getByText(/See every step/));
  expect(open).toHaveBeenCalledExactlyOnceWith('sub-1');
});

test('a sub-agent that failed gives its reason in words', () => {
  const error = 'Network request failed: connect ECONNREFUSED 127.0.0.1:1';
  // The card replaces the technical message by a sentence and keeps the output that was made
  // before the failure.
  const result = JSON.stringify({ agentType: 'research', success: false, error, output: 'Half a page' });
  render(<ToolCall part={part('spawn_subagent', { result })} />);
  expect(text()).toMatch(/There is no connection\..*Half a page$/);
});

test('speech can be played when it was made', async () => {
  // Encoded twice on purpose: the result is a JSON string that itself contains JSON.
  const speech = (fields: object) =>
    part('text_to_speech', { result: JSON.stringify(JSON.stringify(fields)) });
  const view = render(<ToolCall part={speech({ success: true, filePath: '/v/a.mp3', textLength: 0 })} />);
  expect(await screen.findByText('This audio could not be loaded')).toBeTruthy();
  // A length of zero is still a number and is shown, not treated as missing.
  expect(text()).toContain('(0 characters)');
  playBridge({ ttsGetAudio: async () => 'data:audio/mp3;base64,AA==' });
  view.rerender(<ToolCall part={speech({ success: true, filePath: '/v/b.mp3' })} />);
  await waitFor(() => expect(document.querySelector('audio')?.src).toBe('data:audio/mp3;base64,AA=='));

  // Stands for a second player. It comes after the card in the document, so querySelector still
  // finds the card's own audio first.
  const other = document.body.appendChild(document.createElement('audio'));
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause');
  fireEvent.play(document.querySelector('audio')!);
  // The contexts are the elements that pause was called on: the other one once, and never the one
  // that starts.
  expect(pause.mock.contexts).toEqual([other]); // one voice speaks at a time
  // React does not own this element; left in place, it would be found by the last check.
  other.remove();

  // A path alone is not enough: without success no player is drawn.
  view.rerender(<ToolCall part={speech({ success: false, filePath: '/v/b.mp3' })} />);
  expect(document.querySelector('audio')).toBeNull();
});
