import { expect, test } from 'vitest';

import { copyWithoutStyles } from './copy-without-styles';

copyWithoutStyles();

/** Selects the contents of the element that matches, and copies. */
function copy(html: string, selected: string): string | undefined {
  document.body.innerHTML = html;
  getSelection()?.selectAllChildren(document.querySelector(selected)!);
  const copied = new Map<string, string>();
  const clipboardData = { setData: (type: string, data: string) => copied.set(type, data) };
  document.dispatchEvent(Object.assign(new Event('copy', { cancelable: true }), { clipboardData }));
  return copied.get('text/html');
}

test.each([
  ['<p style="color: white">a <b class="x">b</b></p>', '.reading', '<p>a <b>b</b></p>'],
  ['<pre class="y"><code><i>a\n b</i></code></pre>', 'i', '<pre><code>a\n b</code></pre>'], // keeps its lines
  ['<figure><figcaption>JS <button>Copy</button></figcaption>a</figure>', '.reading', '<figure>a</figure>'],
  [
    '<button class="image-frame"><img src="a.png" alt="A" hidden=""></button><a href="#fn">1</a><a href="https://a.org/">b</a>',
    '.reading',
    '<img src="a.png" alt="A"><a>1</a><a href="https://a.org/">b</a>',
  ],
])('%s', (html, selected, copied) =>
  expect(copy(`<div class="reading">${html}</div>`, selected)).toBe(copied),
);

test('other text is copied as the browser does it', () => {
  expect(copy('<p id="a">b</p>', '#a')).toBeUndefined();
});
