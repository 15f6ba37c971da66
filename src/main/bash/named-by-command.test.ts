/*
 * Checks which paths below `.marigrove` a command may change, each cut off at its first wildcard.
 */
import { expect, test } from 'vitest';

import { namedByCommand } from './named-by-command';

test.each<[command: string, named: string[]]>([
  [
    'rm "./.marigrove/canvas/plan.md" ~/.marigrove/skills/tea/SKILL.md',
    ['canvas/plan.md', 'skills/tea/SKILL.md'],
  ],
  ['for f in .marigrove/canvas/*; do echo "$f"; rm "$f"; done', ['canvas/']],
  ['grep -l Anna .marigrove/canvas/* | xargs rm', ['canvas/']],
  [`python3 -c "import os; os.remove('.marigrove/canvas/a.md')"`, ['canvas/a.md']],
  ["python3 - <<E\nfor f in Path('.marigrove/canvas').iterdir():\n  f.unlink()\nE", ['canvas']],
  ['ls .marigrove/sessions/ && git clean -fdx', []],
  ['cat .marigrove/canvas/a.md; rm -rf .marigrove', []],
  ['rm -rf .marigrove/*', []],
  ["find . -not -path './.marigrove/*' -delete", []],
])('%j names %j', (command, named) => expect(namedByCommand(command)).toEqual(named));
