/*
 * Checks the names that charts and diagrams get for screen readers, with the English word first.
 */
import { expect, test } from 'vitest';

import { nameChart, nameDiagram } from './chart-names';

// An empty title falls back to the series, nameless series are skipped, and a single series needs
// no list.
test.each([
  [{ title: { text: 'Rain' }, series: [{ name: 'mm' }] }, 'Chart · Rain'],
  [{ title: [{ text: '' }], series: [{ name: 'Beans' }, {}, { name: 'Peas' }] }, 'Chart · Beans · Peas'],
  [{ series: { type: 'bar' } }, 'Chart'],
])('the chart %j is called %j', (option, name) => expect(nameChart(option, 'en')).toBe(name));

// The last title is a node, with no space after the word.
test.each([
  ['---\ntitle: Sowing\n---\ngraph TD\n a-->b', 'Diagram · Sowing'],
  ['pie showData title Beans and peas\n "a": 1', 'Diagram · Beans and peas'],
  ['gantt\n  title A year', 'Diagram · A year'],
  ['graph TD\n title-->b', 'Diagram'],
])('the diagram %j is called %j', (code, name) => expect(nameDiagram(code, 'en')).toBe(name));
