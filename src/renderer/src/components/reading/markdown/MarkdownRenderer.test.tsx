/*
 * Renders Markdown to a page and checks what a reader would find there: elements, text, addresses
 * and the calls that clicks cause. Most tests draw a text once and query its container; those on
 * streaming render the same component again with a longer text. Long texts and pictures may arrive
 * after the first render, so these tests wait for them. The bridge is set up anew before each test
 * and records the calls that leave the window.
 */
import { act, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../tests/support/window/played-bridge';
import { MarkdownRenderer } from './MarkdownRenderer';

let bridge: ReturnType<typeof playBridge>;
beforeEach(() => {
  bridge = playBridge();
});

/**
 * The options are further props of the renderer, such as the handlers for links.
 */
const draw = (content: string, options = {}) =>
  render(<MarkdownRenderer content={content} {...options} />).container;

// Notes are numbered by their first mention, not by the order of their definitions: b is 1, a is
// 2, the inline note is 3. D is mentioned only within a note, and so comes last. A second mention
// of b repeats its 1.
test('links and footnotes find what explains them elsewhere in the text', () => {
  const text = draw(`A[^b], B[^a] and [the page][p].

- C[^b]^[inline **note**]

[p]: https://example.com/p
[^a]: Note A, not D[^d]
[^b]: Note B
[^d]: Note D`);
  expect([...text.querySelectorAll('sup')].map((mark) => mark.textContent)).toEqual([
    '1',
    '2',
    '1',
    '3',
    '4', // in a note
  ]);
  expect([...text.querySelectorAll('section li')].map((note) => note.textContent?.trim())).toEqual([
    'Note B ↩',
    'Note A, not D4 ↩',
    'inline note ↩',
    'Note D ↩',
  ]);
  // The hash includes its "#", so it serves as the selector of the note.
  const [first] = text.querySelectorAll<HTMLAnchorElement>('sup a');
  expect(text.querySelector(first!.hash)?.textContent).toContain('Note B');
  expect(screen.getByText('the page').getAttribute('href')).toBe('https://example.com/p');
});

// A bare address ends before Chinese punctuation, a dash or an ellipsis, but keeps a bracket that
// it opened itself, as in "b_(c)". Where the author marked the limits, with angle brackets or as
// the target of a link, such signs belong to the address and are percent-encoded. Addresses in
// code are no links.
test.each([
  ['官网是https://example.com/abc，点击**登录**。', ['https://example.com/abc']],
  [
    '见（https://a.org/b_(c)）和“www.a.org/x_y_z”、https://b.org/?q=1,2!。',
    ['https://a.org/b_(c)', 'http://www.a.org/x_y_z', 'https://b.org/?q=1,2'],
  ],
  ['See https://a.org/b… or https://c.org/d—it is new.', ['https://a.org/b', 'https://c.org/d']],
  ['**https://a.org/**，(https://b.org/)；', ['https://a.org/', 'https://b.org/']],
  [
    '<https://a.org/？a> [“b”，https://c.org/，d](https://b.org/，b) `https://c.org/，`',
    ['https://a.org/%EF%BC%9Fa', 'https://b.org/%EF%BC%8Cb'],
  ],
  ['[a][b]：https://a.org/。\n\n[b]: https://b.org/，b', ['https://b.org/%EF%BC%8Cb', 'https://a.org/']],
])('the links of %s end where the address ends', (content, addresses) => {
  const text = draw(content);
  expect([...text.querySelectorAll('a')].map((link) => link.getAttribute('href'))).toEqual(addresses);
});

// Two spaces, a `<br>` and a bare line end each give one break, and a `<br>` followed by a line
// end does not give two.
test.each([
  ['Hartley Heating\n12 **Mill** Lane\nBristol', ['Hartley Heating', '12 Mill Lane', 'Bristol']],
  ['- 春天来了，\n  关窗。', ['春天来了，', '关窗。']],
  ['> [!tip] Tea\n> One  \n> two<br>\n> three', ['One', 'two', 'three']],
])('the lines of %j stay lines', (content, lines) => {
  const drawn = draw(content);
  const text = drawn.querySelector('.callout-body') ?? drawn;
  // A `br` leaves no trace in `textContent`, so each becomes a sign to split at.
  text.querySelectorAll('br').forEach((end) => end.replaceWith('|'));
  const read = (text.textContent ?? '').split('|').map((line) => line.replace(/\s+/g, ' ').trim());
  expect(read).toEqual(lines);
});

// One `table` and two `th` make three: a second table or a repeated head would raise the count.
// The links and the note are defined after the table, so its rows need definitions from outside
// it.
test('a long table is one table, with all its rows, links and footnotes', async () => {
  const rows = Array.from({ length: 5000 }, (_, row) => `| ${row} | [p] |`);
  const text = draw(`| n | page |\n|---|---|\n${rows.join('\n')}\n| last | x[^a] |\n\n[p]: /p\n[^a]: Note`);
  await waitFor(() => expect(text.querySelectorAll('tbody tr')).toHaveLength(5001));
  expect(text.querySelectorAll('table, th')).toHaveLength(3);
  expect(text.querySelectorAll('td a[href="/p"]')).toHaveLength(5000);
  expect([...text.querySelectorAll('tr')].at(-1)?.textContent).toBe('lastx1');
});

// The same address is shown as an image but gives an empty href as a link, and a data address of
// another type gives no image.
test('an image that is written out in the text is shown, and nothing else opens a data address', () => {
  const image = 'data:image/png;base64,iVBORw0KGgo=';
  const text = draw(`![dot](${image}) [link](${image}) ![page](data:text/html,x)`);
  expect([...text.querySelectorAll('img')].map(({ src }) => src)).toEqual([image]);
  expect(text.querySelector('a')?.getAttribute('href')).toBe('');
});

// The icon of the callout is an `svg` too, with the class `lucide`, and is left out of the count.
// Both script and data addresses give an empty href, while the path on the disk stays.
test('what a text says is never markup, and its links run nothing', () => {
  const text = draw(`<img src=x onerror="api.deleteAll()"> a<br>b <!-- hidden -->

<iframe src="https://evil.example"></iframe>

[run](javascript:alert(1)) ![x](javascript:alert(1)) [file](C:/a.txt) [data](data:text/html,x)

> [!note] <script>alert(1)</script>
> <svg onload=alert(1)>`);
  expect(text.querySelectorAll('iframe, script, img, svg:not(.lucide)')).toHaveLength(0);
  expect(text.textContent).toContain('a\nb');
  expect(text.textContent).not.toMatch(/hidden|onerror|iframe|</);
  expect([...text.querySelectorAll('a')].map((link) => link.getAttribute('href'))).toEqual([
    '',
    'C:/a.txt',
    '',
  ]);
});

test('web links open where the reader wants them, and no other link leads anywhere', () => {
  const openPreview = vi.fn();
  draw('[web](https://example.com/a) and [note](other.md)', { onOpenWebPreview: openPreview });
  const click = (text: string, keys = {}) =>
    screen
      .getByText(text)
      .dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ...keys }));
  // `dispatchEvent` returns false when a handler has prevented the default.
  expect(click('web')).toBe(false); // the window itself must not go there
  click('web', { ctrlKey: true });
  // This click must add nothing to either list of calls below.
  click('note');
  expect(openPreview.mock.calls).toEqual([['https://example.com/a']]);
  expect(bridge.callsOf('openExternal')).toEqual([['https://example.com/a']]);
});

