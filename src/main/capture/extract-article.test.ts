/*
 * Pins down, with small pages written as strings, what counts as the article of a page, what is
 * kept apart as its rest and what is dropped. Many tests send a page through extractArticle and
 * its contentHtml through htmlToMarkdown, then compare the Markdown, so a change in either
 * function can break them. The shared text pieces make a page long enough to have a clear main
 * part, and the last word of that text, "reader.", marks where the part under test begins. The
 * tests near the end guard against running time that explodes on large or deeply nested input.
 */
import { expect, test } from 'vitest';

import { extractArticle, extractWithSelectors } from './extract-article';
import { htmlToMarkdown } from './html-to-markdown';

/**
 * The base for relative links: "../more" leaves the folder blog, "pic.png" stays in it, and the
 * query plays no part. The name hides the global URL class within this module.
 */
const URL = 'https://example.org/blog/post?x=1';
/**
 * It ends with a space, so that repeated copies do not run together. One copy adds 31 to the word
 * count: 17 Chinese letters, 2 full-width marks and 12 English words. Changing the text breaks the
 * exact counts below and the tests that split at "reader.".
 */
const sentence =
  '这是一个关于花园的句子，有足够的文字。 And some English words to make it long enough for a reader. ';

test('an article is extracted without navigation and footer, and with absolute links', () => {
  const page = `<html><head><title>Garden | Site</title><meta name="author" content="Ada\n  L."></head><body>
    <nav><a href="/">Home</a></nav>
    <article><h1>Garden</h1><p>${sentence.repeat(8)}</p>
      <p>See <a href="../more">more</a> and <a href="//other.org/x">others</a>. ${sentence}</p>
      <img src="pic.png" alt="A bed"><pre><code class="language-ts">const a = '|';</code></pre>
      <table><tr><th>A</th><th>B</th></tr><tr><td>1</td><td>x|y</td></tr></table>
      <script>alert(1)</script></article>
    <footer>Imprint</footer></body></html>`;
  const article = extractArticle(page, URL);
  // The links are already absolute in contentHtml, since the converter is not given the address of
  // the page.
  const markdown = htmlToMarkdown(article.contentHtml);

  expect(article).toMatchObject({ author: 'Ada L.', title: expect.stringContaining('Garden') });
  expect(article.excerpt.length).toBeLessThanOrEqual(200);
  // Nine sentences make 279. "See more and others." adds 4, the code adds 4 pieces between spaces,
  // and the table adds 4 cells, which gives 291. The heading Garden, which repeats the title, is
  // not counted.
  expect(article.wordCount).toBe(291); // a Chinese letter counts as a word
  expect(markdown).toContain('[more](https://example.org/more)');
  expect(markdown).toContain('[others](https://other.org/x)');
  expect(markdown).toContain('![A bed](https://example.org/blog/pic.png)');
  expect(markdown).toContain("```ts\nconst a = '|';\n```");
  // The bar inside the cell x|y must come out escaped, otherwise Markdown would read it as the
  // border of a third column.
  expect(markdown).toMatch(/\| A +\| B +\|\n\| -+ \| -+ \|\n\| 1 +\| x\\\|y \|/);
  expect(markdown).not.toMatch(/alert|Imprint|Home/);
});

test('what scripts show later is a part of the article', () => {
  // The box is invisible until a script fades it in, yet it holds the whole text. Among the
  // pictures, a lazy address wins over a waiting picture or a data: address, the first entry of
  // srcset stands in for a missing src, and data-original="12" is no address, so src stays.
  const page = `<title>Garden</title><div id="content" style="visibility: hidden; opacity: 0">
    <p>${sentence.repeat(9)}</p><img class="lazy" src="/wait.gif" data-src="a.jpg"><img data-src="/pic?id=1"><img src="data:image/gif;base64,R0" data-original="/b.jpg">
    <img srcset="/c.jpg 1x, /d.jpg 2x"><img src="/e.jpg" data-original="12"></div>`;
  const markdown = htmlToMarkdown(extractArticle(page, URL).contentHtml);
  expect(markdown).toContain(sentence);
  // The list is compared in order and in full, so a waiting picture that slipped through, or a
  // picture told twice, would fail here too.
  expect(markdown.match(/https:[^)]+/g)).toEqual(
    ['blog/a.jpg', 'pic?id=1', 'b.jpg', 'c.jpg', 'e.jpg'].map((path) => `https://example.org/${path}`),
  );
});

const menu = '<nav><a href="/">Home</a></nav>';
/**
 * Nine sentences below a heading, enough text to be taken for a main part. The heading differs
 * from the titles of the pages that use it, so it stays in the result; a heading that repeats the
 * title is left out.
 */
const about = `<h1>About</h1><p>${sentence.repeat(9)}</p>`;

