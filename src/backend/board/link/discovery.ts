import { type UiText, uiText } from '../../../shared/language/authoredText';
import type { BoardConnection, ConnectedBoard, MissingBoard } from '../../../shared/projects/board';
import { DEFAULT_MDNS_HOST } from '../../../shared/settings/defaults';
import { _tcp_ssh_probe, DEFAULT_FALLBACK_IPV4, forgetMiss, wasMissed } from './boardAddress';
import { IDENTITY_COMMAND, readIdentity } from './boardIdentity';
import { outputIfInstalled, run_cmd, runOnBoard, SSH_BASE_OPTS, sshCommand } from './boardShell';
import { type HostNetwork, readHostNetwork } from './hostNetwork';

/** Somebody waits for the answer, and a poll may have missed a board that is there. */
const FULL_LOGIN = { looksAgain: true, gate: 0.7, timeout: 6, options: SSH_BASE_OPTS };
const FAST_LOGIN = {
  looksAgain: false,
  gate: 0.5,
  timeout: 4,
  options: SSH_BASE_OPTS.map((word) => (word === 'ConnectTimeout=4' ? 'ConnectTimeout=2' : word)),
};
/** The board has no battery: after a night without power its clock is years behind. */
const CLOCK_TOLERANCE_S = 3600;

/** The last login, which spares polls a new one. */
let _LAST_SSH_CACHE: ConnectedBoard | undefined;

/**
 * Finds the board. `auto_heal` lets it wake the link and set the board's clock; `fast` is the form for polls, which does
 * neither. Never fails: no board is an answer too.
 */
export async function discover_ethernet_and_ssh(auto_heal = true, fast = false): Promise<BoardConnection> {
  const heals = auto_heal && !fast;
  const network = await lookAtHostNetwork();
  if (network.unplugged) {
    const error = uiText(
      'RJ45 Ethernet cable unplugged or board powered off (Host interface {name} carrier status: inactive).',
      { name: String(network.hostInterface) },
    );
    return missing(network, error);
  }
  if (heals) await wakeLink(network);

  const candidates = [network.neighbor ?? [], DEFAULT_MDNS_HOST, DEFAULT_FALLBACK_IPV4].flat();
  if (fast) {
    const reachable = await firstReachable(candidates);
    if (!reachable) {
      return missing(
        network,
        uiText('Could not reach board over Ethernet/SSH (cable unplugged or board offline).'),
      );
    }
    if (_LAST_SSH_CACHE) return remembered(_LAST_SSH_CACHE, reachable, network);
  }

  const login = await (fast ? logIn(candidates, FAST_LOGIN) : logIn(missedLast(candidates), FULL_LOGIN));
  if (!('output' in login)) {
    return { ...missing(network, reasonOf(login)), ...(login.refusal ? { refused: true } : {}) };
  }
  const { epoch, ...identity } = readIdentity(login.output);
  const setTo = heals ? await setClockIfFarOff(login.host, epoch) : undefined;
  _LAST_SSH_CACHE = {
    connected: true,
    carrier_status: network.carrier,
    ssh_target: login.host,
    mdns_host: DEFAULT_MDNS_HOST,
    host_interface: network.hostInterface ?? 'unknown',
    ...identity,
    display_interface: 'none (headless — TI AM6442 has no DSS/GPU)',
    clock_synced_from_host: setTo !== undefined,
    target_epoch: setTo ?? epoch,
  };
  return { ..._LAST_SSH_CACHE };
}

async function lookAtHostNetwork(): Promise<HostNetwork> {
  const [interfaces, neighbors] = await Promise.all([
    // On Linux it tells no carrier, and so nothing that is worth a process for each poll.
    process.platform === 'linux' ? undefined : outputIfInstalled(['ifconfig'], 4),
    outputIfInstalled(['ndp', '-an'], 4),
  ]);
  return readHostNetwork(interfaces, neighbors);
}

function missing(network: HostNetwork, error: UiText): MissingBoard {
  _LAST_SSH_CACHE = undefined;
  return {
    connected: false,
    carrier_status: network.carrier,
    host_interface: network.hostInterface ?? 'none',
    host_usb_ethernet: network.linkLocal,
    ipv6_neighbor: network.neighbor,
    ssh_target: null,
    error,
  };
}

async function wakeLink({ healFrom }: HostNetwork): Promise<void> {
  for (const address of healFrom) {
    await run_cmd(['ping', '-c', '1', '-W', '500', '-S', address, DEFAULT_FALLBACK_IPV4], { timeout: 2 });
  }
}

async function firstReachable(candidates: string[]): Promise<string | undefined> {
  for (const host of candidates) {
    if (await _tcp_ssh_probe(host, FAST_LOGIN.gate)) return host;
  }
  return undefined;
}

function remembered(board: ConnectedBoard, host: string, network: HostNetwork): ConnectedBoard {
  return {
    ...board,
    ssh_target: host,
    carrier_status: network.carrier,
    host_interface: network.hostInterface ?? board.host_interface,
  };
}

/** An address that never answers, such as a name that nobody knows here, costs time only when no other does. */
const missedLast = (candidates: string[]) =>
  candidates.toSorted((a, b) => Number(wasMissed(a)) - Number(wasMissed(b)));

interface Login {
  host: string;
  output: string;
}

interface FailedLogin {
  /** What ssh has said, when a board answered and did not let it in. */
  refusal: string;
  /** The address at which it did so. */
  host: string;
}

async function logIn(
  candidates: string[],
  { looksAgain, gate, timeout, options }: typeof FULL_LOGIN,
): Promise<Login | FailedLogin> {
  let failure = { refusal: '', host: '' };
  for (const host of candidates) {
    const answers = () => _tcp_ssh_probe(host, gate, looksAgain);
    // Newer SSH servers turn away whoever often calls without logging in. Where the board was, the login is the look.
    const wasThere = host === _LAST_SSH_CACHE?.ssh_target;
    if (!wasThere && !(await answers())) continue;
    const { rc, stdout, stderr } = await run_cmd(sshCommand(host, IDENTITY_COMMAND, options), { timeout });
    if (rc === 0 && stdout.includes('HOSTNAME=')) {
      forgetMiss(host);
      return { host, output: stdout };
    }
    if (wasThere && !(await answers())) continue;
    failure = { refusal: stderr.split(/\r?\n/).at(-1) ?? '', host };
  }
  return failure;
}

/** A board with a new card has a new key: nobody should look for its cable then. */
function reasonOf({ refusal: reason, host }: FailedLogin): UiText {
  if (reason.startsWith('Host key verification failed')) {
    const command = `ssh-keygen -R ${host}`;
    return uiText(
      'Could not reach board over SSH: {reason} After a new card, or for another board, forget the old key: {command}',
      { reason, command },
    );
  }
  return reason
    ? uiText('Could not reach board over SSH: {reason}', { reason })
    : uiText('Could not reach board over SSH. Check 12V power (X29) and RJ45 Ethernet on ETH2 (X8).');
}

/** Answers the time that the board's clock was set to, if it was. */
async function setClockIfFarOff(host: string, boardEpoch: number): Promise<number | undefined> {
  const now = new Date();
  const epoch = Math.floor(now.getTime() / 1000);
  if (Math.abs(epoch - boardEpoch) <= CLOCK_TOLERANCE_S) return undefined;
  const time = now.toISOString().slice(0, 19).replace('T', ' ');
  const { rc } = await runOnBoard(host, `date -u -s '${time}' >/dev/null 2>&1`, { timeout: 5 });
  return rc === 0 ? epoch : undefined;
}
