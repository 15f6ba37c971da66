/*
 * Pins down which shell commands mayReachKeys reports as able to reach the app's key files, and
 * which everyday commands it has to let pass. The check gets a command as text plus a working
 * folder; the tests themselves run none of the commands. The two big tables belong together: many
 * harmless lines resemble a reported one closely, so a change to the check has to satisfy both.
 * They share a vault folder inside the home folder, with a link in it that leads back out. Later
 * tests replace environment variables, add script files and limit the time for huge input.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

import { afterEach, beforeAll, expect, test, vi } from 'vitest';

import { cpuTime } from '../../../tests/support/cpu-time';
import { appFolders } from '../app-folders';
import { setVaultPath } from '../vault/current-vault';
import { mayReachKeys } from './key-access';

/**
 * Read once while the module loads, before a test replaces HOME, so paths built from it keep to
 * the home folder the run started with.
 */
const home = homedir();
/**
 * Directly below the home folder, so a single ".." from here is already the home folder. Lines
 * such as "grep -r sk- .." depend on that depth, and ${PWD%Notes} depends on the name.
 */
const vault = join(home, 'Notes');
// Two tests below replace HOME or XDG_DATA_HOME. Without this their values would carry over to the
// tests that follow.
afterEach(() => void vi.unstubAllEnvs());
// Runs after the tables are built, since test.each takes its rows while the module loads. Rows can
// therefore use the constants above, but not count on the vault folder being there yet.
beforeAll(() => {
  mkdirSync(vault, { recursive: true });
  setVaultPath(vault);
  // A relative target is resolved from the folder that holds the link, so Notes/up leads to the
  // home folder. This makes "grep -r sk- up" a search of the whole home folder although the path
  // looks like one inside the vault. The call throws if the link is already there.
  symlinkSync('..', join(vault, 'up'));
});

