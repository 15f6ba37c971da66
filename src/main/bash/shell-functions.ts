import { getShellConfig } from './bash-shell';

/**
 * A recursive `grep` leaves out `.marigrove`, and with "-l" binary files: `grep -rl Anna . | xargs sed -i …` would rewrite
 * all conversations and damage photos. Not every `grep` has the option for it.
 */
const GREP = `grep() (
  { set +eux; } 2>/dev/null
  IFS=" "
  recursive="(^| )(-[[:alnum:]]*[rR]|--rec|--deref|--directories=r)"
  names="(^| )(-[[:alnum:]]*l|--files-with-m)"
  words="$*"
  if [[ $words =~ $recursive && $PWD\${words//--exclude-dir[= ].marigrove/} != *.marigrove* ]]; then
    command grep --exclude-dir=x x /dev/null 2>/dev/null
    if [ $? = 1 ]; then
      if [[ $* =~ $names ]]; then set -- --binary-files=without-match "$@"; fi
      set -- --exclude-dir=.marigrove "$@"
    fi
  fi
  exec grep "$@"
)`;

/**
 * `find PATHS TESTS` as `find PATHS ! -path … TESTS`, with parentheses around tests with "-o". Options that hold for the
 * whole search stay in front, or `find` would warn.
 */
const FIND = `find() (
  { set +eux; } 2>/dev/null
  IFS=" "
  if [[ $PWD$* == *.marigrove* || $1 == --* ]]; then exec find "$@"; fi
  front=0
  takes_value=
  for word; do
    if [ "$takes_value" ]; then takes_value=; else
      case $word in
        -maxdepth | -mindepth | -regextype | -files0-from | -D | -f) takes_value=1 ;;
        -depth | -xdev | -mount | -follow | -noleaf | -daystart | -warn | -nowarn | -ignore_readdir_race | -O?) ;;
        -*[!HLPEXdsx]* | "(" | ")" | "!" | ,) break ;;
      esac
    fi
    front=$((front + 1))
  done
  others=(! -path "*/.marigrove" ! -path "*/.marigrove/*")
  alternatives=" (-or?|,) "
  if [[ $* =~ $alternatives ]]; then set -- "\${@:1:front}" "(" "\${@:front+1}" ")"; fi
  exec find "\${@:1:front}" "\${others[@]}" "\${@:front+1}"
)`;

/** What is opened for the person has to outlast the command and the program, so it gets a session of its own. */
const XDG_OPEN = `xdg-open() {
  if ! type -P xdg-open >/dev/null; then echo "xdg-open: command not found" >&2; return 127; fi
  if [[ $1 != *:* && ! -e $1 ]]; then echo "xdg-open: $1: No such file or directory" >&2; return 2; fi
  setsid -f xdg-open "$@" </dev/null >/dev/null 2>&1 9>&-
}`;

/** Models write `nohup xdg-open FILE &`, which starts the program and not the function. */
const launcher = (name: string): string =>
  `${name}() { if [[ $1 == xdg-open ]]; then "$@"; else command ${name} "$@"; fi; }`;
const launchersOf = (command: string): string[] =>
  ['nohup', 'setsid'].filter((name) => new RegExp(`\\b${name}\\s+xdg-open\\b`).test(command)).map(launcher);

const VARIABLE = 'MARIGROVE_FUNCTIONS';

/**
 * The command with the functions that it finds in its shell, and the variable that brings them: written in front of the
 * command they would move the line numbers in its errors. One that names `.marigrove` means it. The check whether a command
 * needs consent has to see it without them.
 */
export function withShellFunctions(command: string): { command: string; env: Record<string, string> } {
  if (!getShellConfig().shell.includes('bash')) return { command, env: {} };
  const functions = [
    GREP,
    FIND,
    ...(process.platform === 'linux' ? [XDG_OPEN, ...launchersOf(command)] : []),
    `unset ${VARIABLE}`, // scripts that it starts need no copy
  ];
  return { command: `eval "$${VARIABLE}"; ${command}`, env: { [VARIABLE]: functions.join('\n') } };
}
