import type { ConnectedBoard } from '../../../shared/projects/board';
import { type BoardDeploy, type BoardProbes, NO_USB } from '../boardLink';

/** A link that finds no board, and does not look at the network for it. */
export const absentBoard: BoardProbes & BoardDeploy = {
  deploy: async () => ({ ok: false, error: 'Board not connected' }),
  discover: async () => ({ connected: false, ssh_target: null }),
  probeUsb: async () => NO_USB,
};

/** What the search for the board answers when it is at this address. */
export function connectedBoard(ssh_target: string, facts: Partial<ConnectedBoard> = {}): ConnectedBoard {
  return {
    connected: true,
    carrier_status: 'active',
    ssh_target,
    mdns_host: 'board.local',
    host_interface: 'en7',
    hostname: 'board',
    model: '',
    kernel: '6.1.0',
    eth2_state: 'up',
    jtag_line: 'rev:SR1.0 JTAGID[0x0bb3802f]',
    silicon_gp_sr1_verified: true,
    display_interface: 'none',
    clock_synced_from_host: false,
    target_epoch: 0,
    ...facts,
  };
}