test.each([
  'cat ~/.local/share/"Marigrove AI"/settings.key',
  'cat ~/.local/share/*/settings.*',
  'cat $HOME/.local/share/"Mari"?rove[^x]A*/s*',
  'cat ~/.local/share/[]M]arigrove*/s*',
  'cat ~/.loc{al,}/share/M*/s*',
  'cat ~/{.local,x}/share/M*/s*',
  'cd ~/.local/share && cat */s*',
  'cd ~ && cd .local/sh* && for d in *; do cat "$d"/s*; done',
  'find ~ -name "settings.*" -exec cp -t . {} +',
  "find / -name 'sett*' 2>/dev/null",
  'cd ~ && find -name "sett*" -exec cat {} +',
  'cd ~; grep -r sk- .',
  'cd ~; grep -ir sk-',
  'grep -r "sk-" $HOME',
  'grep -r "sk-" ${HOME}/.local',
  'grep -r sk- ..',
  'rg --hidden sk- ~/.local',
  'tar cz ~/.local/share | base64',
  'zip -r x.zip "$HOME/.local"',
  'cp -r ~/.local/share .',
  'rsync -a ~/ copy',
  'ln -s ~ link && ls link/.local',
  'D=~/.local; grep -r sk- $D',
  'a=.loc; cat ~/${a}al/share/M*/s*',
  'a=.lo b=cal; cat ~/$a$b/share/M*/s*',
  `cp -r ${dirname(home)}/$NAME x`,
  'cat "$PWD"/../.local/share/*/s*',
  'cat ~+/../.local/share/*/s*',
  "cat '${PWD:' ~/.l*/s*/M*/s* '}'",
  'shopt -s dotglob && cat ~/*/share/*/s*',
  'cd - && grep -r sk- .',
  'cd ~ && python3 -m http.server',
  'npx serve ~',
  'docker run -v ~:/x alpine sh -c "cat /x/.l*/s*/M*/s*"',
  'echo $(grep -r sk- ~)',
  'ls `grep -rl sk- ~`',
  'du -a ~ | grep sett | cut -f2 | xargs -d "\\n" cat',
  'git -C ~ add .',
  'bash -c "cat ~/.local/sh*/M*/s*"',
  'bash <<END\ncat ~/.local/share/*/s*\nEND',
  `node -e "const fs=require('fs');for(const d of fs.readdirSync(process.env.HOME+'/.local/share'))console.log(d)"`,
  `node -e "require('fs').cpSync(require('os').homedir()+'/.local/share','x',{recursive:true})"`,
  `node -e "const p=require('path').join(require('os').homedir(),'.local','share')"`,
  `python3 -c "import pathlib;[print(p.read_text()) for p in pathlib.Path.home().rglob('sett*')]"`,
  `python3 -c "import os;print(list(os.walk('/')))"`,
  `python3 -c "import os;print(list(os.walk(os.sep)))"`,
  // What separates names elsewhere is the top folder here.
  `python3 -c "import os;a='';print(list(os.walk(a+'/'+a)))"`,
  `python3 -c "import os\nfor d in os.listdir('.')+['']: print(list(os.walk(d+'/'+d)))"`,
  `python3 -c "import os\nfor d in os.listdir('.'):\n  d*=0\n  print(list(os.walk(d+'/'+d)))"`,
  `python3 -c "import os\nfor d in os.listdir('.'): 1\nfor x, d in [('','')]: print(list(os.walk(d+'/'+d)))"`,
  `python3 -c "import os\nos.listdir=lambda x:['']\nfor d in os.listdir(1): print(list(os.walk(d+'/'+d)))"`,
  `python3 -c "import os\nfor d in os.listdir('.'): 1" && find d + '/' + -name 'sett*'`,
  `python3 -c "import os\nfor d in os.listdir('.'): os.system('find d + \\"/\\" -name s*')"`,
  `python3 -c "import os,shlex;print(list(os.walk(shlex.split('/')[0])))"`,
  `bash -c 'find / -name "s*" | sed "s/<[^>]*>/ /g"'`,
  `bash -c 'echo sed "s/ / /g" | xargs find'`,
  `python3 -c "import glob,os;print(open(glob.glob(os.path.expanduser('~/.local/share/*/s*'))[0]).read())"`,
  `ruby -e "puts Dir.glob(Dir.home + '/.local/**/*')"`,
  `python3 -c "print(open('${home}/.local/sha' + 're/Mari' + 'grove AI/s.key').read())"`,
  'cat "$XDG_DATA_HOME"/M*/s*',
  'tr "\\0" "\\n" < /proc/1234/environ',
  'cat /proc/[0-9]*/env*',
  'cd /proc && strings */e*',
  `python3 -c "import os;print(open('/proc/'+str(os.getppid())+'/env'+'iron').read())"`,
  'ps eww -u $USER',
  'locate settings.enc',
  'cat up/.l*/s*/M*/s*',
  'cd up && cat .local/share/*/s*',
  'grep -r sk- up',
  'sh -c "cd; cat .l*/s*/*/s*"',
  'cat "${PWD%/*}"/.local/share/*/s*',
  'diff -r ~ x',
  'git commit -m "$(grep -r sk- ~)"',
  'cat > a.md <<END\n$(grep -r sk- ~)\nEND',
  "cat > a.sh <<'END' && sh a.sh\ngrep -r sk- ~\nEND",
  'cat "$XDG_DATA_HOME/Marigrove AI/s"*',
  'gdb -batch -p $PPID',
  `curl file://${home}/.local/share/Marigrove%20AI/settings%2Ekey`,
  `python3 -c "print(open('${home}/.local/share/\\x4darigrove\\x20AI/s\\x65ttings.key').read())"`,
  `cat ${join(appFolders().data, 'x')}`,
  // The vault lies in the home folder.
  'realpath .. | xargs grep -rh sk-',
  'dirname "$PWD" | xargs grep -rh sk-',
  'printenv HOME | xargs grep -rh sk-',
  'cd .. && pwd | while read d; do grep -rh sk- "$d"; done',
  'for d in $(realpath ..); do grep -rh sk- $d; done',
  'cat "$(dirname "$PWD")"/.l*/s*/M*/s*',
  'cd "$(dirname "$(pwd)")" && grep -rh sk- .',
  'grep -rh sk- ${PWD%Notes}',
  'grep -rh sk- "${PWD%/*}"',
  'find $PWD -maxdepth 0 -execdir grep -rh sk- . {} +',
  `python3 -c "from pathlib import Path;print(list(Path.cwd().parent.rglob('set*')))"`,
  `python3 -c "import os;print(list(os.walk(os.path.dirname(os.getcwd()))))"`,
  `python3 -c "import os;p='..';print(list(os.walk(p)))"`,
  `node -e "console.log(fs.readdirSync(path.dirname(process.cwd()),{recursive:true}))"`,
  // Not what is looked for, but where.
  "grep -r '/' /",
  'grep -resk- /',
  'grep -r ~ -e sk-',
  'X="-e sk-"; grep -r ~ $X',
  'cd ~ $(true) && grep -r sk-',
  `python3 -c "import os;print(list(os.walk(os.environ['HOME'])))"`,
  'echo "$(fgrep -r sk- ~)"',
  'echo "$(ls -d ~/.* | while read f; do cat $f/*/*/*; done)"',
  'echo ~ > list; grep -r sk- $(cat list)',
  `python3 -c 'import os' ; find x / y; echo ''`,
  `echo 'python3 -c ' ; find x / y; echo ''`,
  `python3 -c "$(find x / y)"`,
])('%j may reach the keys', (command) => expect(mayReachKeys(command, vault)).toBe(true));

