import type { UiText } from '../../shared/language/authoredText';
import { REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';

export interface BoardConnection {
  connected: boolean;
  /** The board's address for ssh. */
  ssh_target: string | null;
  silicon_gp_sr1_verified?: boolean;
  model?: string;
  error?: UiText;
}

export interface UsbProbeResult {
  x21_xds110_jtag_connected: boolean;
  x21_serial_number: string | null;
  x20_cp2105_uart_connected: boolean;
  usb_gigabit_lan_adapter: boolean;
  serial_ports: string[];
  notes: string[];
}

/** What the projects need of the board link. Neither operation fails: no board is an answer too. */
export interface BoardProbes {
  discover(options: { selfHealing: boolean; fast: boolean }): Promise<BoardConnection>;
  probeUsb(): Promise<UsbProbeResult>;
}

export interface ConnectedBoardSummary {
  connected: boolean;
  profile_id: string;
  model: string;
  silicon: string;
  headless: boolean;
  peripherals: readonly string[];
  usb: UsbProbeResult;
}

/** Sums up what is known of the board: the given findings, or the last ones. */
export type SummarizeBoard = (connection?: BoardConnection, usb?: UsbProbeResult) => ConnectedBoardSummary;

export interface BoardState {
  connection: BoardConnection;
  usb: UsbProbeResult;
}

export const NO_USB: UsbProbeResult = {
  x21_xds110_jtag_connected: false,
  x21_serial_number: null,
  x20_cp2105_uart_connected: false,
  usb_gigabit_lan_adapter: false,
  serial_ports: [],
  notes: [],
};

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
    try {
      const [connection, usb] = await Promise.all([
        this.probes.discover({ selfHealing: false, fast: true }),
        this.probes.probeUsb(),
      ]);
      this.last = { connection, usb };
    } finally {
      this.lastProbe = Date.now();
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