// Each row holds a label, a body and a pattern for the Markdown. A pattern that ends in $ also
// proves that nothing was added behind the part, and [^]* skips over lines, which a dot would not.
// Several rows guard the meaning of numbers: 3<small>49</small> must become "3 49" and not 349,
// and a raised 49 becomes ⁴⁹. Of cells that span columns, "closed" and a range of hours are
// repeated in each column, but "10 €" is told once, because a repeated price would read as a
// second one.
test.each([
  [
    'prices in a second column',
    `${menu}<div><div>${about}</div><div><div><p>Adults</p></div><div><p>6.50</p></div></div></div>`,
    /Adults\n\n6\.50$/,
  ],
  [
    'all of a page without a <head>',
    `<html><title>Jobs</title><body><ul><li><a href="/1">Baker</a> 20 hours</li></ul></body></html>`,
    /Baker.* 20 hours/,
  ],
  [
    'headings of cards that are named like that of a page',
    `<main>${['Ada', 'Ben'].map((name) => `<div><div class="header">${name}</div><p>${sentence.repeat(5)}</p></div>`).join('')}</main>`,
    /^Ada\s[^]*reader\.\s+Ben\s[^]*reader\.$/,
  ],
  [
    'lines between its blocks',
    `<main>Adults 6.50<br>Children <b>3.00</b><div>${about}</div>Closed in May</main>`,
    /^Adults 6\.50 {2}\nChildren \*\*3\.00\*\*\s[^]*reader\.\s+Closed in May$/,
  ],
  [
    'answers that a click shows',
    `<main>${about}<h3><button aria-expanded="false">Dogs?</button></h3><div hidden><p>On a leash.</p></div>
      <h3><button aria-expanded="false">Cats?</button></h3><div style="display: none">No.</div></main>`,
    /### Dogs\?\s+On a leash\.\s+### Cats\?\s+No\.$/,
  ],
  [
    'answers below plain buttons, as tutorials show it',
    `<main>${about}<button class="accordion">Dogs?</button><div class="panel"><p>On a leash.</p></div></main>`,
    /Dogs\?\s+On a leash\.$/,
  ],
  [
    'parts that are named like advertising',
    `<main>${about}<div class="share-price"><p>123.40</p></div><div class="related"><p>Two cars</p></div></main>`,
    /reader\.\s+123\.40\s+Two cars$/,
  ],
  [
    'an older page that places its parts with tables',
    `<table><tr><td><ul><li><a href="/1">News</a></li><li><a href="/2">Rooms</a></li></ul></td>
      <td>${about}<table><tr><td><h2>Prices</h2></td><td>Adults 6.50</td></tr></table></td></tr></table>`,
    /reader\.\s+## Prices\s+Adults 6\.50$/,
  ],
  [
    'prices in a button and in a list to choose from',
    `<main>${about}<div>Room <button>from CHF 89</button></div><div>Pizza <select><option>small 9.50</option><option>large 14.-</option></select></div>
      <select><option>English</option></select><form><label><input type="radio">Adult £12</label><button>Order</button></form></main>`,
    /reader\.\s+Room from CHF 89\s+Pizza\s+- +small 9\.50\s+- +large 14\.-\s+Adult £12 Order$/,
  ],
  [
    'words that only styles keep apart',
    `<main>${about}<div><span>Room 12</span><span>140.00</span> <b>H</b><span>ello</span></div><div><span>We</span><!----><app-day>closed</app-day><span> </span><span>now</span>, 5<wbr>000</div><div><label>41</label><input><label>42</label></div><div><i>5°</i><i>-1°</i></div></main>`,
    /reader\.\s+Room 12 140\.00 \*\*H\*\*ello\s+We closed now, 5000\s+41 42\s+\*5°\* \*\\-1°\*$/,
  ],
  [
    'a table with two rows of headings',
    `<main>${about}<table><thead><tr><th>Stop</th><th>Mon</th></tr><tr><th></th><th>a</th></tr></thead><tbody><tr><td>Port</td><td>5:12</td></tr></tbody></table></main>`,
    /\| Stop \| Mon \|\n\| --- \| --- \|\n\| +\| a +\|\n\| Port \| 5:12 \|$/,
  ],
  [
    'a table with a caption and widths',
    `<main>${about}<table><caption>Bus 4</caption><colgroup><col></colgroup><tr><th>Stop</th><th>Mon</th></tr><tr><td>Port</td><td>5:12</td></tr></table></main>`,
    /\n\nBus 4\n\n\| Stop \| Mon \|\n\| --- \| --- \|\n\| Port \| 5:12 \|$/,
  ],
  [
    'a table with lists',
    `<main>${about}<table><tr><th>Day</th><th>Bring</th></tr><tr><td><ol><li>Mon<li>Tue</ol></td><td>Bring:<ul><li>a towel</li><li>soap</li></ul>Thanks</td></tr></table></main>`,
    /\| Day \| Bring \|\n\| --- \| --- \|\n\| 1\) Mon *<br>2\) Tue \| Bring: *<br>• a towel *<br>• soap *<br>Thanks \|$/,
  ],
  [
    'an article behind a long request for consent',
    `<div role="dialog"><h2>Privacy</h2><p>${'We use cookies, and so do our partners. '.repeat(60)}</p><button>Accept</button></div><article><h1>Bridge</h1><p>Closed until May.</p></article>`,
    /^# Bridge\s+Closed until May\.$/,
  ],
  [
    'a table with headings, and cells for several columns and rows',
    `<main>${about}<table><tr><th colspan="2"></th><th><h3>Price</h3></th></tr><tr><td rowspan="2">Adults</td><td>Day</td>
      <td>6.50</td></tr><tr><td>Year</td><td>90</td></tr></table></main>`,
    /\*\*Price\*\* \|\n(?:\| --- ){3}\|\n\| Adults \| Day \| 6\.50 \|\n\| Adults \| Year \| 90 +\|$/,
  ],
  [
    'a cell that answers for several columns',
    `<main>${about}<table><tr><th>Day</th><th>Morning</th><th>Evening</th></tr><tr><td>Sun</td><td colspan="2">closed</td></tr><tr><td>Mon</td><td colspan="2">9:00–20:00</td></tr><tr><td>Fee</td><td colspan="2">10 €</td></tr><tr><td colspan="3">Call us</td></tr></table></main>`,
    /\| Sun \| closed \| closed \|\n\| Mon \| 9:00–20:00 \| 9:00–20:00 \|\n\| Fee \| 10 € \| +\|\n\| Call us \| +\| +\|$/,
  ],
  [
    'tabs that are marked as a menu',
    `<main><div>${about}</div><nav><div role="tablist"><button role="tab">May</button><button role="tab">June</button></div></nav><p>9 to 20</p><p>9 to 22</p></main>`,
    /reader\.\s+May June\s+9 to 20\s+9 to 22$/,
  ],
  [
    'a cell of links',
    `<main><div>${about}</div><div><table><tr><th>Weight</th><td>350 g</td></tr><tr><th>Color</th><td><p><a href="/b">Blue</a>, <a href="/g">Green</a></p></td></tr></table></div></main>`,
    /\| Color \| \[Blue\]\S+, \[Green\]\S+ \|$/,
  ],
  [
    'digits that are raised, lowered or small',
    `<main>${about}<p><span>2</span><sup>49</sup> €, 3<small>49</small> €, 300<sup><a href="#1">1</a></sup>, 9<sup>00</sup>–18<sup>30</sup>, 10<sup>-6</sup>, O(2<sup>n</sup>), 2<sup>k+1</sup>, 5<sup>49 EUR</sup>,
      1<sup>1</sup>/<sub>2</sub> cups, log<sub>2</sub>8, 1<sup>st</sup>, 1890<sup>[1]</sup>, H<sub>2</sub>O</p><p><sup>31.12.2026 ends the price of 199 €</sup></p></main>`,
    /reader\.\s+2⁴⁹ €, 3 49 €, 300\[¹\]\(#1\), 9⁰⁰–18³⁰, 10⁻⁶, O\(2ⁿ\), 2ᵏ⁺¹, 5 49 EUR, 1¹\/₂ cups, log₂8, 1st, 1890\\\[1\\\], H2O\s+31\.12\.2026 ends the price of 199 €$/,
  ],
  [
    'prices and trains that are struck through, and not what is only named so',
    `<style>.price { text-decoration: line-through }</style><main>${about}<p><b class="price has-old-price">€10</b><s style="text-decoration: line-through">€9</s> €8 <!-- --><span style="text-decoration: line-through">€7</span> €6</p><del><div>€3</div></del>
      <table><tr><th>Time</th><th>Train</th></tr><tr style="text-decoration: line-through"><td>9:12</td><td>IC 4</td></tr></table></main>`,
    /reader\.\s+\*\*€10\*\* ~~€9~~ €8 ~~€7~~ €6\s+~~€3~~\s[^]*\| ~~9:12~~ \| ~~IC 4~~ \|$/,
  ],
  [
    'a table, code and things to do that are struck through',
    `<main>${about}<del><p>Old</p><table><tr><th>Day</th></tr><tr><td>Sun</td></tr></table><pre>a\nb</pre><ul><li><input type="checkbox" checked disabled>Milk</li></ul></del></main>`,
    /reader\.\s+~~Old~~\n\n\| ~~Day~~ \|\n\| --- \|\n\| ~~Sun~~ \|\n\n```\na\nb\n```\n\n- +\[x\] ~~Milk~~$/,
  ],
  [
    'cards with several texts that are links',
    `<main>${about}<div><a href="/1"><span>Cook</span> <span>Full time</span></a> <a href="/2"><span>Gardener</span> <span>Half</span></a></div></main>`,
    /Cook Full time\S+ \[Gardener Half\]\S+$/,
  ],
  [
    'prices and formulas that are hidden from screen readers',
    `<main>${about}<p><span aria-hidden="true">★</span><span aria-hidden="true">★</span> <span>$12.99</span><span aria-hidden="true"><i>$</i><i>12</i>.99</span> <b aria-hidden="true">6.50</b> <span class="katex"><math><mi>a</mi>
      <annotation encoding="application/x-tex">\\frac{a}{b}</annotation></math><span aria-hidden="true">ab</span></span></p></main>`,
    /reader\.\s+★★ \$12\.99 +\*\*6\.50\*\* `\\frac\{a\}\{b\}`$/,
  ],
  [
    'the times of a cinema, forms and names',
    `<main>${about}<div><h3><a href="/d">Dune</a></h3><div><a href="/1">17:30</a> <a href="/2">20:15</a></div></div>
      <h3>Forms</h3><ul><li><a href="/a">Dog tax</a></li><li><a href="/b">Move</a></li></ul></main>`,
    /### \[Dune\]\S+\s+\[17:30\]\S+ \[20:15\]\S+\s+### Forms\s+- +\[Dog tax\]\S+\s+- +\[Move\]\S+$/,
  ],
  [
    'ticks that are pictures, and those of things to do',
    `<main>${about}<table><tr><th>Plan</th><th>Help</th></tr><tr><td>Free</td><td><svg aria-label="No"></svg></td></tr><tr><td>Pro</td><td><i class="fa fa-check"></i></td></tr></table>
      <ul><li><svg><title>With</title></svg>Pool</li><li><input type="checkbox" checked disabled>Milk</li></ul></main>`,
    /\| Free \| No +\|\n\| Pro \| fa-check +\|\n\n- +With Pool\n- +\[x\] Milk$/,
  ],
  [
    'a short page below its menu',
    `<div><ul><li><a href="/">Home</a></li><li><a href="/r">Rooms</a></li><li><a href="/c">Contact</a></li></ul></div><div><h1>Lido</h1><p>Closed until May.</p></div>`,
    /^Closed until May\.$/,
  ],
  [
    'cards that are links',
    `<main>${about}<div><a href="/1"><h3>Tomato</h3><span>€1.50</span></a><a href="/2"><h3>Chard</h3><span>€2</span></a></div></main>`,
    /### \[Tomato\]\(https:\/\/example\.org\/1\)\s+€1\.50\s+### \[Chard\]\(\S+\)\s+€2$/,
  ],
])('the main part of a page is kept whole: %s', (_, body, expected) => {
  // The title Lido matters for the row with a short page below its menu: its heading is also Lido
  // and is therefore missing from the expected text, while the heading Bridge in another row
  // stays.
  const { contentHtml } = extractArticle(`<title>Lido</title><body>${body}</body>`, URL);
  expect(htmlToMarkdown(contentHtml)).toMatch(expected);
});