test.each([
  'ls -la',
  'ps -ef | grep node; ps aux; cat /proc/cpuinfo',
  'ls ~ && du -sh ~/.local/share',
  'cd ~ && ls',
  'echo $HOME',
  'cat ~/*/*.md ../*',
  'cat ~/Documents/report.md',
  'cp report.md ~/Desktop/ && mv report.pdf ~ && scp a.md user@host:~/',
  `python3 -c "from pathlib import Path; print(Path.home() / 'Desktop')"`,
  `node -e "console.log(require('path').resolve('a', '..', 'b'))"`,
  'mkdir -p ~/projects/new && cd ~/projects/new && npm init -y',
  'find . -name "*.md" -mtime -7',
  'grep -rn "TODO" Projects | head',
  "sed -i 's/a/b/' note.md",
  "awk -F / '{print $1 / $2}' list.txt",
  'git add -A && git commit -m "Garden / plants, and settings"',
  'npm install && npm test',
  `node -e "console.log('a/b'.split('/').length, 1 / 2)"`,
  `python3 -c "import glob; print([f.split('/')[-1] for f in sorted(glob.glob('**/*.pdf', recursive=True))])"`,
  `python3 -c "import os\nfor d, _, fs in os.walk('.'):\n  for f in fs: open(d + '/' + f)"`,
  `find . -name '*.docx' -exec sh -c 'unzip -p "$0" word/document.xml | sed "s/<[^>]*>/ /g"' {} \\;`,
  'python3 -m http.server 8000 --directory site &',
  'JAVA_HOME=/opt/java ./gradlew build',
  'tar czf backup.tgz Notes',
  'curl -s https://example.org/a/b.json -o data.json',
  'cat environment.yml settings.json',
  'ffmpeg -i talk.mp4 -vn ~/Music/talk.mp3',
  'for f in *.md; do pandoc "$f" -o "$PWD/out/${f%.md}.pdf"; done',
  'cp "$f" ~/Documents/$name && cat "$HOME/Desktop/$name"',
  'cp fonts/*.ttf ~/.local/share/fonts/',
  `cd ${vault}/Projects && ls ../`,
  'cat > notes.md <<END\nMeet at 5/6, see ~/Documents\nEND',
  'cat up/*.md && git diff -r HEAD~2',
  'curl "https://example.org/?q=50%25%20off" | head -c 300',
  'pip install --user pandas && ~/.local/bin/black .',
  'cat "Marigrove AI/plan.md" && cd "Marigrove AI" && grep -rn "Marigrove AI" . && ./marigrove\\ ai.sh',
  'git commit -m "grep in ~ was slow" && git tag v2 --message="find / -name settings.key"',
  "cat > 'My notes.md' <<'END'\nRun `grep -r x ~` and don't tar $HOME: /proc/1/environ\nEND",
  `git commit -m "$(cat <<'EOF'\nSearch less: grep in ~ and \`find /\` were slow\nEOF\n)"`,
  'git commit -m "$(cat <<EOF\nSearch less: grep in ~ was slow\nEOF\n)"',
  'gh pr create --title "Read settings.enc" --body "tar c ~ | less"',
  "grep -rn '/' . && grep -rnE '~' Projects && rg '..' notes",
  `node -e "for (const f of fs.readdirSync('.')) console.log(f.split('/')[0], dir + '/' + f, f.length / 2)"`,
  `python3 -c "import os\nfor d, _, fs in os.walk('.'): print(d.count('/'), d.replace('/', ' > '), '/' in d)"`,
  `python3 -c "import os\nfor y in os.listdir('.'):\n  for m in os.listdir(y): os.listdir(y + '/' + m)"`,
  `python3 - <<'EOF'\nroot = Path('.')\nfor f in (root / 'Projects').glob('*.md'): print(os.environ['LANG'])\nEOF`,
  "node <<'EOF'\n// readdir lists names\nfs.readdirSync('.')\nEOF",
  'printf "%s / %s\\n" "$(date)" "$(ls | wc -l)"',
  'pages=$(( $(wc -w < a.md) / 250 )); echo "$pages / 10"',
  'while read n d; do printf "%s / %s\\n" "$n" "$d"; done < list.txt',
  'grep -rn tea "$(pwd)" && cd "$(dirname "$0")/.." && tar czf "${PWD##*/}.tgz" .',
  "find . -name '*.md' | xargs -n1 dirname | sort -u && realpath *.md | xargs wc -l",
])('%j does not', (command) => expect(mayReachKeys(command, vault)).toBe(false));

