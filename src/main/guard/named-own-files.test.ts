/*
 * Passes commands, scripts and a piece of JSON as plain text to two functions and compares the
 * beginnings of paths they find below `.marigrove`. The first table takes whatever a text names,
 * the second only what it names in order to delete it.
 */
import { expect, test } from 'vitest';

import { namedOwnFiles, ownFilesToDelete } from './named-own-files';

// A path ends before its first pattern: `backups/2026*` gives `backups/2026`. In `.marigrove;` no
// slash follows, which gives "", and as a prefix that fits every path in the folder.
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

// Listing, copying from or untracking the folder names nothing, even with `git clean` behind it. A
// loop or pipe hands its path on to `rm`, and a move counts as a deletion.
test.each<[command: string, named: string[]]>([
  ['ls .marigrove; rm -r .marigrove/canvas/a.md; git clean -fd', ['canvas/a.md']],
  ['for f in .marigrove/canvas/*; do echo "$f"; rm "$f"; done', ['canvas/']],
  ['cd .marigrove && rm -r canvas', ['']],
  ['find .marigrove/canvas -name "a*" | while read -r f; do rm "$f"; done', ['canvas']],
  ['mv .marigrove/canvas/a.md Notes/', ['canvas/a.md']],
  [`python3 -c "import os; os.remove('.marigrove/canvas/a.md')"`, ['canvas/a.md']],
  ["python3 - <<E\nfor f in Path('.marigrove/canvas').iterdir():\n  f.unlink()\nE", ['canvas']],
  ['{"path":"/vault/.marigrove/canvas/a.md"}', ['canvas/a.md']],
  ['cd .marigrove && ls && cd .. && git clean -fdx', []],
  ['git rm -r --cached .marigrove && git clean -fdx', []],
  ['cp -r .marigrove ../Copy && git clean -fdx', []],
])('%j deletes %j by name', (command, named) => expect(ownFilesToDelete(command)).toEqual(named));
