import { expect, test } from 'vitest';

import { namedOwnFiles } from './named-own-files';

test.each<[command: string, named: string[]]>([
  ['rm -rf .marigrove/backups/2026*', ['backups/2026']],
  [
    'rm "./.marigrove/canvas/plan.md" ~/.marigrove/skills/tea/SKILL.md',
    ['canvas/plan.md', 'skills/tea/SKILL.md'],
  ],
  ['cd .marigrove; rm -r backups', ['']],
  ['git clean -fd -e .marigrove', []],
  ["git checkout -- . ':!.marigrove'", []],
  ["git stash push -u -- . ':(exclude).marigrove'", []],
  ["find . -name '*.md' -not -path './.marigrove/*' -delete", []],
  ["find . ! -path '*/.marigrove/*' -name '*.md' | xargs rm", []],
  ["find . -path ./.marigrove -prune -o -name '*.md' -print", []],
  ['grep -rl --exclude-dir=.marigrove Anna . | xargs sed -i s/Anna/Anne/', []],
  ['grep -rl Anna . | grep -v .marigrove | xargs sed -i s/Anna/Anne/', []],
  ['git stash -u', []],
])('%j names %j', (command, named) => expect(namedOwnFiles(command)).toEqual(named));
