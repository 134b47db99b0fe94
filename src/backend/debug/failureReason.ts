import type { CommandResult } from '../../node/process/commandResult';
import { withoutSecrets } from './cleanOutput';

/** What the tools that run a project's scripts say of them: which they start, and that one has failed. */
const RUNNER_REMARKS = new RegExp(
  [
    /npm (?:notice|warn|WARN)/,
    // Without a code the block tells of a script that is missing or cannot start.
    /npm \S+ Lifecycle script .*\nnpm \S+ (?:code \d|Error: command failed).*(?:\nnpm \S+ (?!Lifecycle).*)*/,
    /\[ELIFECYCLE\] Command failed/,
    /Error: ERR_PNPM_RECURSIVE_RUN_FIRST_FAIL\n+.*" failed in /,
    // Compilers write "warning:".
    /warning /,
    /\[WARN\] /,
    /error Command failed with exit code /,
    /error Command failed\.\nExit code: .*\nCommand: .*\nArguments: .*\nDirectory: .*\nOutput:/,
    /(?:ERROR:|error: script) ".+" exited with /,
  ]
    .map(({ source }) => `^${source}.*`)
    .join('|'),
  'gm',
);

/** At the beginning some of them name commands so. An error about a variable `$` goes on with "is". */
const STARTED_COMMANDS = /\$ (?!is ).*\s*/gy;

/** The first one of a process may have several lines, and ends with a hint. */
const NODE_WARNINGS = /^\(node:\d+\) .*(?:(?:\n(?!\(node:).*){0,5}?\n\(Use `node --trace-.*)?/gm;

/** Why a command has failed, in its own words. Many compilers for the web print their errors to the standard output. */
export function reasonIn({ stdout, stderr }: Pick<CommandResult, 'stdout' | 'stderr'>): string {
  // A remark may be coloured, or name the secret that follows it.
  const plain = withoutSecrets(stderr).trim();
  const said = withoutRemarks(plain);
  if (withoutRemarks(said.replace(NODE_WARNINGS, '')) === '') return stdout || said;
  return said === plain ? stderr : said;
}

const withoutRemarks = (text: string) =>
  text.replace(RUNNER_REMARKS, '').trim().replace(STARTED_COMMANDS, '');
