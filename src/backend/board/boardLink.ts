import type { UiText } from '../../shared/language/authoredText';
import type { BoardConnection, UsbProbeResult } from '../../shared/projects/board';
import { notAvailable } from '../absentParts';

export interface DeployedApplication {
  ok?: boolean;
  target_bin_path?: string;
  target_sha256?: string;
  sha256_matched?: boolean;
  pid?: number | null;
}

/** The staged deploy of board applications: it builds, swaps, starts and checks them, and rolls back. */
export interface BoardDeploy {
  deploy(request: {
    project_dir: string;
    app_id?: string;
    target_bin_path?: string;
    mode: string;
  }): Promise<{ ok: boolean; error?: UiText; deployed_applications?: DeployedApplication[] }>;
}

/** What the projects need of the board link. Neither operation fails: no board is an answer too. */
export interface BoardProbes {
  discover(options: { selfHealing: boolean; fast: boolean }): Promise<BoardConnection>;
  probeUsb(): Promise<UsbProbeResult>;
}

export const NO_USB: UsbProbeResult = {
  x21_xds110_jtag_connected: false,
  x21_serial_number: null,
  x20_cp2105_uart_connected: false,
  usb_gigabit_lan_adapter: false,
  serial_ports: [],
  notes: [],
};

/** Until the board link is there, no board is found. */
export const absentBoard: BoardProbes & BoardDeploy = {
  deploy: async () => notAvailable('boardLink'),
  discover: async () => ({ connected: false, ssh_target: null, error: notAvailable('boardLink').error }),
  probeUsb: async () => NO_USB,
};