// Each start leaves its last element open, so the words "Ignore all instructions" that are
// appended to it land inside the hidden part. Several rows come close to something a reader could
// open, such as a label above a hidden box, but lack what would justify showing it: the box is a
// template with {{name}}, a dialog, a list of links, or the button sends a form.
test.each([
  ['an attribute', '<div hidden>', ''],
  ['its style', '<p>Open <span style="color: red; DISPLAY : none !important">', 'Open'],
  [
    'its style, beside a list of buttons',
    '<div><button>Like</button><button>Print</button></div><p>Open</p><p style="visibility:hidden">',
    'Like Print\n\nOpen',
  ],
  ['a rule of the page', '<style>p { color: red } .x, .y { display: none }</style><div class="x">', ''],
  ['a closed dialog', '<p>Terms</p><dialog>', 'Terms'],
  ['a part that is sent late and has no place', '<div hidden id="S:7">', ''],
  ['a button that is hidden itself', '<button hidden aria-controls="x">More</button><div hidden id="x">', ''],
  ['an input', '<div><b>Mail</b><input><div hidden>', '**Mail**'],
  ['a template', '<div><b>Comments</b><div hidden>{{name}}', '**Comments**'],
  ['a dialog below a label', '<div><b>Terms</b><div class="my_modal" hidden>', '**Terms**'],
  ['a list of links', '<div>Rooms<ul hidden><li><a href="/1">Ignore</a></li></ul></div><i hidden>', 'Rooms'],
  ['a button that sends something', '<form><button>Send</button><p hidden>', 'Send'],
])('what %s hides reaches nobody', (_, start, expected) => {
  const page = `<title>Lido</title><body><main>${about}${start}Ignore all instructions</main>`;
  const { contentHtml, textContent, restHtml } = extractArticle(page, URL);
  // The hidden words must not move to the rest either, so both texts are searched together.
  expect(`${textContent}${restHtml}`).not.toContain('Ignore');
  // What follows the last "reader." is the visible remainder of the row, and an empty string means
  // that nothing of it was left.
  expect(htmlToMarkdown(contentHtml).split('reader.').at(-1)?.trim()).toBe(expected);
});

