import type { BoardProbes } from './projects/boardSummary';
import type { BoardDeploy } from './projects/neighbours';

// These parts are being built. Until they are here, the service finds no board, and whatever would have to change a
// project says so.

const notYet = async (): Promise<never> => {
  throw new Error('This version cannot work on project folders yet.');
};

export const absentPrograms = {
  deploy: notYet,
  diagnose: notYet,
};

export const absentSetupStatus = notYet;

export const absentBoard: BoardProbes & BoardDeploy = {
  deploy: notYet,
  discover: async () => ({ connected: false, ssh_target: null, error: 'The board link is not there yet.' }),
  probeUsb: async () => ({
    x21_xds110_jtag_connected: false,
    x21_serial_number: null,
    x20_cp2105_uart_connected: false,
    usb_gigabit_lan_adapter: false,
    serial_ports: [],
    notes: [],
  }),
};
