import { expect, test } from 'vitest';

import { drawDiagram, hasOwnColors } from './mermaid';

/** The words of a drawing, in any order. */
async function draw(code: string): Promise<string[]> {
  const page = new DOMParser().parseFromString(await drawDiagram('drawing', code, false), 'text/html');
  return [...page.querySelectorAll('text')].map(({ textContent }) => textContent.trim()).filter(Boolean);
}

test.each([
  [
    'mindmap\n  root((Trip (2026)))\n    Flights (book early)\n    光反应(类囊体)\n    a[Water]\n    (round)',
    ['Trip (2026)', 'Flights (book early)', '光反应(类囊体)', 'Water', 'round'],
  ],
  [
    'graph TD\n A[Pay (cash)] -->|calls pay()| B(Say "hi" now)\n B --> C{Is it > 3?}',
    ['Pay (cash)', 'calls pay()', 'Say "hi" now', 'Is it > 3?'],
  ],
  [
    'flowchart LR\n A["f(x) - a"] --> end\n subgraph S [Phase 1 (plan)]\n  X --> Y[(Data (old))]\n end\n end --> Z',
    ['f(x) - a', 'End', 'Phase 1 (plan)', 'Data (old)'],
  ],
  [
    'flowchart LR\n A["Read \\"all\\" of it"] --> B["plain"] --> C(("x"))',
    ['Read "all" of it', 'plain', 'x'],
  ],
  [
    'flowchart TD\n A[Milk (1l) & eggs (6)] & B["Tea (green) & ham"] --> C(((Stop)))\n D["f(\'a\'); g"] --> E[a[0]]',
    ['Milk (1l) & eggs (6)', 'Tea (green) & ham', 'Stop', "f('a'); g", 'a[0]'],
  ],
  ['flowchart TD\n A[fa:fa-car Drive] --> B', ['Drive', 'B']],
  [
    'flowchart TD\n A[x] -- calls f() twice --> B(Done) -. is (now) so .-> C(f(y))',
    ['calls f() twice', 'Done', 'f(y)'],
  ],
  [
    'flowchart TD\n A -->|Yes| B(The end) -- no (never) --> end1((End))\n B --> C[f(x)]:::done',
    ['Yes', 'The end', 'no (never)', 'End', 'f(x)'],
  ],
  ['flowchart TD\n A[/"Input (x)"/] --> B>end]', ['Input (x)', 'end']],
  ['sankey-beta\n\nSalary (net),Rent,900', ['Salary (net) 900']],
  [
    'stateDiagram-v2\n [*] --> In review\n In review --> Done (paid) : all is ok\n state "On hold" as h',
    ['In review', 'Done (paid)', 'all is ok', 'On hold'],
  ],
  [
    'sequenceDiagram\n # Paying\n participant S as Server #1\n A->>S: Open #12; pay\n A->>S: In C#\n A->>S: one; S->>A: two',
    ['Server #1', 'Open #12; pay', 'In C#', 'one', 'two'],
  ],
  ['erDiagram\n PERSON ||--o{ BOOK : has read', ['has read', 'PERSON', 'BOOK']],
  ['timeline\n 08:00 : Breakfast\n 09:30 : Work : No mail', ['08:00', 'Breakfast', '09:30', 'No mail']],
  ['journey\n Flight 10:30: 3: Me', ['Flight 10:30']],
  [
    'gantt\n dateFormat HH:mm\n 18:00 dinner :a, 18:00, 30m\n Rest: no mail :b, 19:00, 20:00\n Tea: 20:00, 1h',
    ['18:00 dinner', 'Rest: no mail', 'Tea', '19:00'],
  ],
  ['classDiagram\n class 动物 {\n +吃() void\n }', ['动物', '+吃() : void']],
  [
    'xychart-beta\n title 2026年 销售 (一)\n x-axis Mois [一月, São Paulo, "Feb, Mar"]\n y-axis Income in k€ 0 --> 10\n bar [+1, 2, 3]',
    ['2026年 销售 (一)', 'Mois', '一月', 'São Paulo', 'Feb, Mar', 'Income in k€'],
  ],
  ['pie\n "Rent (flat): 3h, 2m" : 75 €\n "Food" : $25', ['Rent (flat): 3h, 2m', '75%', 'Food', '25%']],
])('%s keeps its words', async (code, words) => {
  expect(await draw(code)).toEqual(expect.arrayContaining(words));
});

test.each([
  ['a price with a comma', '1,200 €'],
  ['a short form', '1.2k'],
])('%s is no number, and is not guessed', async (_, amount) => {
  await expect(draw(`pie\n "Rent" : ${amount}`)).rejects.toThrow(/line 2/);
});

test('a diagram has the theme of the window, not one that was written for another page', async () => {
  const written = `%%{init: {'theme': 'dark', 'themeVariables': {'lineColor': '#abcdef'}}}%%\n`;
  const code = 'flowchart TD\n  A --> B';
  expect(await drawDiagram('a', written + code, false)).toBe(await drawDiagram('a', code, false));
});

test.each([
  ['flowchart TD\n  A --> B\n  style A fill:#fff', true],
  ['flowchart TD\n  A:::done --> B\n  classDef done stroke: green', true],
  ['sequenceDiagram\n  rect rgb(200, 150, 255)\n  A->>B: x\n  end', true],
  ['flowchart TD\n  A[Choose a color: red] --> B[style]\n  classDef wide stroke-width:4px', false],
])('%s names colors: %j', (code, named) => expect(hasOwnColors(code)).toBe(named));
