/*
 * Checks how written image addresses are resolved and how paths with spaces are wrapped for the
 * Markdown parser.
 */
import { expect, test } from 'vitest';

import { bracketSpacedPictures, readPictureAddress } from './picture-address';

// Web and embed addresses stay encoded, absolute paths are decoded, and relative ones become embed
// addresses.
test.each([
  ['https://example.com/%20.png', 'https://example.com/%20.png'],
  ['obsidian-local-image:a%20b.png', 'obsidian-local-image:a%20b.png'],
  ['/home/me/%E7%AC%94%E8%AE%B0/a%20b.png', '/home/me/笔记/a b.png'],
  ['C:/Notes/a.png', 'C:/Notes/a.png'],
  ['pictures/a.png', 'obsidian-local-image:pictures%2Fa.png'],
  ['//elsewhere.example/a.png', 'obsidian-local-image:%2F%2Felsewhere.example%2Fa.png'], // found only in the vault
])('%s lies at %s', (written, address) => expect(readPictureAddress(written)).toBe(address));

// An `undefined` result falls back to the input through the default parameter, so those rows
// expect no change.
test.each([
  ['![a](/My Notes/photo (1).png)', '![a](</My Notes/photo (1).png>)'],
  ['![a](/a.png) ![b](/b c.PNG), and (d e.png)', '![a](/a.png) ![b](</b c.PNG>), and (d e.png)'],
  ['![a](</b c.png>) ![d](/e.png "f g.png") ![h](i) (j k.png)', undefined],
  ['`![a](/b c.png)`\n```\n![a](/b c.png)\n```', undefined],
])('%j', (text, changed = text) => expect(bracketSpacedPictures(text)).toBe(changed));
