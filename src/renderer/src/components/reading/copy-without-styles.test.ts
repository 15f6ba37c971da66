/*
 * Fires copy events at small pages and compares what lands on the clipboard, as HTML and as plain
 * text. Each test fills the body and sets a selection before it dispatches the event, since the
 * listener reads the selection from the document at that moment. Body and selection are shared by
 * the tests, so each test replaces both.
 */
import { expect, test } from 'vitest';

import { copyWithoutStyles } from './copy-without-styles';

// One listener serves the tests below, as nothing takes it off the document again.
copyWithoutStyles();

/** Selects the contents of the element that matches, and copies. */
function copy(html: string, selected: string): string | undefined {
  document.body.innerHTML = html;
  getSelection()?.selectAllChildren(document.querySelector(selected)!);
  return copySelection();
}

/**
 * Returns undefined if the listener wrote nothing of this type. The selection outlives the event,
 * so a test can call this twice, for HTML and for plain text.
 */
function copySelection(type = 'text/html'): string | undefined {
  const copied = new Map<string, string>();
  const clipboardData = { setData: (kind: string, data: string) => copied.set(kind, data) };
  document.dispatchEvent(Object.assign(new Event('copy', { cancelable: true }), { clipboardData }));
  return copied.get(type);
}

/**
 * Yields the text nodes at any depth in document order, and never the element itself.
 */
function* textsOf(element: Element): Generator<Node> {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) yield walker.currentNode;
}

// In the second case only the inside of `i` is selected, so `i` is lost, while the `code` and
// `pre` around it are put back. In the last case "#fn" means nothing outside the window, so that
// link loses its href.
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

const table =
  '<table class="t"><thead><tr><th>Plant</th><th>Price</th></tr></thead><tbody><tr><td>Tomato</td><td>1.50</td></tr><tr><td>Chard</td><td>2</td></tr></tbody></table>';
/**
 * Counts 1, 2, 3 outside and 3, 4 inside: a copy from "b" on needs a start of 3 for the outer list
 * and 4 for the inner one.
 */
const steps = '<ol><li>Sow</li><li>Water</li><li>Wait<ol start="3"><li>a</li><li>b</li></ol></li></ol>';
const changes = '<pre class="diff-view"><span>-a</span><span>+b</span></pre>';

// A range over several cells gets its table back, but one within a single cell stays a text:
// "Tomato".
test.each([
  [table, 'th', 'tr:last-child td:last-child', table.replace(' class="t"', '')],
  [
    table,
    'td',
    'tr:last-child td:last-child',
    '<table><tbody><tr><td>Tomato</td><td>1.50</td></tr><tr><td>Chard</td><td>2</td></tr></tbody></table>',
  ],
  [table, 'td', 'td', 'Tomato'],
  [steps, 'li:nth-child(2)', 'li:nth-child(3)', steps.replace('<ol><li>Sow</li>', '<ol start="2">')],
  [
    `${steps}<p>End</p>`,
    'ol ol li:last-child',
    'p',
    '<ol start="3"><li><ol start="4"><li>b</li></ol></li></ol><p>End</p>',
  ],
  [changes, 'span', 'span:last-child', '<pre><span>-a\n</span><span>+b\n</span></pre>'],
])('of %s from "%s" to "%s" is copied with its frame', (html, first, last, copied) => {
  document.body.innerHTML = `<div class="reading">${html}</div>`;
  const [start] = textsOf(document.querySelector(first)!);
  // The third step ends in its inner list, so its last text is "b", not "Wait".
  const lastText = [...textsOf(document.querySelector(last)!)].at(-1)!;
  getSelection()?.setBaseAndExtent(start!, 0, lastText, lastText.textContent!.length);
  expect(copySelection()).toBe(copied);
});

test('three clicks on a step copy no beginning of the next one', () => {
  document.body.innerHTML = '<ol class="reading"><li><p>Sow</p></li><li><p>Water</p></li></ol>';
  const [sow, water] = textsOf(document.body);
  // The range ends at offset 0 of the second `p`, so its clone ends in an empty `p` within an
  // empty `li`.
  getSelection()?.setBaseAndExtent(sow!, 0, water!.parentNode!, 0);
  expect(copySelection()).toBe('<ol><li><p>Sow</p></li></ol>');
});

test('steps keep their numbers in plain text, and the page stays as it was', () => {
  document.body.innerHTML = `<div class="reading">${steps}</div>`;
  const before = document.body.innerHTML;
  // "2. " is put in front of the text where the range starts, so the selection misses it and it is
  // added by hand; "3. " lies within the range.
  const [, water, wait] = textsOf(document.body);
  getSelection()?.setBaseAndExtent(water!, 0, wait!, 4);
  expect(copySelection('text/plain')).toBe('2. Water3. Wait'); // a real page has lines
  expect(document.body.innerHTML).toBe(before);
  expect(String(getSelection())).toBe('WaterWait');
});

// Counting from the start would give the second step 3 + 1 = 4, but its own value goes first.
test('steps that do not count on keep the numbers they have', () => {
  const answers = '<ol start="3"><li value="3">Too late</li><li value="7">Too early</li></ol>';
  document.body.innerHTML = `<div class="reading">${answers}</div>`;
  getSelection()?.selectAllChildren(document.body);
  expect(copySelection()).toContain(answers);
  expect(copySelection('text/plain')).toBe('3. Too late7. Too early');
});

// It is enough that the selection contains a `.reading`; it need not lie in one.
test('a question keeps its lines beside its answer, and folded thoughts stay behind', () => {
  const thoughts = '<div class="folding-body">Hm.</div><div class="folding-body" data-open="">So.</div>';
  const question = '<p class="whitespace-pre-wrap">1 Mill Lane\n<span>@Plan</span>\nBristol</p>';
  expect(copy(`<main>${question}${thoughts}<p class="reading">Yes.</p></main>`, 'main')).toBe(
    '<p>1 Mill Lane<br><span>@Plan</span><br>Bristol</p><div>So.</div><p>Yes.</p>',
  );
});

// Undefined means that the listener left before writing, so the browser's own copy goes ahead.
test('other text is copied as the browser does it', () => {
  expect(copy('<p id="a">b</p>', '#a')).toBeUndefined();
});
