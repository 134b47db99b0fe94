import type { UiText } from '../language/authoredText';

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
