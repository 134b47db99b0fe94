import { basename } from 'node:path';
import { quotePosix, quotePowerShell } from '../../../shared/shellQuoting';
import type { TerminalPath } from '../../models/agentTools/launchPath';
import type { LoginShell } from './loginShell';

const isMac = process.platform === 'darwin';

/** Puts a text where a shell can run it and answers the path. */
export type WriteScript = (text: string) => string;

/** Arguments that start the shell alone. */
export function plainStart(shell: LoginShell, path: TerminalPath, writeScript: WriteScript): string[] {
  if (shell.kind === 'powershell') return ['-NoLogo'];
  if (shell.kind === 'posix') return posixStart(shell, path, writeScript);
  return [...loginOption(shell), ...(isFish(shell) ? ['-C', orderInFish(path)] : [])];
}

/** Every other shell has this option. */
const loginOption = ({ path }: LoginShell) => (basename(path) === 'elvish' ? [] : ['-l']);

const isFish = ({ path }: LoginShell) => basename(path) === 'fish';

/** Arguments with which a shell reads the files of a login and those of every terminal, then runs a command, if any. */
function posixStart(
  shell: LoginShell,
  path: TerminalPath,
  writeScript: WriteScript,
  command?: string,
): string[] {
  const interactive = command === undefined ? ['-i'] : ['-i', '-c', command];
  if (basename(shell.path) === 'bash') {
    try {
      return ['--rcfile', writeScript(bashStartUp(path)), ...interactive];
    } catch {
      // A full disk must not take the shell away too: like others it then reads some files twice.
    }
  }
  const words = [shell.path, ...interactive].map(quotePosix).join(' ');
  return ['-l', '-c', `${afterLogin(path)}\nexec ${words}`];
}

/**
 * Reads each file once. Most login files of bash read .bashrc, which an interactive shell after a login shell would
 * read again: with version managers in it that costs a second. On macOS, where every terminal is a login, only they do.
 * /etc/profile may forget the folders that it finds, or move the system's before them. They are back before the user's
 * own files, which often add a folder only where it is missing, and may end in "exec fish".
 */
const bashStartUp = (path: TerminalPath) => `rm -f "$BASH_SOURCE"
__kest_path=$PATH
[ -r /etc/profile ] && . /etc/profile
case $PATH in *"$__kest_path"*) ;; *) PATH=$__kest_path:$PATH ;; esac
for __kest_rc in ~/.bash_profile ~/.bash_login ~/.profile /dev/null; do [ -r "$__kest_rc" ] && break; done
. "$__kest_rc"
${afterLogin(path)}
${isMac ? '' : 'grep -qs bashrc "$__kest_rc" || { [ -r ~/.bashrc ] && . ~/.bashrc; }'}
${ownFirst(path)}
unset __kest_rc __kest_path
`;

/**
 * Variables for a shell that starts an agent. By them, start-up files that go on in tmux or its like see that they
 * are there already, and let the agent start, which gets none of them. Before the comma tmux looks for a socket; where
 * there is none it takes the user's usual one, and else it would put one into the agent's folder.
 */
export const IN_MULTIPLEXER = { TMUX: ',', STY: 'none', ZELLIJ: 'none', BYOBU_DISABLE: '1' };
const MULTIPLEXERS = Object.entries(IN_MULTIPLEXER);

const LEAVE_MULTIPLEXER = [
  ...MULTIPLEXERS.map(([name, value]) => `[ "\${${name}-}" != ${value} ] || unset ${name}`),
  // Some files set this where they see tmux.
  'case $TERM in screen*|tmux*) TERM=xterm-256color ;; esac',
].join('\n');

/** Arguments that start an agent in the shell; when the agent ends, the shell takes the terminal over. */
export function agentStart(
  shell: LoginShell,
  path: TerminalPath,
  command: string,
  exitMarker: string,
  writeScript: WriteScript,
): string[] {
  const own = quotePosix(shell.path);
  switch (shell.kind) {
    case 'powershell':
      // It gets the command typed once it runs.
      return plainStart(shell, path, writeScript);
    case 'posix': {
      // A stopped agent counts as ended in ksh: without job control Ctrl+Z does not stop it.
      const jobs = basename(shell.path) === 'ksh' ? ['set +m'] : [];
      const launch = withExitMarker(command, exitMarker, true);
      const variables = [LEAVE_MULTIPLEXER, FOLDERS_VARIABLES, ownFirst(path)];
      const steps = [...jobs, ...variables, 'clear', launch, `exec ${own} -i`];
      return posixStart(shell, path, writeScript, steps.join('\n'));
    }
    case 'other': {
      const login = loginOption(shell);
      const goOn = ['exec', own, ...plainStart(shell, path, writeScript).map(quotePosix)].join(' ');
      const launch = withExitMarker(command, exitMarker);
      const variables = [LEAVE_MULTIPLEXER, ownFirst(path)];
      const steps = [...variables, 'clear', ...functionsOfFish(shell, command), launch, goOn];
      const script = `exec /bin/sh "${writeScript(scriptOf(steps))}"`;
      if (isFish(shell)) {
        const variables = [orderInFish(path), FOLDERS_VARIABLES_IN_FISH];
        return [...login, '-i', '-c', [...variables, script].join('; ')];
      }
      // The C shells refuse `-l` beside `-c`.
      return [...(shell.path.endsWith('csh') ? [] : login), '-c', script];
    }
  }
}

