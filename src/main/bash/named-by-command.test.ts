import { expect, test } from 'vitest';

import { namedByCommand } from './named-by-command';

test.each<[command: string, toDelete: string[], toChange?: string[]]>([
  [
    'rm "./.marigrove/canvas/plan.md" ~/.marigrove/skills/tea/SKILL.md',
    ['canvas/plan.md', 'skills/tea/SKILL.md'],
  ],
  ['cd .marigrove; rm -r canvas', ['']],
  ['ls .marigrove; rm -r .marigrove/canvas/a.md; git clean -fd', ['canvas/a.md']],
  ['for f in .marigrove/canvas/*; do echo "$f"; rm "$f"; done', ['canvas/']],
  ['find .marigrove/canvas -name "a*" | while read -r f; do rm "$f"; done', ['canvas']],
  ['grep -l Anna .marigrove/canvas/* | xargs rm', ['canvas/']],
  ['cd .marigrove; rm -r backups/2025*', ['', 'backups/2025'], ['']],
  ['mv .marigrove/canvas/a.md Notes/', ['canvas/a.md']],
  [`python3 -c "import os; os.remove('.marigrove/canvas/a.md')"`, ['canvas/a.md']],
  ["python3 - <<E\nfor f in Path('.marigrove/canvas').iterdir():\n  f.unlink()\nE", ['canvas']],

  ['cd .marigrove/sessions && sed -i s/Anna/Anne/ *.jsonl', [], ['sessions']],
  ['grep -l Anna .marigrove/sessions/* | xargs sed -i s/Anna/Anne/', [], ['sessions/']],
  ['cp -r .marigrove ../Copy && git clean -fdx', [], ['']],
  ['git rm -r --cached .marigrove && git clean -fdx', [], ['']],

  ['ls .marigrove/sessions/ && git stash', []],
  ['cd .marigrove && ls && cd .. && rm a.md && git clean -fdx', []],
  ['git clean -fd -e .marigrove', []],
  ["git checkout -- . ':!.marigrove'", []],
  ["git stash push -u -- . ':(exclude).marigrove'", []],
  ["find . -name '*.md' -not -path './.marigrove/*' -delete", []],
  ["find . ! -path '*/.marigrove/*' -name '*.md' | xargs rm", []],
  ["find . -path ./.marigrove -prune -o -name '*.md' -delete", []],
  ['grep -rl --exclude-dir=.marigrove Anna . | xargs rm', []],
  ['grep -rl Anna . | grep -v .marigrove | xargs rm', []],
])('%j names %j', (command, toDelete, toChange = toDelete) =>
  expect(namedByCommand(command)).toEqual({ toDelete, toChange }),
);