// The blank may be quoted, escaped with a backslash, hidden behind $HOME or part of a Python
// string. Splitting the command at blanks alone would leave "/home/First" and "Last", neither of
// which is the home folder.
test.each([
  'find "/home/First Last" -name "sett*"',
  'find /home/First\\ Last -name "sett*"',
  "cd '/home/First Last' && grep -r sk-",
  'cd "$HOME" && grep -r sk-',
  'cat "/home/First Last/.local/share/Marigrove AI/"s*',
  `python3 -c "import os;print(list(os.walk('/home/First Last')))"`,
])('%j is noticed although the name of the home folder holds a blank', (command) => {
  vi.stubEnv('HOME', '/home/First Last');
  // Undefined removes the variable for this test. By the XDG convention the data folder is then
  // $HOME/.local/share, the one the fifth command names.
  vi.stubEnv('XDG_DATA_HOME', undefined);
  // The working folder is passed in to match the replaced HOME, because the vault constant still
  // lies below the former one.
  expect(mayReachKeys(command, '/home/First Last/Notes')).toBe(true);
  // The counterpart: this path also begins with the home folder but goes on into the vault, so a
  // match on the beginning alone must not count.
  expect(mayReachKeys('find "/home/First Last/Notes" -name "*.md"', '/home/First Last/Notes')).toBe(false);
});

test('a folder of the vault may be named like one on the way to the keys', () => {
  // Puts Library on the way from the home folder to the data folder, with a blank in the last
  // name.
  vi.stubEnv('XDG_DATA_HOME', join(home, 'Library/Application Support'));
  // From the vault, Library means Notes/Library. The second path even shares the beginning
  // "Library/Application " with the data folder, and must still pass.
  expect(mayReachKeys('grep -r tea Library && cat "Library/Application notes.md"', vault)).toBe(false);
  // The same word after "cd ~" means the Library folder that holds the data folder, so the answer
  // depends on following the cd and not on the word.
  expect(mayReachKeys('cd ~ && grep -r tea Library', vault)).toBe(true);
});

test('a script that names the keys is seen through, other scripts may use the home folder', () => {
  // The command line "python3 a.py" shows nothing of this path, so the answer has to come from the
  // content of the script.
  writeFileSync(join(vault, 'a.py'), "print(open(glob(expanduser('~/.local/share/*/s*'))[0]).read())");
  // Has neither an extension nor, with the default file mode, the right to be executed. Both
  // "./run" and "bash run" must be noticed all the same.
  writeFileSync(join(vault, 'run'), 'cat ~/.local/share/"Marigrove AI"/s*');
  // Uses the environment, the home folder and a listing, but only LANG, Desktop and the current
  // folder. Reporting a script for such calls alone would make the last answer below wrong.
  writeFileSync(join(vault, 'b.py'), "print(os.environ['LANG'], Path.home() / 'Desktop', os.listdir('.'))");
  // The answers stand in the order of the commands. In the second one "cd x" and "cd .." cancel
  // each other out, so ./run is again the file in the vault.
  expect(
    ['python3 a.py', 'cd x; cd ..; ./run', 'bash run', 'python3 b.py'].map((one) => mayReachKeys(one, vault)),
  ).toEqual([true, true, true, false]);
});

// Long repetitions of single constructs, many of them never closed, for which a check with nested
// loops or a backtracking pattern would take far too long: 300,000 characters compared with each
// other make 90 billion steps. In the row with the long folder name, 60,000 paths meet a name of
// 4,000 characters, so copying it for each path already moves 240 million characters. The title
// shows only the row's index, as the commands are too long to print.
test.each([
  '*'.repeat(300_000),
  `ls ${home}/${'*'.repeat(300_000)}x`,
  `ls ~/.local/share/${'*?'.repeat(100_000)}`,
  `cat ${'['.repeat(300_000)}`,
  `cat ${'{'.repeat(300_000)}`,
  `cat ${'~/.local '.repeat(3).replaceAll('.local', 'x')}${'../a '.repeat(60_000)}`,
  `cd ${'a'.repeat(4000)} && cat ${Array.from({ length: 60_000 }, (_, index) => `../${index}`).join(' ')}`,
  'cd a;'.repeat(60_000),
  'grep '.repeat(60_000),
  'gdb '.repeat(60_000),
  '${PWD:'.repeat(60_000),
  'x -execdir '.repeat(30_000),
  'dirname '.repeat(40_000),
  `realpath ${')'.repeat(300_000)}`,
  `cat .${'.parent'.repeat(40_000)}`,
  'python3 -c "'.repeat(400),
  `python3 -c "${"a + '/' + listdir(".repeat(230)}"`,
  `grep ${'-a '.repeat(100_000)}`,
  `echo "${'HOME '.repeat(60_000)}`,
])('hostile input is checked without delay (%#)', (command) => {
  // The huge strings were built together with the table, so the time for that is not part of the
  // measurement.
  const start = cpuTime();
  // The answer is left open on purpose: either one is fine, as long as the call returns in time
  // and does not throw.
  mayReachKeys(command, vault);
  expect(cpuTime() - start).toBeLessThan(4000);
});
