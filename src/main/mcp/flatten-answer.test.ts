/*
 * Checks which text the model gets for each shape of a tool's answer.
 */
import { expect, test } from 'vitest';

import { flattenAnswer } from './flatten-answer';

/**
 * 800,000 base64 characters stand for 600,000 bytes; divided by 1024 that is 585.9, rounded up to
 * 586 KB.
 */
const bytes = 'A'.repeat(800_000);

// Only binary content is replaced by its type and size. A resource with `text` instead of `blob`
// is quoted as JSON with its whole block, and `structuredContent` counts only when `content` is an
// empty list, so the same data is not given twice.
test.each<[shape: string, answer: Record<string, unknown>, text: string]>([
  [
    'texts',
    {
      content: [
        { type: 'text', text: 'a', annotations: {} },
        { type: 'text', text: 'b' },
      ],
    },
    'a\nb',
  ],
  ['a picture', { content: [{ type: 'image', data: bytes, mimeType: 'image/png' }] }, '[image/png, 586 KB]'],
  [
    'a recording',
    { content: [{ type: 'audio', data: bytes, mimeType: 'audio/wav' }] },
    '[audio/wav, 586 KB]',
  ],
  [
    'a file',
    {
      content: [
        { type: 'resource', resource: { uri: 'file:///a.pdf', mimeType: 'application/pdf', blob: bytes } },
      ],
    },
    '[application/pdf, 586 KB] file:///a.pdf',
  ],
  [
    'a text file',
    { content: [{ type: 'resource', resource: { uri: 'file:///a.md', text: 'Hi' } }] },
    '{"type":"resource","resource":{"uri":"file:///a.md","text":"Hi"}}',
  ],
  [
    'a link',
    { content: [{ type: 'resource_link', uri: 'file:///a' }] },
    '{"type":"resource_link","uri":"file:///a"}',
  ],
  ['data only', { content: [], structuredContent: { degrees: 20 } }, '{"degrees":20}'],
  [
    'data and its text',
    { content: [{ type: 'text', text: '20' }], structuredContent: { degrees: 20 } },
    '20',
  ],
  ['a plain text', { content: 'Hi' }, 'Hi'],
])('%s as the answer of a tool', (_shape, answer, text) => expect(flattenAnswer(answer)).toBe(text));
