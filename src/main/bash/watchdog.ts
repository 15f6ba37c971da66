import type { ChildProcess } from 'node:child_process';
import type { Writable } from 'node:stream';

/**
 * Finds the process tree of a command: all that belong to the shell's session or group, hold the pipe of the command
 * open, or descend from one of these, with whole process groups: `timeout`, `setsid` and many scripts start what they run
 * in a group of its own. Prints the groups, negative as `kill` wants them, the shell's own as the last. What `xdg-open`
 * has opened belongs to the person, so in a group with such a process the others are named one by one.
 */
const PROCESS_TREE = String.raw`
  /^l/ { if ($NF == pipe) { split($(NF - 2), path, "/"); ours[path[3]] } next }
  { parent[$1] = $2; group[$1] = $3 }
  $3 == shell || $4 == shell { ours[$1] }
  $5 == "xdg-open" { spared[$1] }
  END {
    do {
      grown = 0
      for (id in parent) if (!(id in spared) && parent[id] in spared) { spared[id]; grown = 1 }
    } while (grown)
    do {
      grown = 0
      for (id in parent) {
        if (id in spared || id in seen) continue
        if (!(id in ours || parent[id] in ours || group[id] in groups)) continue
        ours[id]; seen[id]; groups[group[id]]; grown = 1
      }
    } while (grown)
    for (id in spared) if (group[id] in groups) { mixed[group[id]] }
    for (id in seen) if (group[id] in mixed && id != watchdog) print id
    for (id in groups) if (!(id in mixed) && id != shell) print "-" id
    if (!(shell in mixed)) print "-" shell
  }`;

/**
 * Starts the shell with a watchdog in the same process group. It reads from a pipe and kills all processes of the command,
 * first with SIGTERM and later with SIGKILL, when it is told to (see `killProcessTree`) or when this program dies, even by
 * SIGKILL, which closes the pipe. Nobody may end the shell before: its children would have no parent to be found by.
 * Whatever the command starts inherits the other pipe, which closes when all of it has ended; it has a high number there,
 * because scripts use the low ones.
 */
export const WITH_WATCHDOG = String.raw`{
  trap "" TERM
  pipe=$(readlink /proc/self/fd/4)
  exec 4<&-
  read -r order
  [ "$order" = done ] && exit
  processes() {
    if [ -e /proc/self/stat ]; then
      ls -l /proc/[0-9]*/fd/9
      sed 's/^\([0-9]*\) (\(.*\)) . \([0-9]* [0-9]* [0-9]*\) .*/\1 \3 \2/' /proc/[0-9]*/stat
    else
      ps -A -o pid= -o ppid= -o pgid= -o pgid= -o comm=
    fi
  }
  end() {
    found=$(processes | awk -v shell=$$ -v pipe="$pipe" -v watchdog="$watchdog" '${PROCESS_TREE}')
    [ "$found" ] || found=-$$
    kill -s "$1" -- $found
  }
  read -r watchdog rest < /proc/self/stat
  end TERM
  sleep 2
  end KILL
} <&3 >/dev/null 2>&1 &
exec "$0" "$@" 3<&- 9<&4 4<&-`;

const orders = (child: ChildProcess) => child.stdio[3] as Writable | null | undefined;

export const dismissWatchdog = (child: ChildProcess): void => void orders(child)?.end('done\n');

/** Has all processes of the command killed. Resolves to false when the watchdog does not run any more. */
export const callWatchdog = (child: ChildProcess): Promise<boolean> =>
  new Promise((resolve) => {
    const pipe = orders(child);
    if (!pipe || pipe.writableEnded) resolve(Boolean(pipe)); // it has its order
    else pipe.end('kill\n', (error?: Error | null) => resolve(!error));
  });