/** Tools that set a folder's own variables do so before a prompt, which an agent does not wait for. */
const FOLDERS_VARIABLES =
  'for __kest_hook in _direnv_hook _mise_hook _pyenv_virtualenv_hook; do type $__kest_hook >/dev/null 2>&1 && $__kest_hook; done';

const FOLDERS_VARIABLES_IN_FISH =
  'for hook in __direnv_export_eval __mise_env_eval _pyenv_virtualenv_hook; functions -q $hook; and $hook; end';

/** Some agents are installed as an alias alone, which in fish is a function that no other shell finds. */
function functionsOfFish(shell: LoginShell, command: string): string[] {
  const [program] = /^[\w-]+/.exec(command) ?? [];
  if (!isFish(shell) || !program) return [];
  const enter = MULTIPLEXERS.map(([name, value]) => `${name}="\${${name}:-${value}}"`).join(' ');
  const leave = MULTIPLEXERS.map(([name, value]) => `test "$${name}" = ${value}; and set -e ${name}`).join(
    '; ',
  );
  const call = `${enter} fish -i -c '${leave}; status job-control none; ${program} $argv' -- "$@"`;
  return [`command -v ${program} >/dev/null || ${program}() { ${call}; }`];
}

/** What PowerShell is typed when it starts. */
export function powerShellStart(command: string | undefined, exitMarker: string): string {
  const utf8 = '[System.Text.UTF8Encoding]::new($false)';
  const encodings = `[Console]::InputEncoding = [Console]::OutputEncoding = ${utf8}; $OutputEncoding = ${utf8}`;
  const launch = command ? `; ${withPowerShellExitMarker(command, exitMarker)}` : '';
  return `${encodings}; chcp 65001 > $null; ${ALLOW_SCRIPTS}; clear${launch}\r`;
}

/** npm's commands are scripts, which a new Windows blocks. A company's policy still wins. */
const ALLOW_SCRIPTS =
  "if ((Get-ExecutionPolicy) -eq 'Restricted') { $env:PSExecutionPolicyPreference = 'RemoteSigned' }";

/** Variables for one command; the secret among them is read from a file, since the line can be seen. */
export interface CommandVariables {
  env: Record<string, string>;
  secret?: { name: string; file: string };
}

/** What to type to run an agent in a live shell, whatever stands on its line. */
export function typedLaunch(
  shell: LoginShell,
  command: string,
  { env, secret }: CommandVariables,
  exitMarker: string,
  writeScript: WriteScript,
): string {
  if (shell.kind === 'powershell') {
    const values = Object.entries(env).map(([name, value]) => `$env:${name}=${quotePowerShell(value)}; `);
    const read = secret ? `$env:${secret.name}=(Get-Content ${quotePowerShell(secret.file)}); ` : '';
    return `${CLEAR_POWERSHELL_LINE}${values.join('')}${read}${withPowerShellExitMarker(command, exitMarker)}\r`;
  }
  const values = Object.entries(env).map(([name, value]) => `${name}=${quotePosix(value)} `);
  const read = secret ? `${secret.name}="$(cat ${quotePosix(secret.file)})" ` : '';
  const launch = withExitMarker(`${values.join('')}${read}${command}`, exitMarker);
  // In brackets it is one job, which Ctrl+Z stops as a whole.
  const script = () => writeScript(scriptOf([...functionsOfFish(shell, command), launch]));
  const line = shell.kind === 'posix' ? `(${launch})` : `sh "${script()}"`;
  return `\x05\x15${line}\r`;
}

/** Ctrl+Home and Ctrl+End. An Escape with text right behind it would be read as Alt and a character. */
const CLEAR_POWERSHELL_LINE = '\x1b[1;5H\x1b[1;5F';

/** The text of a script that leaves no file behind. */
const scriptOf = (steps: string[]) => `${['rm -f "$0"', ...steps].join('\n')}\n`;

/**
 * The command, then a report of how it ended. An interrupt that comes before the agent has taken the keyboard
 * must end the agent alone. With `keepStopped` an agent that Ctrl+Z stopped goes on, since there is no prompt
 * from which it could be called back.
 */