// The link lies within the bold text, so a run handled once for each level around it would give
// more than two marks.
test('code is left alone, and each run of text is worked on once', () => {
  const text = draw('**bold ==mark== [==link==](#a)** `==code== /x` \n\n```\n==a== /b\n```\n\n3. c\n4. d');
  expect([...text.querySelectorAll('mark')].map((mark) => mark.textContent)).toEqual(['mark', 'link']);
  expect([...text.querySelectorAll('code')].map((code) => code.textContent)).toEqual([
    '==code== /x',
    '==a== /b',
  ]);
  expect(text.querySelector('ol')?.start).toBe(3);
});

// An open fence may still be completed, so it shows that it is loading. Once the fence is closed
// the chart is final, and its error appears although the text goes on streaming.
test('an incomplete chart shows no error while the text is streaming', async () => {
  const text = 'A chart:\n\n```echarts\n{"series": [';
  const { container, rerender } = render(<MarkdownRenderer content={text} isStreaming />);
  expect(container.textContent).toContain('Loading the chart...');
  rerender(<MarkdownRenderer content={`${text}\n\`\`\`\n\nAfter it`} isStreaming />);
  await waitFor(() => expect(container.textContent).toContain('This is not valid JSON'));
  expect(container.textContent).toContain('After it');
});

