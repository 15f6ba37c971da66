import { expect, test } from 'vitest';

import { extractArticle, extractWithSelectors } from './extract-article';
import { htmlToMarkdown } from './html-to-markdown';

const URL = 'https://example.org/blog/post?x=1';
const sentence =
  '这是一个关于花园的句子，有足够的文字。 And some English words to make it long enough for a reader. ';

test('an article is extracted without navigation and footer, and with absolute links', () => {
  const page = `<html><head><title>Garden | Site</title><meta name="author" content="Ada"></head><body>
    <nav><a href="/">Home</a></nav>
    <article><h1>Garden</h1><p>${sentence.repeat(8)}</p>
      <p>See <a href="../more">more</a> and <a href="//other.org/x">others</a>. ${sentence}</p>
      <img src="pic.png" alt="A bed"><pre><code class="language-ts">const a = '|';</code></pre>
      <table><tr><th>A</th><th>B</th></tr><tr><td>1</td><td>x|y</td></tr></table>
      <script>alert(1)</script></article>
    <footer>Imprint</footer></body></html>`;
  const article = extractArticle(page, URL);
  const markdown = htmlToMarkdown(article.contentHtml);

  expect(article).toMatchObject({ author: 'Ada', title: expect.stringContaining('Garden') });
  expect(article.excerpt.length).toBeLessThanOrEqual(200);
  expect(article.wordCount).toBe(291); // a Chinese letter counts as a word
  expect(markdown).toContain('[more](https://example.org/more)');
  expect(markdown).toContain('[others](https://other.org/x)');
  expect(markdown).toContain('![A bed](https://example.org/blog/pic.png)');
  expect(markdown).toContain("```ts\nconst a = '|';\n```");
  expect(markdown).toMatch(/\| A +\| B +\|\n\| -+ \| -+ \|\n\| 1 +\| x\\\|y \|/);
  expect(markdown).not.toMatch(/alert|Imprint|Home/);
});

test('what scripts show later is a part of the article', () => {
  const page = `<title>Garden</title><div id="content" style="visibility: hidden; opacity: 0">
    <p>${sentence.repeat(9)}</p><img class="lazy" src="/wait.gif" data-src="a.jpg"><img data-src="/pic?id=1"><img src="data:image/gif;base64,R0" data-original="/b.jpg">
    <img srcset="/c.jpg 1x, /d.jpg 2x"><img src="/e.jpg" data-original="12"></div>`;
  const markdown = htmlToMarkdown(extractArticle(page, URL).contentHtml);
  expect(markdown).toContain(sentence);
  expect(markdown.match(/https:[^)]+/g)).toEqual(
    ['blog/a.jpg', 'pic?id=1', 'b.jpg', 'c.jpg', 'e.jpg'].map((path) => `https://example.org/${path}`),
  );
});

test.each(['', '<html lang="en">', '<html><head>'])(
  'a page may begin with "%s" and leave out other tags',
  (start) => {
    const page = `<!doctype html>${start}<title>Beans</title><svg><title>Icon</title></svg><p>${sentence.repeat(9)}`;
    expect(extractArticle(page, URL)).toMatchObject({ title: 'Beans', wordCount: 279 });
  },
);

test.each([
  ['<p>Only this</p>', { title: 'Untitled', author: null, textContent: 'Only this', wordCount: 2 }],
  ['', { title: 'Untitled', author: null, contentHtml: '', textContent: '', wordCount: 0 }],
  [
    '<title>T</title><h1> </h1><main>one 二三</main><main>four</main>',
    { title: 'T', textContent: 'one 二三four', wordCount: 2 },
  ],
  [
    '<meta property="og:title" content="O"><h1>H</h1><div class="content">x<div class="load-more">y</div></div>',
    { title: 'O', textContent: 'x' },
  ],
])('the selectors extract the content of %j', (html, expected) => {
  expect(extractWithSelectors(html, URL)).toMatchObject(expected);
  expect(extractArticle(html, URL)).toMatchObject({ title: expect.any(String) });
});