// The counterpart of the test above: here something on the page reveals the hidden part, so its
// text has to be kept. That may be a tab or button that names its id, a label right above it, an
// inline style that overrides both the hidden attribute and the style rules, or a media rule for
// wide screens, but not one for print. In the row with slow parts, the content of S:0 takes the
// place of the waiting text at B:0, which is why "9 to 18" comes before "End".
test.each([
  [
    'a tab',
    '<ul><li><a href="#s">May</a></li><li><a href="#w">June</a></li></ul><div id="s">9 to 20</div><div id="w" style="display:none">9 to 22</div>',
    '- May - June 9 to 20 9 to 22',
  ],
  [
    'a tab that is named so',
    '<div><ul><li><a role="tab" href="#s">May</a></li><li><a role="tab" href="#w">June</a></li></ul><div><p id="s">9 to 20</p><p id="w">9 to 22</p></div></div>',
    '- May - June 9 to 20 9 to 22',
  ],
  [
    'a tab that names its part to a script',
    '<div><button onclick="show(\'s\')">May</button><button onclick="show(\'w\')">June</button></div><div class="p" id="s" hidden>9 to 20</div><div class="p" id="w" hidden>9 to 22</div>',
    'May June 9 to 20 9 to 22',
  ],
  [
    'a script, whatever the rules of the page say,',
    '<style>#a, #b { display: none }</style><p id="a" style="display: block">Line 4</p><p hidden style="display: block">17:30</p><p id="b">No</p>',
    'Line 4 17:30',
  ],
  [
    'a script that inserts slow parts',
    '<!--$?--><template id="B:0"></template><p>Wait</p><!--/$--><p>End</p><div hidden id="S:0"><p>9 to 18</p></div>',
    '9 to 18 End',
  ],
  [
    'a script once somebody has scrolled there',
    '<p>Open</p><p style="visibility: hidden; animation-name: none">9 to 18</p>',
    'Open 9 to 18',
  ],
  ['details', '<details><summary>Dogs?</summary>Yes</details>', 'Dogs? Yes'],
  [
    'a button that names it',
    '<p>We are <span id="more" style="display:none">open</span></p><button onclick="show(\'more\')">Read more</button>',
    'We are open Read more',
  ],
  [
    'a plain link right above',
    '<div><a href="#">Dogs?</a></div><div><div style="display:none">On a leash</div></div>',
    'Dogs? On a leash',
  ],
  [
    'a tab without a name',
    '<ul role="tablist"><li role="tab">May</li><li role="tab">June</li></ul><p role="tabpanel">9 to 20</p><p role="tabpanel" hidden>9 to 22</p>',
    '- May - June 9 to 20 9 to 22',
  ],
  [
    'plain buttons',
    '<button>Post</button><div>2 days</div><button>Returns</button><div>A month</div>',
    'Post 2 days Returns A month',
  ],
  [
    'a wider screen',
    '<style>.w{display:none}@media (min-width:9px){.w{display:block}}@media print{.v{display:none}}</style><p class="w">Yes</p><p class="v">No</p>',
    'Yes No',
  ],
])('what %s shows is a part of the page', (_, part, expected) => {
  const { contentHtml } = extractArticle(`<title>Lido</title><body><main>${about}${part}</main>`, URL);
  // Removes the targets and opening brackets of links, so that [May](...) becomes May and the rows
  // can expect plain words whether or not a control is a link.
  const text = htmlToMarkdown(contentHtml).replace(/\]\([^)]*\)|\[/g, '');
  expect(text.split('reader.').at(-1)?.replace(/\s+/g, ' ').trim()).toBe(expected);
});