test('a streaming text arrives whole, and only its end is rendered again', async () => {
  const { container, rerender } = render(<MarkdownRenderer content="" isStreaming />);
  const words = Array.from({ length: 60 }, (_, index) => `Paragraph ${index} of **many**.\n\n`);
  let text = '';
  for (const word of words) {
    text += word;
    rerender(<MarkdownRenderer content={text} isStreaming />);
    // The pause lets pending work run between two pieces, as it would in a real stream.
    await act(() => new Promise((resolve) => setTimeout(resolve, 2)));
  }
  // Compared by identity below: had the end of the stream rendered the text afresh, this would be
  // another element with the same words.
  const first = container.querySelector('p');
  rerender(<MarkdownRenderer content={text} />);
  expect(container.querySelectorAll('p')).toHaveLength(60);
  expect(container.querySelector('p')).toBe(first);
});

// The minus sign folds the callout, and without a title the name of its type is the heading. A
// closed body is not rendered at all, so the text is the heading alone.
test('a folded callout opens with a click, and closes with the next', () => {
  const text = draw('> [!warning]-\n> Mind **the gap**');
  const card = screen.getByRole('region', { name: 'Warning, closed' });
  expect(text.textContent).toBe('Warning');
  act(() => card.click());
  expect(text.querySelector('strong')?.textContent).toBe('the gap');
  act(() => card.click());
  expect(text.textContent).toBe('Warning');
});

// The played bridge answers with the path itself in base64, so each `src` tells which path was
// asked for. Names from the vault are decoded first ("c%20d.png" is "c d.png") and resolved
// against the active note.
test('pictures come from the web, from the disk and from the vault', async () => {
  bridge.play({
    imageGetData: async (path) => `data:image/png;base64,${btoa(path)}`,
    resolveObsidianImagePath: async (note, link) => (link === 'gone.png' ? null : `/vault/${note}/${link}`),
  });
  const text = draw(
    '![web](https://example.com/a.png) ![300x200](C:/b.png) ![](obsidian-local-image:c%20d.png) ![](obsidian-local-image:gone.png)',
    { activeFilePath: 'n.md' },
  );
  expect(bridge.callsOf('imageGetData')).toEqual([]); // not before they come near the view, or are printed
  // Printing needs the pictures that were never scrolled into view, so this event loads them
  // without a layout.
  act(() => void window.dispatchEvent(new Event('beforeprint')));
  await waitFor(() => expect(text.textContent).toContain('This image could not be loaded: gone.png'));
  const data = (path: string) => `data:image/png;base64,${btoa(path)}`;
  expect([...text.querySelectorAll('img')].map(({ src, style }) => [src, style.width, style.height])).toEqual(
    [
      ['https://example.com/a.png', '', ''],
      [data('C:/b.png'), '300px', '200px'],
      [data('/vault/n.md/c d.png'), '', ''],
    ],
  );
});

// Each sign opens something that is never closed or nests ever deeper, save for the plain words.
// The nested list indents by two more spaces a line, which adds up to about nine million
// characters. The time limit holds for all ten texts together.
test('a text made to keep the parser busy for minutes is shown as it stands', () => {
  const started = performance.now();
  const nested = Array.from({ length: 3000 }, (_, depth) => `${'  '.repeat(depth)}- a`).join('\n');
  const signs = ['[', '> ', '- ', '*a ', '![[', '`a``', '^[', ' /a', 'word '];
  for (const text of [...signs.map((sign) => sign.repeat(40_000)), nested]) {
    const drawn = draw(text).textContent ?? '';
    expect(drawn.length).toBeGreaterThan(7000); // the rest renders when it is scrolled into view
    expect(text.startsWith(drawn.slice(0, 7000))).toBe(true);
  }
  expect(performance.now() - started).toBeLessThan(10_000);
});

// Only the number of paragraphs counts here, and they may arrive in several steps.
test('a very long text arrives whole', async () => {
  const text = draw('a\n\n'.repeat(600));
  await waitFor(() => expect(text.querySelectorAll('p')).toHaveLength(600));
});