function withExitMarker(command: string, marker: string, keepStopped = false): string {
  const callBack = keepStopped ? `${CALL_BACK}; ` : '';
  const report = `printf '\\033]633;${marker}:%s\\007' "$__kest_ec"`;
  return `trap : INT; ${command}; ${STATUS}; ${callBack}trap - INT; ${report}`;
}

// ksh adds 256 to a signal's number where all others add 128.
const STATUS = '__kest_ec=$?; [ $__kest_ec -le 256 ] || __kest_ec=$((__kest_ec - 128))';
const CALL_BACK = [
  '__kest_fg() { case $__kest_ec in 14[5-9]|150)',
  `if jobs %% >/dev/null 2>&1; then fg >/dev/null; ${STATUS}; __kest_fg; fi;; esac; }; __kest_fg`,
].join(' ');

function withPowerShellExitMarker(command: string, marker: string): string {
  const status =
    'if ($null -ne $LASTEXITCODE -and $LASTEXITCODE -ne 0) { $LASTEXITCODE } elseif (-not $?) { 1 } else { 0 }';
  const report = `[Console]::Write([char]27 + "]633;${marker}:$kestEc" + [char]7)`;
  return `${command}; $kestEc = ${status}; ${report}`;
}

/**
 * The PATH between the files of a login and those of every terminal. The former also move folders to the front that
 * stand further behind in the terminal that the application was started from. What they add stays where they put it,
 * such as another version of a tool in the place of the one before, and what they take away stays away, unless they
 * have begun PATH anew.
 */
function afterLogin({ own, users }: TerminalPath): string {
  return `__kest_own=${quotePosix(`${own.join(':')}:`)}
__kest_users=${quotePosix(`${users.join(':')}:`)}
__kest_all=:$PATH:
case $__kest_all in *":$__kest_own"*) ;; *) __kest_all=$__kest_all$__kest_users ;; esac
__kest_kept=
__kest_rest=$__kest_users
while [ -n "$__kest_rest" ]; do
  __kest_dir=\${__kest_rest%%:*}
  __kest_rest=\${__kest_rest#*:}
  case $__kest_all in *":$__kest_dir:"*) __kest_kept=$__kest_kept$__kest_dir: ;; esac
done
__kest_rest=$PATH:
__kest_behind=
__kest_new=
PATH=$__kest_own
while [ -n "$__kest_rest" ]; do
  __kest_dir=\${__kest_rest%%:*}
  __kest_rest=\${__kest_rest#*:}
  case :$__kest_own in *":$__kest_dir:"*) __kest_behind=yes; continue ;; esac
  case :$__kest_users in
    *":$__kest_dir:"*)
      [ "$__kest_behind" ] && [ "$__kest_kept" ] || continue
      PATH=$PATH$__kest_new\${__kest_kept%%:*}:
      __kest_kept=\${__kest_kept#*:}
      __kest_new= ;;
    *) if [ "$__kest_behind" ]; then __kest_new=$__kest_new$__kest_dir:; else PATH=$PATH$__kest_dir:; fi ;;
  esac
done
PATH=$PATH$__kest_kept$__kest_new
PATH=\${PATH%:}
export PATH
unset __kest_own __kest_users __kest_all __kest_kept __kest_rest __kest_dir __kest_behind __kest_new`;
}

/** The same behind the files of fish, which puts the folders that it keeps for the user first at each start. */
function orderInFish({ own, users }: TerminalPath): string {
  const [ownWords, usersWords] = [own, users].map((folders) => folders.map(quotePosix).join(' '));
  return [
    'begin; set -l order; set -l kept; set -l new; set -l behind',
    `for dir in ${usersWords}; if not contains -- ${quotePosix(own[0] ?? '')} $PATH; or contains -- $dir $PATH; set -a kept $dir; end; end`,
    `for dir in $PATH; if contains -- $dir ${ownWords}; set behind yes`,
    `else if contains -- $dir ${usersWords}`,
    'if test -n "$behind"; set -a order $new $kept[1]; set new; set kept $kept[2..-1]; end',
    'else if test -n "$behind"; set -a new $dir; else; set -a order $dir; end; end',
    `set -gx PATH ${ownWords} $order $kept $new; end`,
  ].join('; ');
}

/** Puts the application's folders first, and the user's last where start-up files have dropped them. */
function ownFirst({ own, users }: TerminalPath): string {
  return `__kest_own=${quotePosix(`${own.join(':')}:`)}
case $PATH in
"$__kest_own"*) ;;
*"$__kest_own"*) PATH=$__kest_own$PATH ;;
*) PATH=$__kest_own$PATH:${quotePosix(users.join(':'))} ;;
esac
export PATH
unset __kest_own`;
}