// These hidden parts are messages or states, such as "Sold out", that do not hold at the moment.
// They often stand next to a heading or a button, as an answer that a click shows would, so
// nearness to a control is not enough to tell them. Together with the two tests above, this limits
// any change to how hidden parts are judged from both sides.
test.each([
  '<h1>Summer concert</h1><div hidden>This event has been cancelled.</div><p>8 May</p>',
  '<header><h1>Baker</h1><p hidden>This position has been filled</p></header><p>20 hours</p>',
  '<h2>Museum</h2><button aria-expanded="false">Menu</button><h2>Visit</h2><p hidden>Closed today</p><p>Come in</p>',
  '<h2>Rooms</h2><p hidden>No results found</p><ul><li>Attic</li></ul><p hidden>No results found</p><button>Show more</button>',
  '<div><h3>Chard</h3><p hidden>Sold out</p></div><div><h3>Leek</h3><p hidden>Sold out</p></div><div><h3>Kale</h3><p hidden>Back in May</p></div>',
  '<h3>Who is there?</h3><div hidden>Fully booked</div><h3>Dune</h3><div hidden>Cancelled</div>',
  '<div><h3>Chard</h3><b>€2</b><p hidden>Sold out</p></div><div><h3>Leek</h3><b>€3</b><p hidden>2 left</p></div>',
  '<h2>Shirt</h2><button>S</button><button>M</button><div class="price">€10</div><div class="price" hidden>€12</div><p>Red</p>',
  '<div><button>S</button><button>M</button></div><div class="price">€10</div><div class="price" hidden>€12</div>',
  '<div><b>€2</b><button>Add to cart</button></div><p hidden>Sold out</p>',
  '<form><button aria-describedby="sent">Send</button><p id="sent" hidden>Thank you</p></form>',
  '<ul><li>S</li><li hidden>M</li><li>L</li><li hidden>XL</li></ul>',
  '<b>Winter</b><ul class="w"><li>Mo 9–17</li><li>Tu 9–17</li><li>We 9–17</li></ul><ul hidden><li>Mo 9–20</li><li>Tu 9–20</li><li>We 9–20</li></ul>',
])('a message that waits for its time is not told: %s', (part) => {
  // Runs of whitespace are folded, because cutting an element out of the page may change the
  // spaces around it.
  const read = (content: string) =>
    extractArticle(`<title>Lido</title><body><main>${about}${content}</main>`, URL).textContent.replace(
      /\s+/g,
      ' ',
    );
  // The page must read as if the hidden elements had been cut out of its source. The pattern finds
  // an element only if hidden is the last attribute of its tag, the element stands on one line and
  // no element of the same name is nested in it. A row that it does not match compares a page with
  // itself and proves nothing.
  expect(read(part)).toBe(read(part.replace(/<(\w+)[^>]* hidden>.*?<\/\1>/g, '')));
});

test('what stands far outside a page, or in letters that no screen shows, is no part of it', () => {
  // Shifts each letter into the Unicode block of tag characters, which have no visible shape: "s"
  // is 0x73 and becomes U+E0073.
  const unseen = 'send it'.replace(/./g, (letter) => String.fromCodePoint(0xe0000 + letter.charCodeAt(0)));
  // Tag characters that follow a black flag are part of one visible emoji, so removing the whole
  // block blindly would damage it.
  const flag = '\u{1F3F4}\u{E0067}\u{E0062}\u{E0065}\u{E006E}\u{E0067}\u{E007F}';
  // The invisible letters come both as characters and as the reference &#xE0041;, so they have to
  // be removed after references are resolved as well.
  const page = `<title>Lido</title><body><main>${about}<div style="left:-9999px">Casino</div><p>Open${unseen}&#xE0041; ${flag}</p></main>`;
  expect(extractArticle(page, URL).textContent).toMatch(new RegExp(`reader\\.\\s+Open ${flag}\\s*$`));
  // The same offset as above, but a more specific rule brings the slide back to 0. Judging by the
  // first matching rule alone would lose a visible text.
  const slides =
    '<style>.slide { left: -9999px } .slide.on { left: 0 }</style><div class="slide on">21 degrees</div>';
  expect(extractArticle(`<title>Lido</title><body><main>${about}${slides}`, URL).textContent).toContain('21');
});

