import type { UiText } from '../language/authoredText';

/** What the search for the board has found. */
export type BoardConnection = ConnectedBoard | MissingBoard;

export interface ConnectedBoard {
  connected: true;
  carrier_status: string;
  /** The board's address for ssh. */
  ssh_target: string;
  mdns_host: string;
  host_interface: string;
  hostname: string;
  model: string;
  kernel: string;
  eth2_state: string;
  jtag_line: string;
  silicon_gp_sr1_verified: boolean;
  display_interface: string;
  clock_synced_from_host: boolean;
  target_epoch: number;
  error?: undefined;
}

/** What this computer's side looks like is told only after a search. */
export interface MissingBoard {
  connected: false;
  carrier_status?: string;
  host_interface?: string;
  host_usb_ethernet?: [name: string, address: string][];
  ipv6_neighbor?: string | null;
  ssh_target: null;
  /** Its ssh has answered, and has let nobody in. */
  refused?: true;
  error?: UiText;
}

export interface UsbProbeResult {
  x21_xds110_jtag_connected: boolean;
  x21_serial_number: string | null;
  x20_cp2105_uart_connected: boolean;
  usb_gigabit_lan_adapter: boolean;
  serial_ports: string[];
  notes: UiText[];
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
