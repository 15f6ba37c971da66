/*
 * Checks that calls written as text are found and hidden, while mere examples of calls stay text.
 * Each sample answer goes two ways, whole through findWrittenCalls and letter by letter through
 * CallFilter, and both must leave the same text. The last tests cover how long the filter holds
 * back JSON, and the exchange of text for calls inside a message.
 */
import { expect, test } from 'vitest';

import type { AssistantMessage } from '../llm';
import { CallFilter, findWrittenCalls, takeWrittenCalls } from './written-calls';

const TOOLS = [{ name: 'write_file' }, { name: 'read_note' }];
const ARGS = { path: 'New.md', content: 'tea {and}\n"milk" in `code`' };
const CALL = JSON.stringify({ name: 'write_file', arguments: ARGS });
const MARKED = `<tool_call>\n${CALL}\n</tool_call>`;
const READ = '{"name": "read_note", "parameters": {}}';
const TAGS = `<tool_call>\n<function=write_file>\n<parameter=path>\nNew.md\n</parameter>\n<parameter=content>\n${ARGS.content}\n</parameter>\n</function>\n</tool_call>`;

/** The text that is left, and the calls. */
function take(answer: string) {
  // Without a call findWrittenCalls returns undefined: the text is then the whole answer, and the
  // list has no calls.
  const { text, calls = [] } = findWrittenCalls(answer, TOOLS) ?? { text: answer };
  return [text, ...calls.map((call) => [call.name, call.arguments])];
}

function stream(text: string) {
  const filter = new CallFilter(TOOLS);
  // Single letters are the hardest split, since each mark arrives in pieces and the filter must
  // hold back its beginning.
  const shown = Array.from(text, (letter) => filter.add(letter)).join('');
  return shown + filter.release();
}

// Where words stand between two calls, the second is dropped with them; where only a line break
// does, both count. The inner quotes of the last row break its JSON, so the call keeps its name
// but has empty arguments.
test.each<[answer: string, text: string, ...calls: [string, object][]]>([
  [MARKED, '', ['write_file', ARGS]],
  [TAGS, '', ['write_file', ARGS]],
  [CALL, '', ['write_file', ARGS]],
  [READ, '', ['read_note', {}]],
  [`I'll save it.\n\n${MARKED}\n\nIt is saved. ${MARKED}`, "I'll save it.", ['write_file', ARGS]],
  [`${MARKED}\n<tool_call>${READ}</tool_call>`, '', ['write_file', ARGS], ['read_note', {}]],
  [
    `Like \`a <tool_call>\`:\n\`\`\`\n${MARKED}\n\`\`\`\n${TAGS}`,
    `Like \`a <tool_call>\`:\n\`\`\`\n${MARKED}\n\`\`\``,
    ['write_file', ARGS],
  ],
  [
    `<tool_call>{"name": "write_file", "arguments": {"path": "a", "content": "say "hi""}}</tool_call>`,
    '',
    ['write_file', {}],
  ],
])('%j holds a call, which nobody sees', (answer, ...found) => {
  expect(take(answer)).toEqual(found);
  // Blank lines before a call may already be shown when its mark arrives, whereas findWrittenCalls
  // trims them.
  expect(stream(answer).trimEnd()).toBe(found[0]);
});

test.each([
  `Write this:\n\`\`\`\n${MARKED}\n\`\`\``,
  `Write this:\n\`\`\`\n${MARKED}`,
  `\`\`\`md\n\`\`\`json\n{}\n\`\`\`\n${MARKED}\n\`\`\``,
  `Write \`\`${MARKED}\`\` or "${MARKED}".`,
  `So:\n> ${MARKED.replaceAll('\n', ' ')}`,
  `So:\n${MARKED.replace('write_file', 'get_weather')}\nIt rains.`,
  MARKED.slice(0, -20),
  `${CALL}\n\nThis is the call.`,
  'A <tool_call> opens a call, a </tool_call> ends it.',
  '{"name": "Green tea", "price": 3}',
  'See [[Tea]], a < b and <table><tr><td>c</td></tr></table> <t',
])('%j is a text', (answer) => {
  expect(take(answer)).toEqual([answer]);
  // Nothing is trimmed here: what was held back in doubt must come out unchanged on release.
  expect(stream(answer)).toBe(answer);
});

test('a long answer in JSON is shown while it streams', () => {
  const filter = new CallFilter(TOOLS);
  const json = JSON.stringify({ name: 'tea', steps: 'Boil the water. '.repeat(10) });
  // Without a release, add alone must return all 185 characters. They are held until 100 follow
  // the brace without a key for arguments, then shown at once.
  expect(Array.from(json, (letter) => filter.add(letter)).join('')).toBe(json);
});

test('a server may pass on one call of several as text', () => {
  const sent = { type: 'toolCall' as const, id: '1', name: 'read_note', arguments: {} };
  const message: AssistantMessage = {
    role: 'assistant',
    content: [{ type: 'text', text: `I look.\n${MARKED}` }, sent],
    api: '',
    provider: '',
    model: '',
    stopReason: 'toolUse',
    timestamp: 0,
  };
  expect(takeWrittenCalls(message, TOOLS)).toBe(true);
  const written = {
    type: 'toolCall',
    id: expect.stringMatching(/^\w{9}$/),
    name: 'write_file',
    arguments: ARGS,
  };
  // The written call takes the place of its text, ahead of the call that was sent properly.
  expect(message.content).toEqual([{ type: 'text', text: 'I look.' }, written, sent]);
});