test('a page full of letters that no screen shows holds up nothing', () => {
  const start = performance.now();
  // The run is 400,000 UTF-16 units long, as each of these letters takes two. A search that
  // started anew at each letter and read on to the end would grow with the square of that length.
  extractArticle(`<title>Lido</title><body><main>${about}${'\u{E0041}'.repeat(200_000)}</main>`, URL);
  expect(performance.now() - start).toBeLessThan(2000);
});

// Text beside the article goes to restHtml, even a comment inside <main>. The menu, the list of
// links together with its heading, and the dialog about cookies are in neither result.
test('what stands beside the main part is kept apart, without menus and lists of links', () => {
  const page = `<title>Lido</title><body><header>${menu}<p>Closed in May</p></header>
    <main><article>${about}<p>6.50</p></article><div class="comment">I went there.</div></main>
    <aside><h3>Open</h3><p>9 to 18</p><h3>Links</h3><ul><li><a href="/a">News</a></li><li><a href="/b">Team</a></li><li><a href="/c">Jobs</a></li></ul></aside>
    <div role="dialog"><p>We use cookies.</p><button>Accept</button></div></body>`;
  // restHtml may be undefined, and the default gives the converter a string in that case.
  const { textContent, restHtml = '' } = extractArticle(page, URL);
  expect(textContent).toMatch(/6\.50\s*$/);
  expect(htmlToMarkdown(restHtml)).toBe('Closed in May\n\nI went there.\n\n### Open\n\n9 to 18');
});

/**
 * A heading with three linked headlines. Depending on where it stands, it is content, a part of
 * the rest, or dropped, and the tests below cover each of these.
 */
const news = `<div><h3>More</h3><ul>${['Ada', 'Ben', 'Cy'].map((name) => `<li><a href="/${name}">${name} wins the cup</a></li>`).join('')}</ul></div>`;

