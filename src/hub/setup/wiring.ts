/*
 * Builds the labels that are laid over a picture of a board, from the connection part of a setup
 * status. Places and tooltips are fixed here; for the parts that a check can tell something about,
 * stateOf picks state and text from three prepared pairs: no check yet, found, missing. The
 * switches and the LEDs have a fixed state. Nothing is kept between calls, so a new status needs a
 * new call.
 */
import type { SetupStatus } from '../../shared/answers/board';
import { say } from '../../shared/language';

type Connection = SetupStatus['step1_connection'];

export interface Marker {
  id: string;
  /** Percent of the picture, from its top and left edge. */
  top: number;
  left: number;
  /** Where the label of a part stands that it would otherwise cover. */
  beside?: 'above' | 'below';
  state: 'ok' | 'info' | 'warn' | 'err';
  text: string;
  tooltip: string;
}

/** The parts of the board in its picture, as the last check has found them. */
export function wiringMarkers(connection: Connection | undefined): Marker[] {
  const network = connection?.ethernet_ssh.connected;
  // Without a connection the empty object keeps this from throwing, and both flags stay undefined.
  const { x20_cp2105_uart_connected: serial, x21_xds110_jtag_connected: jtag } = connection?.usb ?? {};
  // The card and the power supply have no measurement of their own: an SSH connection that stands
  // is taken as proof of both. When it is missing, a USB link changes only the wording for power,
  // which stays a warning. A refused connection also keeps the network marker at "warn": something
  // has answered, so the cable is not called disconnected.
  return [
    {
      id: 'pinSd',
      top: 19,
      left: 41,
      ...stateOf(connection, network, {
        first: ['ok', say('① MicroSD (X32)')],
        found: ['ok', say('① MicroSD (X32) ✓')],
        missing: ['warn', say('① MicroSD (unverified)')],
      }),
      tooltip: say('X32 MicroSD slot (mmcblk1)'),
    },
    {
      id: 'pinDip',
      top: 56,
      left: 23,
      beside: 'below',
      state: 'ok',
      text: say('② S4 (upper) / S3 (lower) switches'),
      tooltip: say('Upper S4 (2 ON) / Lower S3 (1,2,7 ON) SD Boot'),
    },
    {
      id: 'pinPwr',
      top: 78,
      left: 85,
      ...stateOf(connection, network, {
        first: ['ok', say('③ 12V Power (X29)')],
        found: ['ok', say('③ 12V Power (X29) ✓')],
        missing:
          serial || jtag ? ['warn', say('③ 12V / USB Power')] : ['warn', say('③ 12V Power (unverified)')],
      }),
      tooltip: say('X29 12V DC Power'),
    },
    {
      id: 'pinEth',
      top: 23,
      left: 63,
      beside: 'below',
      ...stateOf(connection, network, {
        first: ['ok', say('④ RJ45 Network (ETH2)')],
        found: ['ok', say('④ RJ45 Network (ETH2) ✓')],
        missing: connection?.ethernet_ssh.refused
          ? ['warn', say('④ RJ45 Network (ETH2)')]
          : ['err', say('④ RJ45 Network (disconnected)')],
      }),
      tooltip: say('ETH2 (ICSSG0) RJ45 Ethernet'),
    },
    {
      id: 'pinX20',
      top: 13,
      left: 84,
      ...stateOf(connection, serial, {
        first: ['info', say('⑤ X20 Serial (optional)')],
        found: ['ok', say('⑤ X20 Serial (connected) ✓')],
        missing: ['info', say('⑤ X20 Serial (optional)')],
      }),
      tooltip: say('X20 CP2105 Serial UART (115200)'),
    },
    {
      id: 'pinX21',
      top: 82,
      left: 12,
      ...stateOf(connection, jtag, {
        first: ['ok', say('⑥ X21 JTAG (XDS110)')],
        found: ['ok', say('⑥ X21 JTAG (connected) ✓')],
        missing: ['warn', say('⑥ X21 JTAG (disconnected)')],
      }),
      tooltip: say('X21 Onboard TI XDS110 JTAG'),
    },
    {
      id: 'pinRgb',
      top: 37,
      left: 91,
      beside: 'above',
      state: 'info',
      text: 'RGB LED',
      tooltip: say('Onboard RGB LED (rgb-red/green/blue)'),
    },
    {
      id: 'pinUserLed',
      top: 50,
      left: 6,
      beside: 'above',
      state: 'info',
      text: 'User LED 0/1',
      tooltip: say('user-led0 / user-led1 (DS_LED1/2)'),
    },
  ];
}

/**
 * The order counts, because stateOf takes the pair apart by position.
 */
type Shown = [state: Marker['state'], text: string];

function stateOf(
  connection: Connection | undefined,
  isFound: boolean | undefined,
  { first, found, missing }: { first: Shown; found: Shown; missing: Shown },
): Pick<Marker, 'state' | 'text'> {
  // The missing connection has to be tested first, since isFound is undefined then as well.
  // Otherwise a board that was never checked would show its network as "err" and disconnected,
  // where it now shows the "ok" of its first pair.
  const [state, text] = !connection ? first : isFound ? found : missing;
  return { state, text };
}
