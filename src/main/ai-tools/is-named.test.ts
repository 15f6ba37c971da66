/*
 * Pins down which addresses a text written by a person names, in one table of matches and one of
 * refusals. Each row holds the text first and the address second; the callbacks swap them, since
 * isNamed takes the address first.
 */
import { expect, test } from 'vitest';

import { isNamed } from './is-named';

// The last row shows that the text may go on after the address with a query, because "?" does not
// continue a word. The reverse is refused below: what the address holds has to stand in the text.
test.each([
  ['Save https://example.com/soup', 'https://example.com/soup'],
  ['Save example.com/soup', 'https://example.com/soup'],
  ['Save http://www.example.com/soup/', 'https://example.com/soup'],
  ['Save example.com/soup', 'https://www.example.com/soup/'],
  ['Can you save www.example.com?', 'https://example.com/'],
  ['Example.com/Soup, please', 'https://example.com/Soup'],
  ['SAVE EXAMPLE.COM/SOUP.', 'https://example.com/soup'],
  ['把example.com/soup存到Inbox', 'https://example.com/soup'],
  ['[Soup](https://example.com/soup?id=1#leek)', 'https://example.com/soup?id=1#leek'],
  ['看看 https://zh.wikipedia.org/wiki/汤_(食物)', 'https://zh.wikipedia.org/wiki/汤_(食物)'],
  ['Save example.com/soup?utm_source=phone', 'https://example.com/soup'],
])('%j names %s', (question, address) => expect(isNamed(address, question)).toBe(true));

// The last two addresses have no dot, so they fail before the text is searched.
test.each([
  ['Save example.com/soup', 'https://example.com.evil.org/soup'],
  ['Save example.com/soup', 'https://example.com@evil.org/soup'],
  ['Save example.com/soup', 'https://evil.org/example.com/soup'],
  ['Save example.com/soup', 'https://example.com/soup?diary=Today'],
  ['Save example.com/soup', 'https://example.com/soup/Today'],
  ['Save example.com/soup', 'https://example.com/SoUp'],
  ['Save example.com/soup', 'https://Today@example.com/soup'],
  ['Save my-example.com/soup.html', 'https://example.com/soup.html'],
  ['Save example.com/soups', 'https://example.com/soup'],
  ['Save example.com.au', 'https://example.com'],
  ['Save münchen.de', 'https://nchen.de'],
  ['Write to ada@example.com', 'https://example.com'],
  ['Show my diary', 'https://diary/'],
  ['Save example.com/soup', 'https://'],
])('%j does not name %s', (question, address) => expect(isNamed(address, question)).toBe(false));