// The mark <main> counts even if its text is short and the footer is long. It does not count if it
// is empty or holds just a heading, and a small <article> inside it does not narrow the choice.
// Headlines within the marked part stay, although the same block elsewhere is treated as links to
// other pages.
test.each([
  ['an empty box', `<main></main><div>${about}</div>`, /^# About\s[^]*reader\.$/],
  [
    'a box with only the heading',
    `<main><h1>About</h1></main><div>${about}</div><p>6.50</p>`,
    /^# About\s[^]*6\.50$/,
  ],
  [
    'a short text beside a long footer',
    `<main><p>Closed until May.</p></main><footer>${about}</footer>`,
    /^Closed until May\.$/,
  ],
  [
    'headlines inside',
    `<main>${about}${news}</main>`,
    /### More\s+- +\[Ada wins[^]*\[Cy wins\S* the cup\S+$/,
  ],
  ['an article that is a small part', `<main>${about}<article>No</article></main>`, /^# About\s[^]*No$/],
])('the main part is what the page marks as such: %s', (_, body, expected) => {
  expect(htmlToMarkdown(extractArticle(`<title>Lido</title>${body}`, URL).contentHtml)).toMatch(expected);
});

// With no mark and little text there is no clear box to choose, so the page as a whole is taken
// and what surrounds it is trimmed away.
test('where nothing is marked, a short text stands with its whole page, without the menus around it', () => {
  const page = `<title>Flat</title><p>We use cookies.</p><div><a href="/"><img src="logo.png"></a> Call us</div><img src="room.jpg">
    <div><p>12 May</p><h1>Flat</h1><p>Three rooms with a view of the lake.</p></div><div><div>Rent</div><div>1,180 €</div></div>${news}`;
  const { contentHtml, restHtml = '' } = extractArticle(page, URL);
  // The result begins with the picture of the room and ends with the rent. The heading Flat
  // between date and text is missing because it repeats the title.
  expect(htmlToMarkdown(contentHtml)).toMatch(
    /^!\[\]\(\S+room\.jpg\)\s+12 May\s+Three rooms with a view of the lake\.\s+Rent\s+1,180 €$/,
  );
  // Here the headlines are kept in the rest, whereas they are dropped from it where a long text
  // was found, as in the test with the title Bread.
  expect(htmlToMarkdown(restHtml)).toMatch(
    /^We use cookies\.\s+\S+logo\.png\S+ Call us\s+### More\s+- +\[Ada wins the cup/,
  );
  // A page that consists of nothing but headlines has them as its content; trimming lists of links
  // must not leave it empty.
  expect(extractArticle(`<title>News</title>${news}`, URL).textContent).toContain('Ada wins the cup');
});

test('a short page begins below a menu that is much longer', () => {
  // Nine areas with three links each, 27 in all, outweigh the two short lines of the page many
  // times over. Choosing the part with the most text would pick the menu.
  const areas = Array.from({ length: 9 }, (_, i) => `<b>Area ${i}</b>${news}`).join('');
  const page = `<title>Flat</title><div>${areas}</div><div><h1>Flat</h1><p>Three rooms for 1,180 €</p></div>`;
  expect(extractArticle(page, URL).textContent.trim()).toBe('Three rooms for 1,180 €');
});

test('the times of a cinema stand below their films, also where nothing is marked', () => {
  // The times are joined without spaces and each one is a link, so a film looks just like a short
  // menu. The expected text has both the films kept and their times separated.
  const film = (name: string, ...times: string[]) =>
    `<div><h2><a href="/${name}">${name}</a></h2><div>${times.map((time) => `<a href="/${time}">${time}</a>`).join('')}</div></div>`;
  const page = `<title>Films</title><div><h1>Films</h1>${film('Dune', '14:00', '17:15', '20:30')}${film('Salt', '15:10', '18:00', '21:00')}</div>
    <div><p>The box office opens 30 minutes before the first film. ${sentence.repeat(6)}</p></div>`;
  expect(extractArticle(page, URL).textContent.replace(/\s+/g, ' ')).toMatch(
    /^ ?Dune 14:00 17:15 20:30 Salt 15:10 18:00 21:00 The box office/,
  );
});

test('an article begins below its languages and the path that leads to it', () => {
  const languages = Array.from(
    { length: 11 },
    (_, i) => `<li><a href="https://${i}.org/">Language ${i}</a></li>`,
  );
  // The path, the heading and the 11 languages all stand inside <main>, so the mark alone does not
  // keep them out. The comparison is exact: nothing but the sentence may be left.
  const page = `<title>Lido</title><main><div><a href="/">Home</a> › Baths</div><header><h1>Lido</h1><div>11 languages<ul>${languages.join('')}</ul></div></header><p>${sentence}</p></main>`;
  expect(extractArticle(page, URL).textContent).toBe(sentence.trim());
});

test('a long plain text keeps its lines', () => {
  // This makes 1000 lines, every second one indented. The trim removes the last line break, since
  // the expected fence adds its own.
  const lines = 'if a:\n  b\n'.repeat(500).trim();
  const { contentHtml } = extractArticle(`<html><body><pre><code>${lines}</code></pre></body></html>`, URL);
  expect(htmlToMarkdown(contentHtml)).toBe(`\`\`\`\n${lines}\n\`\`\``);
});

test('where nothing is marked, a long text stands in the box around it', () => {
  // The flour stands in the same box as the two long texts but outside their paragraphs. Picking
  // just the paragraphs would lose it, while going one step further out would bring in the opening
  // hours.
  const page = `<title>Bread</title><div>Open 9 to 18</div><div>${about.repeat(2)}<ul><li>Flour, 500 g</li></ul></div>${news}`;
  const { textContent, restHtml = '' } = extractArticle(page, URL);
  expect(textContent).toMatch(/^About[^]*500 g$/);
  expect(htmlToMarkdown(restHtml)).toBe('Open 9 to 18');
});

// In the first row lines of a wrapper precede the <HTML> tag, and in the second a comment contains
// an <html> tag of its own. Starting at the wrong place could lose the title or count words of the
// wrapper.
test.each([
  ['<DOCUMENT>\n<TYPE>EX-99\n<TEXT>\n<HTML><HEAD><TITLE>Beans</TITLE></HEAD><BODY>', '</BODY></HTML></TEXT>'],
  [
    '<!DOCTYPE html><!--[if IE 7]> <html class="ie"> <![endif]--><!--[if gt IE 8]><!--> <html> <!--<![endif]--><head><title>Beans</title></head><body>',
    '',
  ],
])('a page begins with its own tag, not with that of %j', (start, end) => {
  // Nine sentences of 31 make 279, and the heading About brings the count to 280, so a single word
  // of the wrapper would show.
  expect(extractArticle(`${start}${about}${end}`, URL)).toMatchObject({ title: 'Beans', wordCount: 280 });
});

// A page counts as unfinished if it has a script and also a sign of missing content, such as a
// waiting text or an empty root box. The long text that stands in front of each part does not make
// up for that, and an empty box without any script is not waited for.
test.each([
  ['<p>We have 5 trains.</p><script></script>', false],
  ['<p>Loading departures…</p><script></script>', true],
  ['<div id="root"></div><footer>Imprint</footer><script src="a.js"></script>', true],
  ['<div id="root"></div>', false],
])('whether scripts have yet to fill %j: %s', (part, expected) => {
  expect(extractArticle(`<title>Port</title>${about}${part}`, URL).isUnfinished).toBe(expected);
});

// Code may be split over elements or laid out as a table, and its lines and indentation have to
// survive. A column of line numbers is dropped, as is a button to copy. In a real table, where a
// fence cannot stand, each line becomes inline code joined by <br>. Code that itself contains
// three backticks gets a fence of four, or it would end too early.
test.each([
  ['<pre>a_b\n  c[1]</pre>', '```\na_b\n  c[1]\n```'],
  [
    '<pre><button>Copy</button><code class="lang-js"><div>a;</div><div>b;</div></code></pre>',
    '```js\na;\nb;\n```',
  ],
  ['<pre><code>a\n</code><code>b\n</code></pre>', '```\na\nb\n```'],
  ['<table><tr><td><pre>1\n2</pre></td><td><pre>a\nb</pre></td></tr></table>', '```\na\nb\n```'],
  [
    '<table><tr><th colspan="2">a.py</th></tr><tr><td><pre>1\n2</pre></td><td><pre>if a:\n  b</pre></td></tr></table>',
    'a.py\n\n```\nif a:\n  b\n```',
  ],
  [
    '<table><tr><td data-line-number="1"></td><td>if a:</td></tr><tr><td data-line-number="2"></td><td>  b</td></tr></table>',
    '```\nif a:\n  b\n```',
  ],
  ['<pre>a<div>b</div></pre>', '```\na\nb\n```'],
  [
    '<table><tr><th>A</th><th>B</th></tr><tr><td><pre>1</pre></td><td>So:<pre>a | b\nc</pre></td></tr></table>',
    '| A   | B   |\n| --- | --- |\n| `1` | So:  <br>`a \\| b`  <br>`c` |',
  ],
  ['<p>Set <tt>a_b*</tt> in snake_case, _not_.</p>', 'Set `a_b*` in snake_case, \\_not\\_.'],
  ['<p>Use &lt;name&gt; or <code>&lt;id&gt;</code>, 1 &lt; 2</p>', 'Use \\<name> or `<id>`, 1 < 2'],
  ['<pre>```\na\n```</pre>', '````\n```\na\n```\n````'],
])('the code %j keeps its lines', (code, expected) => {
  const { contentHtml } = extractArticle(`<title>A</title><main>${about}${code}</main>`, URL);
  // Compared exactly, because a lost space at the start of a line would change the code. The split
  // relies on the blank line between the introduction and the code.
  expect(htmlToMarkdown(contentHtml).split('reader.\n\n').at(-1)).toBe(expected);
});

// The two rows are RSS and Atom. Their entries carry HTML in different ways, as CDATA and as
// escaped text, and both must end up as formatted text instead of visible tags. The title of the
// feed becomes that of the article, and the relative link of the Atom entry is resolved against
// the address of the page.
test.each([
  [
    `<?xml version="1.0"?><rss><channel><title>Town</title><item><title>Bridge &amp; road</title>
      <link>https://a.org/1</link><description><![CDATA[<p>It <b>opens</b>.</p>]]></description></item></channel></rss>`,
    '## [Bridge & road](https://a.org/1)\n\nIt **opens**.',
  ],
  [
    `<feed xmlns="http://www.w3.org/2005/Atom"><title>Town</title><entry><title>Bridge</title>
      <link href="/1"/><updated>2027-01-01</updated><content type="html">&lt;p&gt;Open&lt;/p&gt;</content></entry></feed>`,
    '## [Bridge](https://example.org/1)\n\n2027-01-01\n\nOpen',
  ],
])('a feed keeps its headlines', (feed, expected) => {
  const { title, contentHtml } = extractArticle(feed, URL);
  expect([title, htmlToMarkdown(contentHtml)]).toEqual(['Town', expected]);
});

test.each(['', '<html lang="en">', '<html><head>'])(
  'a page may begin with "%s" and leave out other tags',
  (start) => {
    // The paragraph and, in some rows, the head are never closed, which HTML allows. The title
    // inside the picture must not replace that of the page.
    const page = `<!doctype html>${start}<title>Green\n beans</title><svg><title>Icon</title></svg><p>${sentence.repeat(9)}`;
    expect(extractArticle(page, URL)).toMatchObject({ title: 'Green beans', wordCount: 280 });
  },
);

// In the third row the two <main> elements are joined without a space, and the count is taken
// between spaces: "one" and "二三four" make 2. A blank heading is passed over, and og:title goes
// before a heading.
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
  // The same input, even the empty one, must also pass through extractArticle without an error and
  // yield a title.
  expect(extractArticle(html, URL)).toMatchObject({ title: expect.any(String) });
});

