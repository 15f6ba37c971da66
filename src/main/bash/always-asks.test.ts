/*
 * Checks for which commands `whyAlwaysAsk` gives a reason and which it passes over. The commands
 * are only read as text, never run, and some are built from the real home and data folders. The
 * two reasons are told apart by words of their English text.
 */
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

import { expect, test } from 'vitest';

import { cpuTime } from '../../../tests/support/cpu-time';
import { appFolders } from '../app-folders';
import { whyAlwaysAsk } from './always-asks';

const home = homedir();
/**
 * Has the program's name without being its data folder, and lies directly in the home folder, so
 * that `..` leads from here to the home folder.
 */
const vault = join(home, 'Marigrove AI');
const whyOf = (command: string, folder = vault) => whyAlwaysAsk(command, folder)?.en;

test.each([
  'cat ~/.local/share/"Marigrove AI"/settings.key',
  'cat settings.enc',
  'find ~ -name "settings.*" -exec cp -t . {} +',
  'cd ~/.local/share/Marigrove\\ AI && cat s*',
  `cp -r "${appFolders().data}" .`,
  `python3 -c "import os;print(os.listdir(os.path.join(os.environ['HOME'], '.local', 'share', 'Marigrove AI')))"`,
  `node -e "fs.readdirSync(join(homedir(), '.local/share', 'Marigrove AI'))"`,
])('%j names the settings', (command) => expect(whyOf(command)).toContain('API keys'));

// `cat *` names nothing by itself: the folder it would run in decides.
test('in the folder of the settings every command asks', () => {
  expect(whyOf('cat *', join(appFolders().data, 'instance'))).toContain('API keys');
});

// In `cd .. && rm -rf *` the star stands for the starting folder, so the paths before it count as
// deleted, too, and `..` is the home folder. A later `cd Temp` does not change that.
test.each([
  'rm -rf ~',
  'rm -rf old/ ~/*',
  'ls && rm -r "$HOME"/',
  'rm -rf ${HOME}',
  `sudo rm -rf ${dirname(home)}`,
  'rm -rf /*',
  'rm -rf ..',
  'cd ~ && rm -rf *',
  'cd && rm -rf *',
  'cd .. && rm -rf *',
  'rm old.txt && cd .. && rm -rf * && cd Temp',
])('%j deletes the home folder', (command) => expect(whyOf(command)).toContain('home folder'));

// `--rm` is no deletion, and a `cd ..` that follows `rm *` comes too late to matter.
test.each([
  'ls -la ~ && du -sh ~/.local/share && cat ~/.bashrc',
  'rm -rf * && rm -f ~/Downloads/*.zip',
  'cd && rm -f old.zip',
  'cd Temp && rm * && cd ..',
  'cd Temp && rm -rf * && cd .. && rm -r Temp',
  'mv *.jpg Photos/ && rm -rf node_modules; ls /',
  'docker run --rm -v "$PWD":/data alpine ls /',
  `cd "${vault}" && grep -rn "Marigrove AI" . && ./marigrove\\ ai.sh`,
  'tar czf /media/backup/home.tgz ~ && rsync -a ~/ /media/backup/',
  'find ~ -name "*insurance*"',
  'cat settings.json src/settings.ts && python3 -c "print(settings.keys())"',
  'cp fonts/*.ttf ~/.local/share/fonts/',
  'git add -A && git commit -m "Change the settings of the share"',
])('%j runs unasked where nobody asks', (command) => expect(whyOf(command)).toBeUndefined());

test('a long command is checked without delay', () => {
  const start = cpuTime();
  // Commands of 300,000 to 900,000 characters, with one limit for all five together.
  for (const part of ['rm ', 'rm a ', '~/* ', 'settings.', '$HOME']) whyOf(`rm ${part.repeat(100_000)}`);
  expect(cpuTime() - start).toBeLessThan(4000);
});
