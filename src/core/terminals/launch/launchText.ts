import { basename } from 'node:path';
import type { LoginShell } from './loginShell';
import { quotePosix } from './quoting';

/** Folders that must be found in every terminal: those that come before the user's own, and the whole list. */
export interface TerminalPath {
  first: string[];
  all: string[];
}

export interface ShellStart {
  args: string[];
  /** A script that the arguments run; it has to be written first. */
  script?: { path: string; text: string };
}

/** Starts the shell alone. */
export function plainStart(shell: LoginShell, path: TerminalPath): ShellStart {
  if (shell.kind === 'powershell') return { args: ['-NoLogo'] };
  // Start-up files of a login shell may replace PATH; on macOS they keep what they find.
  if (shell.kind === 'other' || process.platform !== 'linux') return { args: ['-l'] };
  return { args: ['-l', '-c', `${pathAssignment(path)}; exec ${quotePosix(shell.path)} -i`] };
}

/** Starts an agent in the shell; when the agent ends, the shell takes the terminal over. */
export function agentStart(
  shell: LoginShell,
  path: TerminalPath,
  command: string,
  exitMarker: string,
  scriptPath: string,
): ShellStart {
  // PowerShell gets the command typed once it runs.
  if (shell.kind === 'powershell') return plainStart(shell, path);
  const own = quotePosix(shell.path);
  if (shell.kind === 'posix') {
    // A stopped agent counts as ended in ksh: without job control Ctrl+Z does not stop it.
    const jobs = basename(shell.path) === 'ksh' ? ['set +m'] : [];
    const launch = withExitMarker(command, exitMarker, true);
    const steps = [...jobs, pathAssignment(path), 'clear', launch, `exec ${own} -i`];
    return { args: ['-l', '-i', '-c', steps.join('; ')] };
  }
  const steps = [
    'rm -f "$0"',
    pathAssignment(path),
    'clear',
    withExitMarker(command, exitMarker),
    `exec ${own} -l`,
  ];
  // The C shells refuse `-l` beside `-c`.
  const login = basename(shell.path).endsWith('csh') ? [] : ['-l'];
  return {
    args: [...login, '-c', `exec /bin/sh "${scriptPath}"`],
    script: { path: scriptPath, text: `${steps.join('\n')}\n` },
  };
}

/**
 * The command, then a report of how it ended. An interrupt that comes before the agent has taken the keyboard
 * must end the agent alone. With `keepStopped` an agent that Ctrl+Z stopped goes on, since there is no prompt
 * from which it could be called back.
 */
export function withExitMarker(command: string, marker: string, keepStopped = false): string {
  const callBack = keepStopped ? `${CALL_BACK}; ` : '';
  return `trap : INT; ${command}; ${STATUS}; ${callBack}trap - INT; ${posixReport(marker)}`;
}

// ksh adds 256 to a signal's number where all others add 128.
const STATUS = '__kest_ec=$?; [ $__kest_ec -le 256 ] || __kest_ec=$((__kest_ec - 128))';
const CALL_BACK = [
  '__kest_fg() { case $__kest_ec in 14[5-9]|150)',
  `if jobs %% >/dev/null 2>&1; then fg >/dev/null; ${STATUS}; __kest_fg; fi;; esac; }; __kest_fg`,
].join(' ');

const posixReport = (marker: string) => `printf '\\033]633;${marker}:%s\\007' "$__kest_ec"`;

export function withPowerShellExitMarker(command: string, marker: string): string {
  const status =
    'if ($null -ne $LASTEXITCODE -and $LASTEXITCODE -ne 0) { $LASTEXITCODE } elseif (-not $?) { 1 } else { 0 }';
  const report = `[Console]::Write([char]27 + "]633;${marker}:$kestEc" + [char]7)`;
  return `${command}; $kestEc = ${status}; ${report}`;
}

/** For a live shell: one job, which an interrupt cannot tear apart and Ctrl+Z stops as a whole. */
export function typedLaunch(command: string, marker: string): string {
  return `(trap : INT; ${command}; ${STATUS}; ${posixReport(marker)})`;
}

function pathAssignment(path: TerminalPath): string {
  const first = quotePosix(path.first.join(':'));
  return `PATH=${first}"\${PATH:+:$PATH}":${quotePosix(path.all.join(':'))}; export PATH`;
}