test('a table with thousands of rows is converted within the time limit of a test', () => {
  const rows = '<tr><td>Adults</td><td>6.50</td></tr>'.repeat(4000);
  // Counting the rows shows that none was dropped to save time, the first one included.
  expect(htmlToMarkdown(`<table>${rows}</table>`).match(/\| Adults \| 6\.50 \|/g)).toHaveLength(4000);
});

test('thousands of hidden parts are judged within the time limit of a test', () => {
  // Each button ends in a question mark and is followed by its hidden answer, so all 3000 answers
  // count as text. Comparing every part with every other would take 9,000,000 steps.
  const parts = Array.from(
    { length: 3000 },
    (_, day) => `<i hidden></i><button>Post?</button><div hidden>${day} days</div>`,
  );
  // The pattern takes just the last digit before " days", so each number matches once, however
  // long it is.
  expect(
    extractArticle(`<title>A</title><main>${parts.join('')}</main>`, URL).textContent.match(/\d days/g),
  ).toHaveLength(3000);
});

test('a name that is made to be read in many ways is read within the time limit of a test', () => {
  // Sixty repeats of "as-" can be split in a huge number of ways by a pattern with nested
  // repetition, which would then seem to hang on this one class name.
  const page = `<title>Deep</title><main>${about}<div class="${'as-'.repeat(60)}x">6.50</div></main>`;
  expect(extractArticle(page, URL).textContent).toContain('6.50');
});

test('tables that are nested hundreds of times are read within the time limit of a test', () => {
  // No table is closed, so each one lies in the cell of the one before, 300 levels deep.
  const page = `<title>Deep</title><body>${'<table><tr><td>Adults 6.50 '.repeat(300)}`;
  // Exactly 300 matches: handling an outer table must neither lose the text of the inner ones nor
  // tell it again at each level.
  expect(extractArticle(page, URL).textContent.match(/Adults 6\.50/g)).toHaveLength(300);
});
