/*
 * Renders the whole list with real bubbles and checks what a reader finds in the document: which
 * messages are drawn, what is folded, and where a failure is told. Small builders make parts,
 * messages and long conversations, and draw fills in the props that a test leaves out. Most
 * behaviour shows only in a change, so tests often render once and then rerender the same tree
 * with the next state of the conversation.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../tests/support/window/played-bridge';
import type { ChatMessage, MessagePart, ToolCallPart } from '../../../../../shared/types/messages';
import { MessageList, type MessageListProps } from './MessageList';

beforeEach(() => {
  playBridge();
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener: () => {} })); // reduced motion
});

const text = (words: string): MessagePart => ({ type: 'text', text: words });
/**
 * The name also serves as callId, so calls within one message need different names to count as
 * different calls.
 */
const call = (name: string, status: ToolCallPart['status'], result?: string): ToolCallPart => ({
  type: 'tool_call',
  name,
  args: '{}',
  callId: name,
  status,
  result,
});

const say = (role: ChatMessage['role'], id: string, ...parts: MessagePart[]): ChatMessage => ({
  id,
  role,
  parts,
  createdAt: 0,
});

/** Questions and answers in turn, "m0" to the last. */
const talk = (count: number) =>
  Array.from({ length: count }, (_, index) =>
    say(index % 2 ? 'assistant' : 'user', `m${index}`, text(`Words ${index}`)),
  );

/**
 * No conversationId is given by default, so the id of the first visible message identifies the
 * conversation.
 */
const draw = (props: Partial<MessageListProps>) => <MessageList messages={[]} status="ready" {...props} />;
/**
 * Ids in document order, one for each bubble, so a check covers both the number and the order of
 * what is drawn.
 */
const bubbles = () =>
  [...document.querySelectorAll<HTMLElement>('[data-message-id]')].map(({ dataset }) => dataset.messageId);

test('Of a long conversation the end is drawn, and older messages when they are asked for', async () => {
  // The meta message comes first but is never drawn or counted: of the 40 others the last 16 are
  // m24 to m39.
  const messages = [{ ...say('user', 'hidden', text('Begin')), isMeta: true }, ...talk(40)];
  const drawn = (count: number, first: string) =>
    waitFor(() => expect([bubbles().length, bubbles()[0]]).toEqual([count, first]));
  const { rerender } = render(draw({ messages }));
  await drawn(16, 'm24');

  // 24 messages are hidden here, and the button offers one chunk of 16. After that 8 are left, so
  // its next label says 8.
  fireEvent.click(screen.getByText('Load 16 earlier messages'));
  await drawn(32, 'm8');
  fireEvent.click(screen.getByText('Load 8 earlier messages'));
  await drawn(40, 'm0');
  expect(screen.queryByText(/earlier/)).toBeNull();

  // New ids change the first visible message, which makes this another conversation: the window
  // shrinks from 40 back to 16, and 30 - 16 gives m14 as the first.
  rerender(draw({ messages: talk(30).map((message) => ({ ...message, id: `other ${message.id}` })) }));
  await drawn(16, 'other m14');
});

test('What a compaction has summarised is folded', () => {
  const messages = talk(8);
  render(draw({ messages, compactedMessageIds: new Set(messages.slice(0, 6).map(({ id }) => id)) }));
  expect(bubbles()).toEqual(['m6', 'm7']);
  fireEvent.click(screen.getByText('Show all earlier messages'));
  // Six folded messages are fewer than the 16 of the first step, so they are all there right after
  // the click, without waiting for an animation frame.
  expect(bubbles()).toEqual(messages.map(({ id }) => id));
});

