/*
 * Checks the rewriting of embeds as pairs of written and expected text, and the way back from an
 * address to its link.
 */
import { expect, test } from 'vitest';

import { preprocessObsidianImageEmbeds, readEmbedAddress } from './obsidian-embed';

// A picture loses its "#section", while "Plan#Week 1" keeps its heading, with "#" encoded as %23.
// Embeds in code and those without a target have to come back unchanged.
test.each([
  ['![[folder/diagram 1.png#section|300]]', '![300](obsidian-local-image:folder%2Fdiagram%201.png)'],
  ['![[图.png]] and ![[b]]', '![](obsidian-local-image:%E5%9B%BE.png) and ![](obsidian-local-image:b)'],
  ['![[Plan#Week 1|this week]]', '![this week](obsidian-local-image:Plan%23Week%201)'],
  ['`![[a.png]]`\n~~~\n![[b.png]]\n~~~', '`![[a.png]]`\n~~~\n![[b.png]]\n~~~'],
  ['```\r\na\r\n```\r\n![[b]]', '```\r\na\r\n```\r\n![](obsidian-local-image:b)'],
  [
    'So:\n\n    ![[a]]\n\n    ![[b]]\nEnd ![[c]]',
    'So:\n\n    ![[a]]\n\n    ![[b]]\nEnd ![](obsidian-local-image:c)',
  ],
  [
    '- A\n\n    ![[b]]\n\n    ![[c]]',
    '- A\n\n    ![](obsidian-local-image:b)\n\n    ![](obsidian-local-image:c)',
  ],
  ['| ![[a.png\\|40]] |', '| ![40](obsidian-local-image:a.png) |'],
  ['![[#heading]] ![[ ]]', '![[#heading]] ![[ ]]'],
])('%s becomes %s', (written, markdown) => expect(preprocessObsidianImageEmbeds(written)).toBe(markdown));

test('an address is read back, even one that was never encoded', () => {
  expect(readEmbedAddress('obsidian-local-image:a%2Fb%201.png')).toBe('a/b 1.png');
  // "%.p" is no valid escape, on which decodeURIComponent throws; the address has to come back as
  // it stands.
  expect(readEmbedAddress('obsidian-local-image:100%.png')).toBe('100%.png');
});
