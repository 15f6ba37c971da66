/*
 * Checks what LiveMessage sends to a window by writing each event down as a line of text. The
 * recorder also replays every incremental update on its copy of the previous snapshot and compares
 * the result with the full payload, so an update that loses text fails in whichever test uses it.
 * The other tests cover paragraph breaks, late reasoning tags and the path in unfinished tool
 * arguments.
 */
import { expect, test } from 'vitest';

import type { EventSink, Growth } from '../../../platform/desktop/types';
import type { ToolCallBlock } from '../../../platform/llm';
import type { ChatMessage, MessagePart } from '../../../shared/types/messages';
import { LiveMessage } from './live-message';
import { extractPathFromPartialArgs } from './tool-preview';

/** Records each event as one line. A "+" marks an incremental update, for which only the added text is sent. */
function record() {
  const lines: string[] = [];
  let known: { message: ChatMessage } | undefined;

  // A payload without a message is a delta. Its line leaves out the first remaining value, the
  // session id, so this relies on the order in which LiveMessage builds its payloads.
  const note = (payload: unknown, growth?: Growth) => {
    type Payload = Record<string, unknown> & { message?: ChatMessage };
    const { seq, message, assistantMessageId: _, ...rest } = payload as Payload;
    if (!message) return void lines.push(`${String(seq)}: ${Object.values(rest).slice(1).join(' ')}`);
    lines.push(`${growth ? '+' : ' '} ${String(rest.status)}: ${message.parts.map(describe).join(' | ')}`);
    if (growth && known) expect(grown(known, growth)).toEqual(payload);
    // A deep copy, because `grown` changes it in place and would otherwise alter the parts that
    // LiveMessage still holds.
    known = structuredClone({ ...rest, message });
  };
  const sink: EventSink = {
    send: (_channel, ...payload) => note(payload[0]),
    sendGrowing: (_channel, _stream, payload, growth) => note(payload, growth),
    isDestroyed: () => false,
  };
  return { lines, sink };
}

/**
 * The path is ['message', 'parts', index, 'text'], so element 2 selects the part. For a tool call
 * the added text is empty and nothing changes.
 */
function grown(known: { message: ChatMessage }, { path, added }: Growth) {
  const part = known.message.parts[Number(path[2])];
  if (part?.type === 'text') part.text += added;
  return known;
}

const describe = (part: MessagePart) =>
  part.type === 'tool_call' ? `${part.status} ${part.args}` : 'text' in part && part.text;

test('each delta is sent before the snapshot that contains it, and growing text is sent incrementally', () => {
  const { lines, sink } = record();
  const live = new LiveMessage(sink, 'talk', 'answer');
  const call: ToolCallBlock = {
    type: 'toolCall',
    id: 'c1',
    name: 'write_file',
    arguments: {},
    partialArgs: '',
  };
  const write = (text: string) => {
    call.partialArgs += text;
    live.prepareCall(call, text);
  };

  live.startTurn();
  live.addText('Hel');
  live.addText('lo');
  live.prepareCall(call);
  // The quote triggers a parse, but the path is still open, so only an empty update follows. The
  // next piece closes it and the arguments appear; after that the comma parses nothing.
  write('{"path":"a');
  write('.md"');
  write(',');
  live.startCall('c1', 'write_file', '{"path":"a.md"}');
  live.endCall('c1', 'write_file', 'no room', true);
  live.endTurn();
  live.startTurn();
  // No paragraph break comes before this text, since the tool call came after "Hello". The final
  // snapshot therefore joins both turns to "Hello!".
  live.addText('!');
  live.end('done');

  expect(lines).toEqual([
    '1: Hel',
    '  streaming: Hel',
    '2: lo',
    '+ streaming: Hello',
    '3: c1 write_file {} preparing',
    '  streaming: Hello | preparing {}',
    '+ streaming: Hello | preparing {}',
    '4: c1 write_file {"path":"a.md","_partial":true} preparing',
    '  streaming: Hello | preparing {"path":"a.md","_partial":true}',
    '5: c1 write_file {"path":"a.md","_partial":true} preparing',
    '+ streaming: Hello | preparing {"path":"a.md","_partial":true}',
    '6: c1 write_file {"path":"a.md"}',
    '  streaming: Hello | calling {"path":"a.md"}',
    '7: c1 write_file no room true',
    '  error: Hello | error {"path":"a.md"}',
    '8: !',
    '  streaming: !',
    '  done: Hello!',
  ]);
});

// A path counts once its own string is closed, even if the JSON around it is cut off. A
// half-written path or one inside a nested object gives null.
test.each([
  ['{"path": "notes/draft.md", "content": "# Hel', 'notes/draft.md'],
  ['{"path": "notes/dra', null],
  ['{"file": {"path": "inner.md"}}', null],
])('the path in %j', (partialArgs, path) => expect(extractPathFromPartialArgs(partialArgs)).toBe(path));

test('the text of the next turn starts a new paragraph', () => {
  const live = new LiveMessage(record().sink, 'talk', 'answer');
  for (const answer of ['One', 'Two']) {
    live.startTurn();
    // Only this first delta of a turn meets an empty list of parts, so the break goes before "Two"
    // and not before the full stop.
    live.addText(answer);
    live.addText('.');
    live.endTurn();
  }
  expect(live.text).toBe('One.\n\nTwo.');
});

// The closing tag turns text that was already shown into reasoning. One part becomes two, which
// needs a full snapshot; "lo" then only extends the last part.
test('reasoning that has only a closing tag is separated for those who watch, too', () => {
  const { lines, sink } = record();
  const live = new LiveMessage(sink, 'talk', 'answer');
  live.startTurn();
  for (const text of ['Hm.\n', '</think>\n\nHel', 'lo']) live.addText(text);
  // Keeps the snapshots, whose lines start with a space or a plus, and drops the numbered deltas.
  expect(lines.filter((line) => /^[ +] /.test(line))).toEqual([
    '  streaming: Hm.\n',
    '  streaming: Hm. | Hel',
    '+ streaming: Hm. | Hello',
  ]);
});
