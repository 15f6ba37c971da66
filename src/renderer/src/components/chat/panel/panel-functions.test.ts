/*
 * Checks functions that prepare chat data for display, export or sending: the Markdown export, the
 * split of attachments, the preview for the pet, and the short texts about sub-agents. The
 * functions are called directly with hand-made data, and nothing is rendered. Several cases share
 * one text helper and one finished bash call, which some of them spread and alter, so a change to
 * either reaches more than one test.
 */
import { expect, test } from 'vitest';

import { partsOfSentFiles } from '../../../../../shared/sent-file-parts';
import type { MessagePart, ToolCallPart } from '../../../../../shared/types/messages';
import { createAttachment } from '../input/attachments/create-attachment';
import { toMarkdown } from './export-conversation';
import { getChatTextPreview } from './pet/chat-text-preview';
import { splitAttachments } from './split-attachments';
import { formatElapsed } from './subagent/elapsed-time';
import { summarizeArgs, summarizeResult } from './subagent/tool-summaries';

const text = (value: string): MessagePart => ({ type: 'text', text: value });
const call: ToolCallPart = {
  type: 'tool_call',
  name: 'bash',
  args: '{"command":"ls"}',
  callId: '1',
  status: 'done',
};

test('a conversation is exported with what was said and shown, and which tools were called', () => {
  const createdAt = Date.UTC(2026, 0, 2);
  const question = JSON.stringify({ title: 'Which?', options: [{ label: 'Green tea', value: 'green' }] });
  const picture: ToolCallPart = {
    ...call,
    name: 'generate_image',
    args: '{}',
    result: '{"success":true,"filePath":"/my tea.png"}',
  };
  const messages = [
    { id: '0', role: 'user' as const, createdAt, isMeta: true, parts: [text('Prompt of a scenario')] },
    {
      id: '1',
      role: 'user' as const,
      createdAt,
      parts: [
        ...partsOfSentFiles({ images: [{ path: '/a.png', mimeType: 'image/png' }], files: ['/a.pdf'] }),
        text('Hi'),
      ],
    },
    {
      id: '2',
      role: 'assistant' as const,
      createdAt,
      parts: [{ type: 'reasoning', text: 'Hm\nyes' } as const, call, text('Done')],
    },
    {
      id: '3',
      role: 'assistant' as const,
      createdAt,
      parts: [{ ...call, name: 'ask_user', args: question, result: '["green","Mint"]' }, picture],
    },
    {
      id: '4',
      role: 'assistant' as const,
      createdAt,
      parts: [{ ...picture, result: '{"filePath":"/images/bee.png"}' }],
    },
    { id: '5', role: 'assistant' as const, createdAt, parts: [text('Look:\n![](bee.png)\n```js\nstopp')] },
  ];
  // The meta message leaves no trace. The answer "green" appears under its label "Green tea",
  // while "Mint" matches no option and stays as it is. The path from message 4 turns up where
  // message 5 names bee.png, and the code block left open there gets its closing fence.
  expect(toMarkdown({ id: 'a', title: 'Tea', createdAt, updatedAt: 0, messages })).toBe(`# Tea

> Created: ${new Date(createdAt).toLocaleString()}

## User

![a.png](</a.png>)

[a.pdf](</a.pdf>)

Hi

## Assistant

> Hm
> yes

\`[bash]\` {"command":"ls"}

Done

## Assistant

\`[ask_user]\` ${question}
**User:** Green tea, Mint

\`[generate_image]\` {}
![my tea.png](</my tea.png>)

## Assistant

\`[generate_image]\` {}

## Assistant

Look:
![](</images/bee.png>)
\`\`\`js
stopp
\`\`\`
`);
});

test('images are sent with their absolute path, all other files with their path in the vault', () => {
  const files = [
    createAttachment('Notes/a.md', '1', '/vault/Notes/a.md'),
    createAttachment('Photo.PNG', '2', '/vault/Photo.PNG'),
    createAttachment('b.heic', '3', '/vault/b.heic'),
  ];
  expect(splitAttachments(files)).toEqual({
    docRefs: ['Notes/a.md', 'b.heic'],
    imageRefs: [{ path: '/vault/Photo.PNG', mimeType: 'image/png' }],
  });
  // toEqual treats an undefined property like an absent one, so this line rules out empty arrays,
  // not missing keys.
  expect(splitAttachments([])).toEqual({ docRefs: undefined, imageRefs: undefined });
});

// In the long text the last 880 and 3520 characters hold only "end" and blanks, so the reader has
// to widen its window to 14080, past all 12003 characters, before it finds enough words.
test.each<[string, MessagePart[], string]>([
  ['nothing but tools', [call], ''],
  ['blanks and line breaks', [text(' One\n\n two '), call, text('  '), text('three')], 'One two three'],
  ['a long text', [text(`${'a '.repeat(4000)}${' '.repeat(4000)}end`)], `${'a '.repeat(200)}end`.slice(-220)],
])('the pet gets the end of an answer as preview: %s', (_, parts, preview) => {
  expect(getChatTextPreview(parts)).toBe(preview);
});

// Minutes run on past 60: 3725 seconds are 62 minutes and 5 seconds, without an hour part.
test.each([
  [59, '59s'],
  [61, '1:01'],
  [3725, '62:05'],
])('%i seconds read %s', (seconds, shown) => expect(formatElapsed(0, seconds * 1000)).toBe(shown));

test('the calls of a sub-agent say in a few words what they are about and what came of them', () => {
  expect(summarizeArgs('query_vault_db', JSON.stringify({ sql: 'S'.repeat(70) }))).toBe('S'.repeat(60));
  expect(summarizeArgs('write_file', '{"path":"a.md"}')).toBe('a.md');
  // Arguments cut off in the middle of their JSON must give an empty summary instead of throwing.
  expect([summarizeArgs('write_file', '{"path'), summarizeArgs('bash', '{"path":"a"}')]).toEqual(['', '']);
  // One result per case: counted rows, counted characters, a path, an object with nothing to tell,
  // plain text cut to 40 characters, a bare JSON null, and no result yet.
  const results = [
    '{"rows":[1,2]}',
    '{"content":"abc"}',
    '{"path":"a.md"}',
    '{}',
    'x'.repeat(50),
    'null',
    undefined,
  ];
  expect(results.map((result) => summarizeResult(result, 'zh'))).toEqual([
    '2 条结果',
    '3 字符',
    'a.md',
    '',
    'x'.repeat(40),
    'null',
    '',
  ]);
});