// A sign with a letter or digit on both sides is part of a measure or a sum, as in "60cm*40cm".
test.each([
  ['等5~10分钟，再等3~5分钟，~~不加糖~~。', '不加糖'],
  ['尺寸60*40*30cm或60cm*40cm*30cm，*仅供*参考。', '仅供'],
  ['12*4=48, 3*5=15, `2*3*4`, **2*3** m', '2*3'],
])('signs between numbers stay: %s', (content, marked) => {
  const text = draw(content);
  // Takes out only the signs that mark something. `\w` knows no Chinese characters, so the stars
  // around "仅供" go, while the one in "2*3" has a digit on each side and stays.
  expect(text.textContent).toBe(content.replaceAll(/~~|`|(?<!\w)\*+|\*+(?!\w)/g, ''));
  expect(text.querySelector('del, em, strong')?.textContent).toBe(marked);
});

// The repeated 12 stays, but an inner list written as 1, 1 counts on as 1, 2.
test.each([
  ['3. wrong\n7. wrong\n> 2. a\n> 5. b', [3, 7, 2, 5]],
  ['12. März\n12. März\n    1. a\n    1. b\n14. März', [12, 12, 1, 2, 14]],
])('items of a list keep the numbers that they were written with: %j', (content, numbers) => {
  const items = [...draw(content).querySelectorAll('li')];
  const placeOf = (item: HTMLLIElement) => [...item.parentElement!.children].indexOf(item) + 1;
  // `value` is 0 for an item without a number of its own, and then its place in the list counts,
  // from 1.
  expect(items.map((item) => item.value || placeOf(item))).toEqual(numbers);
});

// The ">" in the title does not end the tag. The last block holds only an empty paragraph and a
// style sheet, so two paragraphs are left.
test('of HTML the text stays, and what only looks like a tag stays whole', () => {
  const text = draw(
    `<div align="center" title="a > b">\n  <b>Tea</b> &amp; <i>cake</i><br/>at four\n</div>\n\nPress <kbd>F5</kbd>, <your-name>, List<String>.\n\n<p>\n\n<style>\np { color: red }\n</style>`,
  );
  expect([...text.querySelectorAll('p')].map((line) => line.textContent)).toEqual([
    'Tea & cake\nat four',
    'Press F5, <your-name>, List<String>.',
  ]);
});

// The same callout must come out alike whatever surrounds it. Its title begins with "1.", which
// must not turn it into a list.
test.each([
  ['in a text of its own', ''],
  ['in a text with footnotes', '\n\nNote[^1].\n\n[^1]: a'],
  ['with the line ends of Windows', '\r\n'],
])('a callout keeps its links, lists and bold text: %s', (_where, rest) => {
  const open = vi.fn();
  const callout =
    '> [!tip] 1. See [[Plan#Today]] **now**\n> **a** [[B]]\n> - c\n>\n> > [!note] in\n> > [[D]]';
  // The third case writes the line ends within the callout as "\r\n", too.
  const text = draw((callout + rest).replaceAll('\n', rest.startsWith('\r') ? '\r\n' : '\n'), {
    onWikiLinkClick: open,
  });
  for (const link of text.querySelectorAll<HTMLElement>('.wiki-link')) link.click();
  expect(open.mock.calls).toEqual([['Plan', 'Today'], ['B'], ['D']]);
  expect(text.querySelector('.callout-head')?.textContent).toBe('1. See Today now');
  expect([...text.querySelectorAll('strong')].map((bold) => bold.textContent)).toEqual(['now', 'a']);
  // The entries of footnotes are items with an id, and do not count as the list of the callout.
  expect(text.querySelectorAll('li:not([id])')).toHaveLength(1);
  expect(text.querySelectorAll('.callout')).toHaveLength(2);
});

// The marker stands on a line of the code, not at the beginning of the quote.
test('a quote of code that shows a callout is no callout', () => {
  expect(draw('a[^1]\n\n> ```\n> [!note] b\n> ```\n\n[^1]: c').querySelector('.callout')).toBeNull();
});

// The click bubbles up to the card, which ignores what comes from a button; otherwise copying the
// code would fold it away.
test('buttons in a callout that folds act by themselves', () => {
  const text = draw('> [!faq]+ A\n> ```js\n> 1\n> ```');
  act(() => text.querySelector<HTMLElement>('.copy-button')?.click());
  expect(screen.getByRole('region', { name: 'A, open' })).toBeTruthy();
});

// The text after "#" is passed on as the heading. A number in place of a description is no label,
// so "400" gives way to the file name without its folder, while "the plan" is kept.
test('an embedded file that is no picture is a link to it, and only its name where nothing opens it', () => {
  const embeds =
    '![](obsidian-local-image:Work%20flow%23Start) ![400](obsidian-local-image:a%2Ftalk.mp4) ![the plan](p.pdf)';
  const open = vi.fn();
  const text = draw(embeds, { onWikiLinkClick: open });
  for (const link of text.querySelectorAll<HTMLElement>('.wiki-link')) link.click();
  expect(open.mock.calls).toEqual([['Work flow', 'Start'], ['a/talk.mp4'], ['p.pdf']]);
  // Without a handler for links the names are the same, but plain text.
  expect(draw(embeds).textContent).toBe('Work flow talk.mp4 the plan');
  expect(bridge.callsOf('imageGetData')).toEqual([]);
});
