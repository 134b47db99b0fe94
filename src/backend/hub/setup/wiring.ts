/*
 * Builds the markers that the setup picture shows for the board, from the result of the last
 * connection check. Position, id and tooltip of each marker are fixed; for the parts whose state
 * can be checked, stateOf picks colour and text from three prepared pairs. The network answer
 * decides three markers, and the serial and JTAG answers one each. The remaining markers look the
 * same whatever the check found.
 */
import { t } from '../../../shared/language';
import type { SetupStatus } from './answers';

type Connection = SetupStatus['step1_connection'];

export interface Marker {
  id: string;
  /** Percent of the picture, from its top and left edge. */
  top: number;
  left: number;
  state: 'ok' | 'info' | 'warn' | 'err';
  text: string;
  tooltip: string;
}

/** The parts of the board in its picture, as the last check has found them. */
export function wiringMarkers(connection: Connection | undefined): Marker[] {
  const network = connection?.ethernet_ssh.connected;
  // The empty object keeps the destructuring from throwing while there is no check; both flags are
  // then undefined.
  const { x20_cp2105_uart_connected: serial, x21_xds110_jtag_connected: jtag } = connection?.usb ?? {};
  return [
    {
      id: 'pinSd',
      top: 19,
      left: 41,
      ...stateOf(connection, network, {
        first: ['ok', t('ui.f929ba3ae4fc')],
        found: ['ok', t('ui.3f2d6d642aaa')],
        missing: ['warn', t('ui.b240f12adc2f')],
      }),
      tooltip: t('ui.f2ade1a75f91'),
    },
    {
      id: 'pinDip',
      top: 56,
      left: 23,
      state: 'ok',
      text: t('ui.5602bc782e1a'),
      tooltip: t('ui.d456fa5a62ad'),
    },
    {
      id: 'pinPwr',
      top: 78,
      left: 85,
      ...stateOf(connection, network, {
        first: ['ok', t('ui.429c35b3c929')],
        found: ['ok', t('ui.c58e633bd39f')],
        missing: serial || jtag ? ['warn', t('ui.54e1386e5d2d')] : ['warn', t('ui.eb717dfe7692')],
      }),
      tooltip: t('ui.71f01cdb8805'),
    },
    {
      id: 'pinEth',
      top: 23,
      left: 63,
      ...stateOf(connection, network, {
        first: ['ok', t('ui.a801c61a9e1d')],
        found: ['ok', t('ui.049b6075d8fb')],
        missing: ['err', t('ui.4a7552a102ea')],
      }),
      tooltip: t('ui.0f063c2455f7'),
    },
    {
      id: 'pinX20',
      top: 13,
      left: 84,
      ...stateOf(connection, serial, {
        first: ['info', t('ui.6c2dd4fea2e9')],
        found: ['ok', t('ui.c02253cc1605')],
        missing: ['info', t('ui.6c2dd4fea2e9')],
      }),
      tooltip: t('ui.df38156aab6e'),
    },
    {
      id: 'pinX21',
      top: 82,
      left: 12,
      ...stateOf(connection, jtag, {
        first: ['ok', t('ui.e7d32deaf54d')],
        found: ['ok', t('ui.9a5a9f319648')],
        missing: ['warn', t('ui.cc2d2bd55e92')],
      }),
      tooltip: t('ui.f71f05cfec65'),
    },
    {
      id: 'pinRgb',
      top: 37,
      left: 91,
      state: 'info',
      text: 'RGB LED',
      tooltip: t('ui.71726dfc384d'),
    },
    {
      id: 'pinUserLed',
      top: 50,
      left: 6,
      state: 'info',
      text: 'User LED 0/1',
      tooltip: t('ui.ee3b2872988b'),
    },
  ];
}

type Shown = [state: Marker['state'], text: string];

/**
 * Before the first check there is no connection, and the first pair is shown instead of a fault
 * nobody has looked for. Once there is one, an undefined flag counts as missing, just like false.
 * With the network down and serial found, pinEth becomes 'err' and pinX20 'ok', while pinPwr stays
 * 'warn' but takes the text for a board that answers over USB.
 */
function stateOf(
  connection: Connection | undefined,
  isFound: boolean | undefined,
  { first, found, missing }: { first: Shown; found: Shown; missing: Shown },
): Pick<Marker, 'state' | 'text'> {
  const [state, text] = !connection ? first : isFound ? found : missing;
  return { state, text };
}
