import { networkInterfaces } from 'node:os';

/** What this computer's own network tools say about the way to the board. */
export interface HostNetwork {
  /** The board's IPv6 link-local address with its scope, when it is among the neighbours. */
  neighbor: string | null;
  /** The interface that leads to the board. */
  hostInterface: string | undefined;
  carrier: string;
  linkLocal: [name: string, address: string][];
  /** Neither that interface nor any other that might lead to the board has a carrier. */
  unplugged: boolean;
  /** The addresses from which a ping wakes the link. */
  healFrom: string[];
}

/** The first bytes of the board's Ethernet address, as the neighbour table writes them. */
const BOARD_MARKS = ['34:8:e1:', '34:08:e1:', 'fe80::3608:e1ff:'];

/** Reads the outputs of `ifconfig` and `ndp -an`. Without the first, the addresses come from the system itself. */
export function readHostNetwork(interfaces: string | undefined, neighbors: string): HostNetwork {
  const { statuses, linkLocal } = interfaces === undefined ? ownInterfaces() : readInterfaces(interfaces);
  const neighbor = findNeighbor(neighbors);
  const facing = neighbor?.slice(neighbor.indexOf('%') + 1) || undefined;
  const hostInterface = facing ?? linkLocal[0]?.[0];
  const carrier = hostInterface === undefined ? 'no_interface' : (statuses.get(hostInterface) ?? 'unknown');
  const active = linkLocal.filter(([name]) => statuses.get(name) === 'active');
  return {
    neighbor,
    hostInterface,
    carrier,
    linkLocal,
    unplugged: carrier === 'inactive' && active.length === 0,
    healFrom: active.filter(([name]) => !facing || name === facing).map(([, address]) => address),
  };
}

function ownInterfaces() {
  const linkLocal: HostNetwork['linkLocal'] = [];
  try {
    for (const [name, addresses = []] of Object.entries(networkInterfaces())) {
      for (const { address } of addresses)
        if (address.startsWith('169.254.')) linkLocal.push([name, address]);
    }
  } catch {
    // Some sandboxes do not tell; the board is looked for all the same.
  }
  return { statuses: new Map<string, string>(), linkLocal };
}

function readInterfaces(output: string) {
  const statuses = new Map<string, string>();
  const linkLocal: HostNetwork['linkLocal'] = [];
  let name: string | undefined;
  for (const line of output.split(/\r?\n/)) {
    const text = line.trim();
    if (/^\S/.test(line) && line.includes(':')) name = line.slice(0, line.indexOf(':'));
    else if (name === undefined) continue;
    else if (text.startsWith('status:')) statuses.set(name, text.slice('status:'.length).trim());
    else if (text.includes('inet 169.254.')) linkLocal.push([name, text.split(/\s+/)[1] ?? '']);
  }
  return { statuses, linkLocal };
}

function findNeighbor(output: string): string | null {
  const addresses = output
    .split(/\r?\n/)
    .filter((line) => BOARD_MARKS.some((mark) => line.toLowerCase().includes(mark)))
    .map((line) => line.trim().split(/\s+/)[0] ?? '');
  return addresses.find((address) => address.includes('%')) ?? null;
}
