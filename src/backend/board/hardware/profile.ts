/*
 * Puts the board's profile, its pictures and a small info script on the board, and reads the
 * profile back from there. installProfile compares digests and sends what differs.
 * provision_board_profile runs it first and pulls the profile last, so its answer shows what the
 * board really says. Failures leave as refusals with a reason.
 */
import { readFile } from 'node:fs/promises';
import { sha256Text } from '../../../node/digest';
import { errorText } from '../../../shared/errorText';
import { uiText } from '../../../shared/language/authoredText';
import { isFile } from '../../paths/fileTests';
import { shellSingleQuote } from '../../process/quoting';
import { refuse } from '../../refusal';
import { parseJson } from '../jsonMembers';
import { onBoard, withBoard } from '../link/boardOperation';
import { TARGET_BOARD_INFO_BIN, TARGET_PROFILE_JSON, TARGET_PROFILE_SHARE } from '../link/boardPaths';
import { runOnBoard } from '../link/boardShell';
import { boardDigests, flush, installOnBoard } from '../link/upload';
import { BOARD_PICTURES, hostProfileFiles } from './profileFiles';

/**
 * The board's copy is compared with this text by digest, so any change here, even in a comment,
 * sends the script again.
 */
export const IPC_BOARD_INFO_SCRIPT = `#!/bin/sh
# Prints what this board says about itself.
set -e
PATH=/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin
if [ -f ${TARGET_PROFILE_JSON} ]; then
  cat ${TARGET_PROFILE_JSON}
else
  echo '{"error":"${TARGET_PROFILE_JSON} not installed"}'
  exit 1
fi
`;

/** They identify the module and the carrier board. */
const EEPROMS = ['/sys/bus/i2c/devices/2-0050/eeprom', '/sys/bus/i2c/devices/3-0051/eeprom'];

/** Teaches the board to describe itself, and answers what it says then. */
export function provision_board_profile() {
  return onBoard(async ({ ssh_target }) => {
    await installProfile(ssh_target);
    // installProfile skips a script whose bytes already match, whatever its mode, so the mode is
    // set here once more.
    const finish = `mkdir -p ${TARGET_PROFILE_SHARE}/headers /var/lib/brenvik; chmod +x ${TARGET_BOARD_INFO_BIN} && ${flush(TARGET_BOARD_INFO_BIN)}`;
    await runOnBoard(ssh_target, finish, { timeout: 6 });
    return pull_board_profile();
  });
}

/** Every deploy comes by here, so only what differs is sent. */
export async function installProfile(sshTarget: string): Promise<void> {
  const files = await filesForBoard();
  const digests = await boardDigests(sshTarget, [...files.keys()]);
  for (const [path, content] of files) {
    // A path for which the board gave no digest yields undefined, which equals no digest, so that
    // file is sent.
    if (digests.get(path) === sha256Text(content)) continue;
    const options = { timeout: 15, executable: path === TARGET_BOARD_INFO_BIN };
    const { rc } = await installOnBoard(sshTarget, content, path, options);
    // The first failure ends the loop. Files sent before it stay, and the next run skips them
    // because their digests match.
    if (rc !== 0) refuse(uiText('Failed to upload {path}', { path }));
  }
}

/**
 * Maps each path on the board to its content. The profile and the two photos must be readable,
 * while the drawing of the header is added just where it exists.
 */
async function filesForBoard(): Promise<Map<string, Buffer>> {
  const { profile, board_top_png, dip_switch_png, x27_header_svg } = hostProfileFiles();
  if (!isFile(profile)) refuse(uiText('Missing {path}', { path: profile }));
  const read = (path: string) => readFile(path).catch((error) => refuse(errorText(error)));
  const files = new Map([
    [TARGET_PROFILE_JSON, await read(profile)],
    [BOARD_PICTURES.board_top_png, await read(board_top_png)],
    [BOARD_PICTURES.dip_switch_png, await read(dip_switch_png)],
    [TARGET_BOARD_INFO_BIN, Buffer.from(IPC_BOARD_INFO_SCRIPT)],
  ]);
  if (isFile(x27_header_svg)) files.set(BOARD_PICTURES.x27_header_svg, await read(x27_header_svg));
  return files;
}

/** What the board says about itself. */
export function pull_board_profile() {
  return withBoard(async ({ ssh_target }) => {
    // The cat serves a board without a working info script. Where the profile is missing, the
    // script prints an error record and exits with 1, and cat fails as well, so the exit code
    // keeps that record from being taken for a profile.
    const command = `${TARGET_BOARD_INFO_BIN} 2>/dev/null || cat ${TARGET_PROFILE_JSON} 2>/dev/null`;
    const { rc, stdout } = await runOnBoard(ssh_target, command, { timeout: 8 });
    if (rc !== 0 || !stdout) {
      const error = uiText('Self-describing /etc/ipc-profile.json not yet provisioned on board.');
      refuse(error, { installed: false, ssh_target });
    }
    const { value: profile, fault: reason } = parseJson(stdout);
    if (reason)
      refuse(uiText('Invalid JSON in /etc/ipc-profile.json: {reason}', { reason }), { installed: false });
    const probed = [...EEPROMS, BOARD_PICTURES.board_top_png, BOARD_PICTURES.dip_switch_png];
    const onboard_files_present = await presentOnBoard(ssh_target, probed, 6);
    return { ok: true as const, installed: true, ssh_target, profile, onboard_files_present };
  });
}

/** Whether each path exists there; nothing when the board did not answer. */
export async function presentOnBoard(sshTarget: string, paths: string[], timeout: number) {
  const tell = `[ -e "$path" ] && state=PRESENT || state=MISSING; printf '%s:%s\\n' $state "$path"`;
  // Quoting keeps a path with spaces or shell characters one word of the loop.
  const command = `for path in ${paths.map(shellSingleQuote).join(' ')}; do ${tell}; done`;
  const { stdout } = await runOnBoard(sshTarget, command, { timeout });
  // The state stands first because a path may hold colons itself: "PRESENT:/sys/a:b" gives the
  // path /sys/a:b. Lines of another shape are ignored.
  const lines = [...stdout.matchAll(/^(PRESENT|MISSING):(.*)$/gm)];
  // A path without a line is absent from the answer, which differs from false, the word for a path
  // that the board reported missing.
  return Object.fromEntries(lines.map(([, state, path = '']) => [path, state === 'PRESENT'] as const));
}
