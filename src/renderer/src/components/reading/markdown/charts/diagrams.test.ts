/*
 * Checks diagrams from their source to the finished svg through drawDiagram, so that all its steps
 * have to work together. Most tests compare the words found in the drawing with those written in
 * the source. The others cover the messages for diagrams that are refused, the removal of a
 * foreign theme, and hasOwnColors, which looks at the source alone.
 */
import { expect, test } from 'vitest';

import { drawDiagram, hasOwnColors } from './mermaid';

/** The words of a drawing, in any order. */
async function draw(code: string): Promise<string[]> {
  const page = new DOMParser().parseFromString(await drawDiagram('drawing', code, false), 'text/html');
  return [...page.querySelectorAll('text')].map(({ textContent }) => textContent.trim()).filter(Boolean);
}

// Each row lists all the words of its drawing, also those Mermaid adds: slices of 3 and 1 give
// "75%" and "25%". In "Flight 10:30: 3: Me" the first colon is text, while the next two still
// split off the score and the person.
test.each([
  [
    'flowchart LR\n subgraph Frontend (React)\n  A[/login] --> B[yes | no]\n end\n subgraph 处理（AI）\n  C[解析]\n end',
    ['Frontend (React)', '/login', 'yes | no', '处理（AI）', '解析'],
  ],
  [
    'graph TD\n A[Pay (cash)] -->|calls pay()| B(Say "hi" now)\n B --> C{Is it > 3?}',
    ['Pay (cash)', 'calls pay()', 'Say "hi" now', 'Is it > 3?'],
  ],
  [
    'flowchart LR\n subgraph S [Phase 1 (plan)]\n  X --> Y[(Data (old))]\n end\n Y --> Z(((Stop))) --> S',
    ['Phase 1 (plan)', 'X', 'Data (old)', 'Stop'],
  ],
  [
    'flowchart TD\n A@{ shape: doc, label: "f(x)" } --> B[/Input (file)/] & C([list[0] = {a: 1}])\n C -->|(or)| D["a (b)"]:::done',
    ['f(x)', 'Input (file)', 'list[0] = {a: 1}', '(or)', 'a (b)'],
  ],
  [
    'flowchart TD\n A["Read \\"all\\" of it"] -- calls f(x) --> B(Boil (1 l)) -. is (now) so .-> C[arr[0] + arr[1]]',
    ['Read "all" of it', 'calls f(x)', 'Boil (1 l)', 'is (now) so', 'arr[0] + arr[1]'],
  ],
  ['flowchart TD\n A[fa:fa-car Drive] --> B["Press \\"Stop\\""]', ['Drive', 'Press "Stop"']],
  [
    'mindmap\n  root((Trip (2026)))\n    Flights (book early)\n    ::icon(fa fa-plane)\n    光反应(类囊体)\n    a[Water]\n    (round)',
    ['Trip (2026)', 'Flights (book early)', '光反应(类囊体)', 'Water', 'round'],
  ],
  ['kanban\n  Todo (2)\n    a[Write (short) post]', ['Todo (2)', 'Write (short) post']],
  ['sankey-beta\n\nSalary (net),Rent,900', ['Salary (net) 900', 'Rent 900']],
  [
    'stateDiagram-v2\n [*] --> In review\n In review --> Done (paid) : all is ok\n state "On hold" as h',
    ['In review', 'all is ok', 'Done (paid)', 'On hold'],
  ],
  [
    'sequenceDiagram\n # Paying\n participant S as Server #1\n A->>S: Open #12; pay\n Note over A: In C#; now\n A->>S: one; S->>A: two',
    ['Server #1', 'Open #12; pay', 'In C#; now', 'one', 'two', 'A'],
  ],
  ['erDiagram\n PERSON ||--o{ BOOK : has read (all)', ['has read (all)', 'PERSON', 'BOOK']],
  [
    'timeline\n 08:00 : Breakfast\n 09:30 : Work : No mail',
    ['08:00', 'Breakfast', '09:30', 'Work', 'No mail'],
  ],
  ['journey\n Flight 10:30: 3: Me', ['Flight 10:30', 'Me']],
  ['classDiagram\n class 动物 {\n +吃() void\n }', ['动物', '+吃() : void']],
  ['pie title Costs: 2026\n Rent: 3\n "Food: all" : 1', ['Costs: 2026', 'Rent', '75%', 'Food: all', '25%']],
])('%s keeps its words', async (code, words) => {
  // As sets, the order and repeated words don't matter, but a missing word fails and so does an
  // extra one.
  expect(new Set(await draw(code))).toEqual(new Set(words));
});

test('the tasks of a plan keep their names', async () => {
  // The first two names end at the colon after a space, so "18:00" and "Rest:" keep theirs. "Tea"
  // has no such colon and ends at its only one before the data.
  const tasks = '18:00 dinner :a, 18:00, 30m\n Rest: no mail :b, 19:00, 20:00\n Tea: 20:00, 1h';
  const words = await draw(`gantt\n dateFormat HH:mm\n ${tasks}`);
  // No task is named "19:00", so it can come only from the time axis, which shows that the times
  // were still read as times.
  expect(words).toEqual(expect.arrayContaining(['18:00 dinner', 'Rest: no mail', 'Tea', '19:00']));
});

// These must fail with a helpful message instead of being mended. The last pattern wants the
// quoted line as its author wrote it, "Order #12", and not with an escaped sign like "#35;12".
test.each([
  ['flowchart LR\n A[One] -> B[Two]', /links are written like/],
  ['pie\n Rent: 980 €', /`€`/],
  ['sequenceDiagram\n Ann: Order #12', /\| +Ann: Order #12\n/],
])('%s is not guessed, and the reason is told', async (code, reason) => {
  await expect(draw(code)).rejects.toThrow(reason);
});

test('a diagram has the theme of the window, not one that was written for another page', async () => {
  const written = `%%{init: {'theme': 'dark', 'themeVariables': {'lineColor': '#abcdef'}}}%%\n`;
  const code = 'flowchart TD\n  A --> B';
  // Compares the whole svg, so a single line in the foreign color would fail. Both calls pass the
  // same name, since a different one could show up in the svg.
  expect(await drawDiagram('a', written + code, false)).toBe(await drawDiagram('a', code, false));
});

// Only statements that set a color count. In the last row "color: red" and "style" are labels, and
// the classDef sets nothing but a width.
test.each([
  ['flowchart TD\n  A --> B\n  style A fill:#fff', true],
  ['flowchart TD\n  A:::done --> B\n  classDef done stroke: green', true],
  ['sequenceDiagram\n  rect rgb(200, 150, 255)\n  A->>B: x\n  end', true],
  ['flowchart TD\n  A[Choose a color: red] --> B[style]\n  classDef wide stroke-width:4px', false],
])('%s names colors: %j', (code, named) => expect(hasOwnColors(code)).toBe(named));
