import { posix } from 'node:path';
import { shellSingleQuote } from '../../../process/quoting';
import { SAFE_STATE_SCRIPT } from '../../hardware/leds';
import { TARGET_BOARD_AGENT_BIN } from '../../link/boardPaths';

/** Where the board keeps the pid files and logs of its applications. */
export const STATE_FOLDER = '/var/lib/brenvik';
/** Where programs go that name no place of their own. */
export const SANDBOX = '/tmp/brenvik';

export const STILL_RUNNING = 'The target application is still running.';

/** Shell text that puts the board's outputs into their safe state, also where the agent is missing. It never fails. */
export const SAFE_STATE = `{ ${TARGET_BOARD_AGENT_BIN} actuate --safe-state || { ${SAFE_STATE_SCRIPT}; } || true; } >/dev/null 2>&1`;

/**
 * The functions by which a script on the board tells processes apart. It runs as root, so it signals a process only
 * when that `owned` the program's whole path: a name or a number may be anybody's by now.
 */
export const PROCESS_FUNCTIONS = String.raw`
valid_pid() { case "$1" in '' | *[!0-9]*) return 1 ;; esac; [ "$1" -gt 1 ] 2>/dev/null; }
alive() { valid_pid "$1" && kill -0 "$1" 2>/dev/null; }
program_of() { readlink "/proc/$1/exe" | sed 's/ (deleted)$//'; }
# One a line, with another character for a line break.
words_of() { tr '\n\000' '\001\n' < "/proc/$1/cmdline"; }
paths_of() { program_of "$1"; words_of "$1" | sed 2q; } 2>/dev/null
owned() { paths_of "$1" | grep -qxF -e "$2"; }
any_alive() { for one; do alive "$one" && return; done; return 1; }
hundredths() { sed 's/ .*//; s/[.]//' /proc/uptime; }
# All that waits shares one limit in tenths of a second, from the first question on. Rounds would not do: on a busy board
# each takes longer.
allow() { patience=$1 deadline=; }
is_time() {
  now=$(hundredths)
  [ -n "$deadline" ] || deadline=$((now + patience * 10))
  [ "$now" -lt "$deadline" ]
}
allow 30
wait_gone() { while any_alive "$@"; do is_time || return 1; sleep 0.1; done; }
`;

/**
 * What a program is started with, so that all its offspring can be found: a worker runs on without its parent, a
 * script's server has another path, and a daemon has left both parent and group. Who has no id here is no application.
 * The board agent looks for it too.
 */
export const markOf = (id: string, path: string) => `${id}:${path}:`;

/** Shell text before a command that lets it carry `$mark`. */
export const MARKED = 'KEST_APP="$mark"';

/** Functions for all that carries `$mark`; an empty one stands for every mark. They need `PROCESS_FUNCTIONS`. */
export const MARK_FUNCTIONS = String.raw`
marked() {
  while words=; read -r words || [ -n "$words" ]; do
    case "$words" in *KEST_APP="$mark"*) return 0 ;; esac
  done < "/proc/$1/environ"
  return 1
} 2>/dev/null
# One pass over all is much faster than a look at each. A line in an environment could pass for a file's name, though.
maybe_marked() {
  tail -n +1 /proc/[0-9]*/environ 2>/dev/null | tr '\000' '\n' | mark="KEST_APP=$mark" awk '
    /^==> .proc.[0-9]+.environ <==$/ { split($2, path, "/") }
    index($0, ENVIRON["mark"]) == 1 { print path[3] }'
}
# Who has cleared its environment is known by its parent.
with_offspring() {
  grep '^PPid:' /proc/[0-9]*/status 2>/dev/null | found="$*" awk '
    BEGIN { split(ENVIRON["found"], list); for (place in list) ours[list[place]] }
    { split($1, path, "/"); parent[path[3]] = $2 }
    END {
      do { grows = 0; for (pid in parent) if (!(pid in ours) && parent[pid] in ours) { ours[pid]; grows = 1 } } while (grows)
      for (pid in ours) print pid
    }'
}
find_marked() {
  pids=
  for number in $(maybe_marked); do ! marked "$number" || pids="$pids $number"; done
  for number; do ! alive "$number" || pids="$pids $number"; done
  pids=$(with_offspring $pids)
}
signal=TERM
# Ends the given processes, all that carry the mark, and what any of them starts meanwhile. Each gets one signal.
end_marked() {
  while find_marked "$@"; [ -n "$pids" ]; do
    is_time || return 1
    kill "-$signal" $pids 2>/dev/null
    wait_gone $pids || return 1
  done
}
`;

/**
 * Functions for the file that `$pid_file` names. It outlives a reboot, so the boot's id is kept beside it, and so is the
 * process's life: whatever program it becomes, its start time stays. `$mark` stands behind it, since two applications of
 * one name share the file. The board agent reads that too.
 */
export const PID_FILE_FUNCTIONS = `
read -r boot_id < /proc/sys/kernel/random/boot_id
recorded_pid() {
  [ ! -s "$pid_file.boot" ] || [ "$(cat "$pid_file.boot")" = "$boot_id" ] || return 0
  cat "$pid_file" 2>/dev/null
}
forget_pid() { rm -f "$pid_file" "$pid_file.boot" "$pid_file.life"; }
record_pid() {
  forget_pid && echo "$boot_id" > "$pid_file.boot" || return 1
  echo "$(life_of "$1") $mark" > "$pid_file.life"
  echo "$1" > "$pid_file"
}
life_of() { stat=$(cat "/proc/$1/stat") && set -- "$1" \${stat##*) } && echo "$boot_id $1 \${21}"; } 2>/dev/null
is_recorded() { life=$(life_of "$1") && case "$(cat "$pid_file.life" 2>/dev/null)" in "$life $mark"*) ;; *) false ;; esac; }
`;

/**
 * Shell text that sets `$pids` to all processes that run a program, and defines `runs`, which tells how many of a
 * process's words come before the program's own arguments. It needs `PROCESS_FUNCTIONS`. Editors and debuggers name the
 * file that they have opened, too, but none is the interpreter that a script asks for, by whatever version's name.
 */
export function findProcesses(path: string): string {
  const [program, name] = [path, posix.basename(path)].map(shellSingleQuote);
  // The shell itself sorts out most: starting programs for each process would take a small board many seconds.
  return `program=${program} name=${name}
runs() {
  words_before=1
  called=$(words_of "$1" | sed 1q)
  case "$program" in "$called" | "$(program_of "$1")") return 0 ;; esac
  file=$(words_of "$1" | awk 'NR > 1 && !/^-/ { print NR " " $0; exit }')
  words_before=\${file%% *} file=\${file#* }
  case "$file" in /*) ;; *) file=/proc/$1/cwd/$file ;; esac
  [ "$file" = "$program" ] || [ "$file" -ef "$program" ] || return 1
  called=\${called##*/}
  case "$called" in *sh) called=sh ;; esac
  line=; read -r line < "$program"
  case "$line" in '#!'*"\${called%%[0-9]*}"*) ;; '#!'* | ?ELF*) return 1 ;; esac
} 2>/dev/null
pids=
for process in /proc/[0-9]*; do
  words=; read -r words 2>/dev/null < "$process/cmdline"
  case "$words" in *"$name"*) ;; *) [ "$process/exe" -ef "$program" ] || continue ;; esac
  ! runs "\${process#/proc/}" || pids="$pids \${process#/proc/}"
done`;
}

export const commandLine = (words: readonly string[]) => words.map(shellSingleQuote).join(' ');
