/*
 * Gathers two kinds of evidence, the names in /dev and a text about the USB tree, and leaves the
 * verdict to readUsb. That function does no input or output, so it can be tried with made-up names
 * and texts. A source that cannot be read counts as empty, and the answer then says that nothing
 * is plugged in.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import type { UsbProbeResult } from '../../../shared/projects/board';
import { outputIfInstalled } from './boardShell';

/** Which of the board's USB interfaces are plugged into this computer. The board itself is not asked. */
export async function probe_usb_connections(): Promise<UsbProbeResult> {
  const [devices, tree] = await Promise.all([readdir('/dev').catch(() => []), usbTree()]);
  return readUsb(devices, tree);
}

async function usbTree(): Promise<string> {
  const quick = await outputIfInstalled(['ioreg', '-p', 'IOUSB', '-w0'], 3);
  // An empty answer moves on to the next source. The slower system_profiler runs only after ioreg
  // gave nothing, and the Linux folder is read last.
  return quick || (await outputIfInstalled(['system_profiler', 'SPUSBDataType'], 8)) || namesOnLinux();
}

/** What the devices call themselves, a line for each. */
export async function namesOnLinux(folder = '/sys/bus/usb/devices'): Promise<string> {
  const devices = await readdir(folder).catch(() => []);
  // Entries without a product file add an empty text instead of failing the whole list.
  const names = devices.map((device) => readFile(join(folder, device, 'product'), 'utf8').catch(() => ''));
  return (await Promise.all(names)).join('');
}

/** Judges by the names in /dev and the text of the USB tree. */
export function readUsb(devices: readonly string[], tree: string): UsbProbeResult {
  const ports = devices
    .filter((name) => /^cu\.(usb|SLAB)/.test(name))
    .map((name) => `/dev/${name}`)
    .sort();
  // Either source is enough: the probe's name in the tree, or a port such as cu.usbmodem00000001.
  const jtag = tree.includes('XDS110') || ports.some((port) => port.includes('usbmodem0000000'));
  const uart = /CP210[5x]/.test(tree) || ports.some((port) => /SLAB|usbserial/.test(port));
  return {
    x21_xds110_jtag_connected: jtag,
    x21_serial_number: jtag ? '00000000' : null,
    x20_cp2105_uart_connected: uart,
    usb_gigabit_lan_adapter: /10\/100\/1000 LAN|10_100_1000 LAN|AX88179|RTL8153/.test(tree),
    serial_ports: ports,
    notes: [noteOn(jtag, uart)],
  };
}

/**
 * The order of the tests matters: after the first three, only JTAG without UART is left for the
 * last note.
 */
function noteOn(jtag: boolean, uart: boolean): UiText {
  if (jtag && uart)
    return uiText('Both X20 (Serial UART) and X21 (XDS110 JTAG) USB interfaces are connected.');
  if (uart) return uiText('USB Serial Debug (X20) is connected.');
  if (!jtag) return uiText('No USB cable detected on X20 (Serial) or X21 (JTAG); using Ethernet transport.');
  return uiText(
    'USB cable is connected to X21 (bottom-left onboard XDS110 JTAG probe). Serial UART console is on X20 (top-right next to RJ45), which is optional when Ethernet SSH is active.',
  );
}
