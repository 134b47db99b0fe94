/*
 * Reduces a connection to one of three levels, where the network outranks USB: SSH alone is enough
 * for 'online'.
 */
import type { BoardConnection, UsbPorts } from '../../shared/answers/board';

export interface Reachable {
  ethernet_ssh: BoardConnection;
  usb: UsbPorts;
}

export type BoardReach = 'online' | 'partial' | 'offline';

export function boardReach(board: Reachable): BoardReach {
  if (board.ethernet_ssh.connected) return 'online';
  return connectedPorts(board).length > 0 ? 'partial' : 'offline';
}

/** The board's USB connectors that have been found. */
export function connectedPorts({ usb }: Reachable): string[] {
  // The order is fixed, X20 before X21; an empty list means neither was found.
  return [
    ...(usb.x20_cp2105_uart_connected ? ['X20'] : []),
    ...(usb.x21_xds110_jtag_connected ? ['X21'] : []),
  ];
}
