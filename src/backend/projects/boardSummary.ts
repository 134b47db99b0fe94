import type { BoardConnection, ConnectedBoardSummary, UsbProbeResult } from '../../shared/projects/board';
import { REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';
import { type BoardProbes, NO_USB } from '../board/boardLink';

export interface BoardState {
  connection: BoardConnection;
  usb: UsbProbeResult;
}

const RENEW_AFTER_MS = 2000;

/**
 * Knows whether the board is there. Probing takes seconds and windows ask all the time, so an answer is what the last
 * probe found, and a new probe runs behind it.
 */
export class BoardWatch {
  private last: BoardState = { connection: { connected: false, ssh_target: null }, usb: NO_USB };
  private lastProbe = 0;
  private probing = false;

  constructor(private readonly probes: BoardProbes) {}

  state(): BoardState {
    if (!this.probing && Date.now() - this.lastProbe >= RENEW_AFTER_MS) void this.renew();
    return this.last;
  }

  private async renew(): Promise<void> {
    this.probing = true;
    // Counted from its beginning, or a slow probe would make the next poll pass without one.
    this.lastProbe = Date.now();
    try {
      const [connection, usb] = await Promise.all([
        this.probes.discover({ selfHealing: false, fast: true }),
        this.probes.probeUsb(),
      ]);
      this.last = { connection, usb };
    } finally {
      this.probing = false;
    }
  }
}

export function summarizeBoard(
  { connection, usb }: BoardState,
  peripherals: readonly string[],
): ConnectedBoardSummary {
  return {
    connected: connection.connected,
    profile_id: REFERENCE_BOARD_PROFILE,
    model: connection.connected
      ? connection.model || 'PHYTEC phyBOARD-Electra-AM642'
      : 'PHYTEC phyBOARD-AM64x ALPHA (Offline)',
    silicon: 'AM6442 SR1.0 GP',
    headless: true,
    peripherals,
    usb,
  };
}

/** The summary for projects that need no board: nothing is probed. */
export function _offline_board_summary(peripherals: readonly string[]): ConnectedBoardSummary {
  const usb = { ...NO_USB, notes: ['Board probing skipped for desktop project flow.'] };
  return summarizeBoard({ connection: { connected: false, ssh_target: null }, usb }, peripherals);
}
