/*
 * Runs Mermaid itself over small diagrams and checks that their labels survive each of the text
 * rewrites. Where the picture matters, a table row goes through the rewrite, then through draw,
 * which renders the result and collects the contents of its text elements. Where only the source
 * matters, the rewritten code is compared as a string and nothing is drawn. The tables also hold
 * counterexamples, which a rewrite has to hand back unchanged.
 */
import mermaid from 'mermaid';
import { expect, test } from 'vitest';

import { showLetters } from './diagram-text';
import { keepWords, quoteLabels, withoutIcons, withoutTheme } from './diagram-words';

/** The words of a drawing, in any order. */
async function draw(code: string): Promise<string[]> {
  const { svg } = await mermaid.render('drawing', code);
  const page = new DOMParser().parseFromString(showLetters(svg), 'text/html');
  // One entry for each text element, so a label passes only if it stands whole in a single
  // element. Elements without words are dropped.
  return [...page.querySelectorAll('text')].map(({ textContent }) => textContent.trim()).filter(Boolean);
}

// Rows pair a sign that belongs to the text with the same sign as syntax: "A->>S: Open #12; pay"
// is one message, but "one; S->>A: two" has to stay two. In the sankey row the source node shows
// the sum of its flows, 3200 + 1 = 3201.
test.each([
  [
    'mindmap\n  root((Trip (2026)))\n    Flights (book early)\n    Train [cheap]',
    ['Trip (2026)', 'Flights (book early)', 'Train [cheap]'],
  ],
  [
    'mindmap\n  root((Leaf))\n    光反应(类囊体)\n    a[Water]\n    Costs(2026)\n    Hotel (2) by the sea',
    ['Leaf', '光反应(类囊体)', 'Water', 'Costs(2026)', 'Hotel (2) by the sea'],
  ],
  ['kanban\n  Todo\n    Buy milk (2 l)\n    b[Read (a lot)]', ['Todo', 'Buy milk (2 l)', 'Read (a lot)']],
  [
    'gantt\n  dateFormat YYYY-MM-DD HH:mm\n  Meeting: kitchen plan :a1, 2026-03-01 10:00, 1d\n  Call Bob: 9:30 :after a1, 2h\n  Van at 8:00 :2026-03-02 08:00, 1d',
    ['Meeting: kitchen plan', 'Call Bob: 9:30', 'Van at 8:00'],
  ],
  [
    'journey\n  section Day 1: out\n    Flight 10:30: 3: Me\n    Dinner: 5: Me, Anna',
    ['Day 1: out', 'Flight 10:30', 'Dinner'],
  ],
  [
    'stateDiagram-v2\n  [*] --> In review\n  In review --> Done (paid) : ok; see #3\n  state In review {\n    a --> b\n  }\n  note right of Done (paid)\n    Remember: call Anna --> today\n  end note',
    ['In review', 'Done (paid)', 'ok; see #3', 'Remember: call Anna --> today'],
  ],
  [
    'sequenceDiagram\n  participant S as Shop #1\n  A->>S: Open #12; pay\n  A->>S: Order #1234 sent; thanks #9829;\n  A->>S: one; S->>A: two\n  loop Every #2 days\n    A->>S: three;\n  end',
    ['Shop #1', 'Open #12; pay', 'Order #1234 sent; thanks ♥', 'one', 'two', '[Every #2 days]', 'three'],
  ],
  [
    'sankey-beta\n工资,Müll & Möbel 🛋,3200\n工资,{u3c}b{u3e},1',
    ['工资 3201', 'Müll & Möbel 🛋 3200', '{u3c}b{u3e} 1'],
  ],
  ['erDiagram\n  ORDER ||--o{ ITEM : is made of', ['is made of']],
])('%s keeps its words', async (code, words) => {
  // Extra words are allowed here, such as the dates below a Gantt chart; only a missing or
  // shortened label fails.
  expect(await draw(keepWords(code))).toEqual(expect.arrayContaining(words));
});

// Here the signs are real syntax, and escaping any of them would change the drawing. "Root(Plan)"
// is a node with an id, unlike "Costs(2026)" above, and the flowchart stays because keepWords has
// no entry for that kind.
test.each([
  'mindmap\n  root((Trip))\n    a))Bang((\n    b{{Six}}\n    ::icon(fa fa-book)\n    c["Q (x)"]\n    (round)\n    Root(Plan)\n    Todo[To do]',
  'gantt\n  title 10:30\n  section Phase 1: plan\n  Measure :done, a1, 2026-03-01, 10d\n  click a1 href "https://a.org/"',
  '---\ntitle: "a: b"\n---\nflowchart TD\n  A[Pay (cash)]',
  'stateDiagram-v2\n  direction LR\n  state "In review" as r\n  state f <<fork>>\n  [*] --> f\n  f --> r:::red\n  r: with Anna\n  classDef red fill:#f00,stroke:#333;',
])('%s stays as it is', (code) => expect(keepWords(code)).toBe(code));

