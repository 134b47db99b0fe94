/*
 * Feeds fixed texts to the readers behind the board link and compares what they conclude, so no
 * board, cable or host tool is needed. The network, identity and USB rows go straight into
 * readHostNetwork, readIdentity and readUsb. The last test goes one step further: it lays out a
 * device folder, lets namesOnLinux collect the names from it, and passes that text on to readUsb.
 */
import { expect, test } from 'vitest';
import { projectTree } from '../../paths/projectTree.fixture';
import { readIdentity } from './boardIdentity';
import { readHostNetwork } from './hostNetwork';
import { namesOnLinux, readUsb } from './usbProbe';

const block = (name: string, address: string, status: string) =>
  `${name}: flags=8863<UP> mtu 1500\n\tinet6 fe80::1%${name}\n\tinet ${address} netmask 0xffff0000\n\tstatus: ${status}\n`;
/**
 * Both lines carry a board mark, in two spellings and cases, but the first address has no scope.
 * findNeighbor therefore skips it and answers fe80::2%en7, from which en7 is taken.
 */
const NEIGHBOR = 'fe80::9 34:08:e1:0:0:9 en5\nfe80::2%en7 34:8:E1:1:2:3 en7 23h S';

// In the third row en7 has no carrier but en5 does, so the cable does not count as unplugged.
// Nothing is woken all the same, because the neighbour points to en7 and only active interfaces
// are pinged from.
test.each([
  [
    'the neighbour names the interface, and only that one is woken',
    block('en5', '169.254.1.5', 'active') + block('en7', '169.254.1.7', 'active'),
    NEIGHBOR,
    { neighbor: 'fe80::2%en7', hostInterface: 'en7', carrier: 'active', healFrom: ['169.254.1.7'] },
  ],
  [
    'no carrier',
    block('en0', '10.0.0.2', 'active') + block('en7', '169.254.1.7', 'inactive'),
    '',
    { neighbor: null, hostInterface: 'en7', unplugged: true, linkLocal: [['en7', '169.254.1.7']] },
  ],
  [
    'another interface may lead to the board',
    block('en5', '169.254.1.5', 'active') + block('en7', '169.254.1.7', 'inactive'),
    NEIGHBOR,
    { carrier: 'inactive', unplugged: false, healFrom: [] },
  ],
  [
    'a system that tells no status',
    'eth1: flags\n  inet 169.254.3.3  netmask',
    '',
    { carrier: 'unknown', healFrom: [] },
  ],
  ['no tools', '', '', { carrier: 'no_interface', unplugged: false }],
])("this computer's network: %s", (_, interfaces, neighbors, expected) => {
  expect(readHostNetwork(interfaces, neighbors)).toMatchObject(expected);
});

// An empty EPOCH must read as 0, and a value may itself contain an equals sign.
test.each([
  ['EPOCH=\n[0.1] rev:SR2.0 JTAGID[0x0BB3802F] ', { epoch: 0, silicon_gp_sr1_verified: true }],
  [
    'EPOCH=17\nMODEL= a=b \nrev:SR2.0 JTAGID[0x1]',
    { epoch: 17, model: 'a=b', silicon_gp_sr1_verified: false },
  ],
  ['MODEL=JTAGID SR1.0', { jtag_line: '', silicon_gp_sr1_verified: false }],
])('the identity in %j', (output, expected) => {
  expect(readIdentity(output)).toMatchObject(expected);
});

test.each([
  [['tty', 'cu.usbmodem00000001'], '', 'USB cable is connected to X21', { x21_serial_number: '00000000' }],
  [['cu.SLAB_USBtoUART'], 'AX88179', 'USB Serial Debug', { usb_gigabit_lan_adapter: true }],
  [[], 'XDS110 CP2105', 'Both', { x20_cp2105_uart_connected: true }],
  [['ttyUSB0'], '', 'No USB cable', { serial_ports: [] }],
])('USB with %j and %j', (devices, tree, note, expected) => {
  const found = readUsb(devices, tree);
  expect(found).toMatchObject(expected);
  expect(String(found.notes[0])).toContain(note);
});

// The folder 1-0:1.0 has no product file, so its CP2105 must not be seen; otherwise the second row
// would report a UART. CP2102N must not match either.
test.each([
  [['CP2105 Dual USB to UART Bridge Controller', 'XDS110 (03.00.00.32) Embed with CMSIS-DAP'], true],
  [['CP2102N USB to UART Bridge Controller', 'FT232R USB UART'], false],
])('Linux names the devices %j', async (names, isBoard) => {
  const devices = names.map((name, port) => [`1-${port}/product`, `${name}\n`]);
  const folder = projectTree({ ...Object.fromEntries(devices), '1-0:1.0/interface': 'CP2105' });
  expect(readUsb([], await namesOnLinux(folder))).toMatchObject({
    x20_cp2105_uart_connected: isBoard,
    x21_xds110_jtag_connected: isBoard,
    serial_ports: [],
  });
});
