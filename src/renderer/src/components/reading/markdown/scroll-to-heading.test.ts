/*
 * Follows links to headings and marked paragraphs in a small article, and checks both the returned
 * value and the element that was scrolled to.
 */
import { expect, test } from 'vitest';

import { scrollToHeading } from './scroll-to-heading';

test.each([
  ['Harvest', 'one'],
  ['First harvest: what & when', 'two'],
  ['first-harvest-what--when', 'two'],
  ['2026#Harvest', 'three'],
  ['^a1b2', 'four'],
  ['%C3%9Cbersicht', 'five'], // with a composed letter, while the heading has a decomposed one
  ['Nowhere', undefined],
  ['2026#Nowhere', undefined],
])('a link to %j finds its place', (link, id) => {
  const text = document.createElement('article');
  // "Harvest" occurs twice: "2026#Harvest" must search on from "2026" and so reach "three", not
  // "one".
  text.innerHTML = `<h1 id="one">Harvest</h1><h2 id="two">First <b>harvest</b>: what &amp; when?</h2>
    <h1>2026</h1><h2 id="three">Harvest</h2><p id="four">Beans. ^a1b2</p><h3 id="five">U\u0308bersicht</h3>`;
  const reached: string[] = [];
  // Records the id in place of scrolling, so a missing heading must leave the list empty.
  Element.prototype.scrollIntoView = function scrolled(this: Element) {
    reached.push(this.id);
  };
  expect(scrollToHeading(text, link)).toBe(id !== undefined);
  expect(reached).toEqual(id ? [id] : []);
});