// In the second row "end" is both a node and the close of the subgraph: "--> end" becomes
// end_["end"], while the line with "end" alone must stay, or the group would never close.
test.each([
  [
    'graph TD\n A[Pay (cash)] -->|Yes (paid)| B(Say "hi" [x])\n B --> C{Is it > 3?}',
    ['Pay (cash)', 'Yes (paid)', 'Is it > 3?'],
  ],
  [
    'flowchart LR\n  A["f(x) - a"] --> end\n  subgraph Phase 1 (plan)\n    X --> Y[(Data (old))]\n  end\n  end --> Z',
    ['f(x) - a', 'end', 'Phase 1 (plan)', 'Data (old)'],
  ],
  [
    'flowchart LR\n  A -- no (never) --> B[/Users/me/notes]\n  subgraph S [Phase 2 (build)]\n  B\n  end',
    ['no (never)', 'Phase 2 (build)', '/Users/me/notes'],
  ],
  [
    'timeline\n  section Day 1: out\n  08:00 : Breakfast\n  09:30 : Work : No mail',
    ['Day 1: out', '08:00', 'Breakfast', '09:30', 'No mail'],
  ],
  ['gitGraph\n  commit id: "a"\n  branch Küche\n  commit\n  checkout main\n  merge Küche', ['main', 'Küche']],
  [
    'quadrantChart\n  x-axis Low effort (hours) --> High\n  quadrant-1 Do it (now)\n  Tax: 2025: [0.3, 0.5]',
    ['Low effort (hours)', 'High', 'Do it (now)', 'Tax: 2025'],
  ],
  [
    'xychart-beta\n  title 销售\n  x-axis [Jan (1), "Feb, Mar"]\n  y-axis Income in € 0 --> 10\n  bar [1, 2]',
    ['销售', 'Jan (1)', 'Feb, Mar', 'Income in €', '10'],
  ],
])('%s is drawn with quoted labels', async (code, words) => {
  // The untouched code has to fail first. A row that Mermaid can draw by itself would prove
  // nothing about the quoting.
  await expect(draw(code)).rejects.toThrow();
  expect(await draw(quoteLabels(code))).toEqual(expect.arrayContaining(words));
});

// A row with undefined expects its code back, through the default of the second parameter. An init
// directive that mentions a theme goes as a whole, front matter loses just its theme line, and a
// directive about curves stays.
test.each([
  [
    `%%{init: {'theme': 'forest', 'themeVariables': {'lineColor': '#000'}}}%%\npie\n  "a" : 1`,
    'pie\n  "a" : 1',
  ],
  ['---\nconfig:\n  theme: forest\n  look: neo\n---\npie', '---\nconfig:\n  look: neo\n---\npie'],
  ['%%{init: {"flowchart": {"curve": "linear"}}}%%\ngraph TD\n  A --> B', undefined],
])('%s is drawn in the theme of the window', (code, drawn = code) => expect(withoutTheme(code)).toBe(drawn));

test.each([
  ['mindmap\n  Trip\n    Books\n    ::icon(fa fa-book)\n    Maps', ['Trip', 'Books', 'Maps']],
  ['flowchart TD\n  A[fa:fa-car Drive] --> B(fab:fa-github)', ['Drive', 'github']],
])('%s is drawn without the names of icons', async (code, words) => {
  // Sorted lists are compared in full, so a leftover icon name fails as an extra word.
  expect((await draw(withoutIcons(code))).toSorted()).toEqual(words.toSorted());
});

// Units go only if the slices share one; a bare 412 beside "980 €" counts as the same unit.
// "1,200" becomes 1200, but "1.200 €", "1,5 kg" and "1 200 €" can be read in more than one way and
// stay, as do minutes beside hours.
test.each([
  ['"Rent" : 980 €\n  "Savings" : 1,200 €', '"Rent" : 980\n  "Savings" : 1200'],
  ['Rent: $980.50\n  Food: $1,200,000.5', '"Rent" : 980.50\n  "Food" : 1200000.5'],
  ['"a" : 45%\n  "b" : 55%', '"a" : 45\n  "b" : 55'],
  ['"Rent" : 980 €\n  "Food" : 412', '"Rent" : 980\n  "Food" : 412'],
  ['"a" : 1.200 €\n  "b" : 5', undefined],
  ['"a" : 1,5 kg', undefined],
  ['"a" : 1 200 €', undefined],
  ['"a" : 90 min\n  "b" : 2 h', undefined],
])('the slices %s become %s', (slices, mended = slices) => {
  expect(quoteLabels(`pie\n  ${slices}`)).toBe(`pie\n  ${mended}`);
});
