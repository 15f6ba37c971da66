/*
 * Guards the text readers against input that makes them slow or makes their output huge. Long runs
 * of one repeated sign go through each reader against the clock. Further cases check which blocks
 * count as too complex for Markdown, by their brackets or by the cells of a table, and that shared
 * link addresses are not copied without limit.
 */
import { expect, test } from 'vitest';

import { preprocessObsidianImageEmbeds } from '../obsidian-embed';
import { endBareAddresses } from './bare-addresses';
import { nameDiagram } from './charts/chart-names';
import { keepTexts, quoteLabels } from './charts/diagram-texts';
import { hasOwnColors } from './charts/mermaid';
import { makeCutter } from './cut-into-blocks';
import { preprocessObsidianFootnotes } from './footnotes';
import { keepFormulas } from './formulas';
import { gatherReferences } from './gather-references';
import { isTooComplex } from './is-too-complex';
import { hasFootnotes, splitSpecialBlocks } from './split-special-blocks';
import { tidyHtml } from './tree-changes';

const tidy = (value: string) => tidyHtml()({ type: 'root', children: [{ type: 'raw', value }] });
/**
 * The empty diagram in front matters: without a chart fence the splitter returns early, and its
 * long pattern would not run on the text.
 */
const splitAroundChart = (text: string) => splitSpecialBlocks(`\`\`\`mermaid\n\`\`\`\n${text}`);

/** Each of these took minutes: the search began anew at every sign and went on to the end of the text. */
test.each([
  ['blank lines with tabs', '\n\t', preprocessObsidianImageEmbeds],
  ['fences without a line end', '~~~', preprocessObsidianFootnotes],
  ['tabs', '\t', splitAroundChart],
  ['open formulas', '\n\\[', keepFormulas],
  ['open tags', '<a bcd', tidy],
  ['open embeds', '![[[', preprocessObsidianImageEmbeds],
  ['open notes', '^[[^a]', preprocessObsidianFootnotes],
  ['open marks of notes', '[^', hasFootnotes],
  ['open notes', '^[', hasFootnotes],
  ['open charts', '```echarts\n\n', splitSpecialBlocks],
  ['blank lines in a diagram', '\n', (text: string) => nameDiagram(text, 'en')],
  ['blank lines in a colored diagram', '\n', hasOwnColors],
  ['styles without a color', 'style fill color ', hasOwnColors],
  [
    'blanks between states',
    `a -->${' '.repeat(190)}: b\n`,
    (text: string) => keepTexts('stateDiagram', text),
  ],
  ['blanks in a pie', `${' '.repeat(190)}:\n`, (text: string) => keepTexts('pie', text)],
  ['addresses before a mark', '，https://', endBareAddresses],
  ['open addresses', 'https://', (text: string) => endBareAddresses(`，${text}`)],
  ['open nodes', 'a[(', (text: string) => quoteLabels(text.replace(/.{198}/g, '$&\n'))],
  ['colons', ': #', (text: string) => keepTexts('sequence', text.replace(/.{198}/g, '$&\n'))],
])('a long text of nothing but %s is read in time', (_name, sign, read) => {
  // About 300,000 characters whatever the length of the sign; "repeat" drops the fraction of a
  // count.
  const text = sign.repeat(300_000 / sign.length);
  const started = performance.now();
  read(text);
  expect(performance.now() - started).toBeLessThan(30_000);
});

// The first text has 30,000 characters and 5000 unopened brackets, above the limit of 1000. Its
// share of signs alone would not be enough: 5000 times 4 is below 30,000. In the second text the
// brackets balance.
test.each([
  [']word ', true], // for each of them the parser would go back to the start
  ['a [word] ', false],
])('a long text of nothing but %j is shown without Markdown: %j', (unit, isPlain) =>
  expect(isTooComplex(unit.repeat(5000))).toBe(isPlain),
);

/**
 * With 100 columns the count is 101 pieces times 303 lines, or 30,603 cells. Short rows make a
 * text of 1004 characters, which is fewer, so it is too complex; whole rows make 31,004, which is
 * enough.
 */
const table = (columns: number, row: string, margin = '') =>
  `${'|a'.repeat(columns)}|\n${'|-'.repeat(columns)}|\n${`${row}\n`.repeat(300)}`.replace(/^/gm, margin);

/** Markdown fills up short rows: half a kilobyte would become thousands of cells. */
test.each([
  ['short rows', table(100, 'b'), true],
  ['short rows in a quote', table(100, 'b', '> '), true],
  ['whole rows', table(100, '|'.repeat(101)), false],
  ['short rows of few columns', table(3, '|b|'), false],
])('a table with %s is shown without Markdown: %j', (_name, text, isPlain) => {
  expect(isTooComplex(text)).toBe(isPlain);
  // The cutter has to agree with the check: it marks a table only where the table is also drawn as
  // one.
  expect(makeCutter()(text).some((block) => block.table)).toBe(!isPlain && text.startsWith('|'));
});

test('a long address that many links share does not fill the memory', () => {
  const address = `[a]: https://example.com/${'b'.repeat(30_000)}\n\n`;
  // A copy of the address for each of 5000 links would come to 150 million characters, far above
  // the limit below. With three links, each block still has to carry it.
  const read = (links: number) => gatherReferences(makeCutter()(address + '[a]\n\n'.repeat(links))).body;
  expect(read(3).every(({ text }) => text.includes('https:'))).toBe(true);
  expect(read(5000).reduce((length, { text }) => length + text.length, 0)).toBeLessThan(12_000_000);
});
