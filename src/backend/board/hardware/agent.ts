import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { sha256Text } from '../../../node/digest';
import type { CommandResult } from '../../../node/process/commandResult';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import { RUST_TARGET } from '../../../shared/projects/defaults';
import { backendState } from '../../context';
import { answerRefusals, refuse } from '../../refusal';
import { aloneOnBoard, type SharedWork } from '../link/boardLock';
import { boardTurn, withBoard } from '../link/boardOperation';
import { TARGET_BOARD_AGENT_BIN as AGENT } from '../link/boardPaths';
import { run_cmd, runOnBoard } from '../link/boardShell';
import { boardDigests, hasDigest, uploadStaged } from '../link/upload';
import { installProfile } from './profile';

const NAME = 'ipc-board-agent';
const PORT = 8773;
const STAGING = `/usr/local/bin/.${NAME}.staging`;
const STATE_FOLDER = '/var/lib/brenvik';

/** The daemon has 3 s to end: one that still lingers would be taken for the new one. */
const STOP_DAEMON = `killall ${NAME} 2>/dev/null; waited=0
while pidof ${NAME} >/dev/null && [ $waited -lt 40 ]; do
  [ $waited -lt 30 ] || killall -9 ${NAME} 2>/dev/null
  sleep 0.1; waited=$((waited + 1))
done`;

/** Whoever replaces the agent just then ends the new daemon along with the old one. */
const START_DAEMON = `for attempt in 1 2 3 4; do
  pidof ${NAME} && break
  mkdir -p ${STATE_FOLDER}
  nohup ${AGENT} serve --bind 0.0.0.0:${PORT} >${STATE_FOLDER}/board-agent.log 2>&1 < /dev/null &
  sleep 0.2
done`;

/** The Rust workspace that holds the agent and the sample service. */
export const sampleFolder = () => join(backendState.ROOT, 'examples', 'dual-ui');

/** Sees to it that the board has its profile and the agent of this version, and that the agent's daemon runs. */
export function ensure_board_agent(start_daemon = true, tell?: SharedWork['tell']) {
  return withBoard(async ({ ssh_target }) => {
    const program = await buildAgent();
    const sha256 = sha256Text(program);
    const isThere = async () => (await boardDigests(ssh_target, [AGENT])).get(AGENT) === sha256;
    const isCurrent = await isThere();
    const work = { name: 'installation of the board agent', seconds: 60, tell };
    const inTurn: typeof boardTurn = (run) =>
      isCurrent ? boardTurn(run) : aloneOnBoard(ssh_target, work, run);
    return inTurn(async () => {
      // The agent works without the profile too.
      await answerRefusals(() => installProfile(ssh_target));
      // Another computer may have brought it meanwhile.
      const uploaded = !isCurrent && !(await isThere());
      if (uploaded) await replaceAgent(ssh_target, program);
      const start = start_daemon ? await runOnBoard(ssh_target, START_DAEMON, { timeout: 8 }) : undefined;
      const daemon_running = Boolean(start?.stdout);
      return {
        ok: true as const,
        ssh_target,
        binary_path: AGENT,
        sha256,
        uploaded,
        daemon_running,
        http_port: PORT,
      };
    });
  });
}

async function buildAgent(): Promise<Buffer> {
  const folder = sampleFolder();
  const files = [
    '--manifest-path',
    join(folder, 'Cargo.toml'),
    '--config',
    join(folder, '.cargo/config.toml'),
  ];
  const command = [
    'cargo',
    'build',
    '--release',
    '--locked',
    ...files,
    '--target',
    RUST_TARGET,
    '--bin',
    NAME,
  ];
  // Else its progress would stand before the reason for a failure.
  const env = { ...process.env, CARGO_TERM_QUIET: 'true' };
  const { rc, stderr: reason } = await run_cmd(command, { timeout: 60, env });
  if (rc !== 0) refuse(uiText('Failed building ipc-board-agent: {reason}', { reason }));
  const path = join(folder, 'target', RUST_TARGET, 'release', NAME);
  return readFile(path).catch(() => refuse(uiText('Binary missing at {path}', { path })));
}

/** The old daemon is stopped only once the new file is in its place. */
async function replaceAgent(sshTarget: string, program: Buffer): Promise<void> {
  const upload = await uploadStaged(sshTarget, program, STAGING, { timeout: 25, executable: true });
  const { hostSha256: host, boardSha256: target } = upload;
  if (!upload.ok) {
    refuse(
      uiText('SHA-256 staging mismatch for ipc-board-agent: host={host}, target={target}', { host, target }),
    );
  }
  const swap = `mv -f ${STAGING} ${AGENT} && ${hasDigest(AGENT, host)} || { rm -f ${STAGING}; exit 1; }`;
  const { rc, stderr } = await runOnBoard(sshTarget, `${swap}\n${STOP_DAEMON}`, { timeout: 10 });
  if (rc !== 0) refuse(uiText('Failed to activate {name}: {reason}', { name: NAME, reason: stderr }));
}

export type AgentAnswer = Omit<CommandResult, 'stderr'> & { stderr: UiText };

/**
 * Runs a command of the agent. When that fails, the agent is installed and gets one more chance. Where there is none and
 * none can be installed, the answer says why.
 */
export async function askAgent(run: () => Promise<CommandResult>): Promise<AgentAnswer> {
  const first = await run();
  if (hasAnswered(first)) return first;
  const installation = await ensure_board_agent();
  return !installation.ok && isMissing(first) ? { ...first, stderr: installation.error } : run();
}

export const hasAnswered = ({ rc, stdout }: AgentAnswer) => rc === 0 && stdout !== '';

/** The shell's word for a program that is not there. */
export const isMissing = ({ rc }: AgentAnswer) => rc === 127;
