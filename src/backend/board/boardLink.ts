import type { BoardConnection, UsbProbeResult } from '../../shared/projects/board';
import type { Failure } from '../refusal';
import type { AppDeployResult, DeployRequest } from './apps/deploy';
import { discover_ethernet_and_ssh } from './link/discovery';
import { probe_usb_connections } from './link/usbProbe';

/** The staged deploy of board applications: it builds, swaps, starts and checks them, and rolls back. */
export interface BoardDeploy {
  deploy(request: DeployRequest): Promise<AppDeployResult | Failure>;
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

export const boardLink: BoardProbes & BoardDeploy = {
  discover: ({ selfHealing, fast }) => discover_ethernet_and_ssh(selfHealing, fast),
  probeUsb: probe_usb_connections,
  deploy: async (request) => (await import('./apps/deploy')).app_deploy(request),
};