test('When an answer is complete, the way to it is folded, and the answer itself is left untouched', () => {
  const question = say('user', 'q', text('When?'));
  const answer = say(
    'assistant',
    'a',
    { type: 'reasoning', text: 'Hm' },
    call('grep', 'done', '{}'),
    text('On Thursday.'),
  );
  const { rerender } = render(draw({ messages: [question, answer], status: 'streaming' }));
  // The element itself is kept, because the last check compares identity: a remounted answer would
  // have the same words in another element.
  const words = screen.getByText('On Thursday.');
  expect(screen.queryByText('Thinking × 1')).toBeNull();

  rerender(draw({ messages: [question, answer] }));
  expect(screen.getByText('Thinking × 1').closest('button')?.textContent).toBe('Thinking × 1|Tools × 1');
  expect(screen.getByText('On Thursday.')).toBe(words);
});

test('A group of tool calls is open while it grows, closes when all went well, and stays open otherwise', () => {
  const show = (...parts: MessagePart[]) =>
    draw({ messages: [say('assistant', 'a', ...parts)], status: 'streaming' });
  const look = () => {
    const head = screen.getByText(/^Tool Call x/).closest('button')!;
    return [head.querySelector('em')?.textContent, head.getAttribute('aria-expanded')];
  };
  const [first, second] = [call('glob', 'done', '{}'), call('grep', 'calling')];
  const { rerender } = render(show(first, second));
  expect(look()).toEqual(['Running', 'true']);
  const finished = { ...second, status: 'done' as const, result: '{}' };
  // The finished call is still the last part of a streaming message, so the group counts as
  // growing and stays open.
  rerender(show(first, finished));
  expect(look()).toEqual(['Success', 'true']); // the next call may follow at once
  // With a text after it, the group no longer holds the last part and so has stopped growing.
  rerender(show(first, finished, text('So')));
  expect(look()).toEqual(['Success', 'false']);
  rerender(show(first, second));
  // The status is "done" here too; the failure is only in the JSON of the result.
  rerender(show(first, { ...second, status: 'done', result: '{"success":false}' }));
  expect(look()).toEqual(['Failed', 'true']);
});

test('A card that was opened stays open when another call joins it', () => {
  const show = (...parts: ToolCallPart[]) =>
    draw({ messages: [say('assistant', 'a', ...parts)], status: 'streaming' });
  const { rerender } = render(show(call('glob', 'calling')));
  fireEvent.click(screen.getByText('Find files'));
  const body = screen.getByText('{}');
  // The second call turns a single call into a group. The same element must survive that, not just
  // an equal one.
  rerender(show(call('glob', 'done', '[]'), call('grep', 'calling')));
  expect(screen.getByText('Tool Call x 2')).toBeTruthy();
  expect(screen.getByText('{}')).toBe(body);
});

test('A part that cannot be drawn takes nothing else with it', () => {
  // React reports errors caught by a boundary with console.error, which would fill the test
  // output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Parsing and casting get an object past the type checker where a string belongs; React throws
  // when it is asked to render one.
  const broken = JSON.parse('{"type":"reasoning","text":{"from":"an older version"}}') as MessagePart;
  render(draw({ messages: [say('assistant', 'a', text('Before'), broken, text('After')), ...talk(1)] }));
  expect(screen.getByText('After')).toBeTruthy();
  expect(screen.getByText('Words 0')).toBeTruthy();
});

test('A failure is told once: by its card, or below the messages when none tells it', () => {
  const failure: MessagePart = {
    type: 'error',
    category: 'unknown',
    hint: '',
    text: 'No credit is left',
    raw: '402 Payment Required',
  };
  const failed = (...messages: ChatMessage[]) => draw({ status: 'error', messages });
  const told = () => screen.getAllByRole('alert').map((alert) => alert.textContent);
  const { rerender } = render(failed(say('assistant', 'a', failure)));
  // textContent joins title, reason and advice without spaces. The array has one entry, so the
  // status line below adds no second alert.
  expect(told()).toEqual(['Error402 Payment RequiredNo credit is left.']);
  // This message has no error part, so the list finds no error to quote and the status line falls
  // back to general words.
  rerender(failed(say('assistant', 'a', text('Half'))));
  expect(told()).toEqual(['Something went wrong, please try again']);
});
