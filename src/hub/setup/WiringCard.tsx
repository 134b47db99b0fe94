/*
 * Shows the board's picture with a pin for each marker, and beside it a checklist with the state
 * of boot, network and USB. Both are drawn from the same connection, so they change together after
 * a check. The functions below turn that connection into text and treat "not checked yet" apart
 * from "not found".
 */
import { useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import type { SetupStatus } from '../../shared/answers/board';
import { say } from '../../shared/language';
import { Card, CardPart, classNames, tooltip } from '../../ui';
import { RichText } from '../frame/RichText';
import { setupAtom } from './boardSetup';
import { wiringMarkers } from './wiring';

/** Where each cable and switch of the board belongs, and what of it has been found. */
export function WiringCard() {
  // Undefined before the first check; wiringMarkers and Checklist both receive it in that state
  // and have to cope with it.
  const connection = useAtomValue(setupAtom).step1_connection;
  // Marker positions are percentages of the picture, so pins stay on their connectors at any size.
  // Those beyond 75 or below 20 percent from the left get an extra class for the edge; exactly 75
  // or 20 gets neither.
  return (
    <Card>
      <CardPart className="setup-heading">
        <h2>{say('Step 1 · Visual Connection Guide (Doctor)')}</h2>
        <span className="hub-note">
          {say('Hardware form: Headless Industrial Target (Daemon / CLI / I/O / Remote Web API)')}
        </span>
      </CardPart>
      <CardPart className="wiring">
        <div className="wiring-picture">
          <img
            loading="lazy"
            width={1600}
            height={1000}
            src="/assets/pb-07225_quickstart_bootup.png"
            alt={say('phyBOARD-AM64x ALPHA top view')}
          />
          {wiringMarkers(connection).map(({ id, top, left, beside, state, text, tooltip: hint }) => (
            <span
              key={id}
              id={id}
              className={classNames(
                'wiring-pin',
                state,
                beside,
                left > 75 && 'at-right',
                left < 20 && 'at-left',
              )}
              style={{ top: `${top}%`, left: `${left}%` }}
              {...tooltip(hint)}
            >
              <PinText text={text} />
            </span>
          ))}
        </div>
        <Checklist connection={connection} />
      </CardPart>
    </Card>
  );
}

/** Where the picture is small, a numbered mark keeps its number only. */
function PinText({ text }: { text: string }) {
  // "④ETH2" splits into "④" and "ETH2". Text without a leading mark does not match, so the empty
  // array lets the defaults apply: no number, and the whole text as the name. Such a name must not
  // get the wiring-pin-name class, or nothing would be left of the pin where names are hidden.
  const [, number = '', name = text] = /^([①-⑥])(.*)$/.exec(text) ?? [];
  return (
    <>
      {number}
      <span className={classNames(number !== '' && 'wiring-pin-name')}>{name}</span>
    </>
  );
}

/**
 * Undefined stands for a check that has not happened, which the texts below report as waiting and
 * not as disconnected.
 */
type Connection = SetupStatus['step1_connection'] | undefined;

function Checklist({ connection }: { connection: Connection }) {
  // The boot text depends on the same ethernet_ssh.connected flag as the network text, so both
  // leave their waiting state through SSH.
  return (
    <ul className="wiring-checks">
      <Check
        id="itemBoot"
        title={say('① ② MicroSD and Boot Switches (upper S4 / lower S3)')}
        status={
          <span id="bootStatusText">
            {connection?.ethernet_ssh.connected ? say('Booted from SD Card') : say('Waiting for detection…')}
          </span>
        }
      >
        <p>
          <RichText
            text={say(
              'Confirm that the MicroSD card is inserted in {slot}, and set the switches for SD boot according to their physical position (upper {upper}, lower {lower}).',
            )}
            parts={{
              slot: <code>X32</code>,
              upper: <code>S4: 2 ON</code>,
              lower: <code>S3: 1, 2, 7 ON</code>,
            }}
          />
        </p>
        <img
          loading="lazy"
          src="/assets/pb-07225_boot-sd.png"
          alt={say('Top S4 (2 ON) and Bottom S3 (1,2,7 ON) DIP switch SD boot')}
        />
      </Check>
      <Check
        id="itemEth"
        title={say('③ ④ 12V Power (X29) and RJ45 Network Cable (ETH2)')}
        status={<span id="ethStatusText">{networkText(connection)}</span>}
      />
      <Check
        id="itemUsb"
        title={say('⑤ ⑥ USB Connector Identification: X20 (Serial) vs X21 (JTAG)')}
        status={<span id="usbStatusText">{usbText(connection)}</span>}
      />
    </ul>
  );
}

/**
 * The status is a node, not a string, so that each caller can wrap it in an element with its own
 * id. Children, where given, stand between title and status.
 */
interface CheckProps {
  id: string;
  title: string;
  status: ReactNode;
  children?: ReactNode;
}

function Check({ id, title, status, children }: CheckProps) {
  return (
    <li id={id}>
      <h3>{title}</h3>
      {children}
      <p className="hub-note">{status}</p>
    </li>
  );
}

/**
 * The order decides which text wins. A live connection outranks any error, and a reported error is
 * shown word for word ahead of the general hints. With neither, a known target such as
 * "user@board" is named as disconnected, and without a target the user is told what to check.
 */
function networkText(connection: Connection): string {
  if (!connection) return say('Waiting for detection…');
  const { connected, ssh_target: target, error } = connection.ethernet_ssh;
  if (connected) return say('ETH2 network connected ({p0})', { p0: target ?? '' });
  if (error) return error;
  return target
    ? say('ETH2 disconnected or target powered off ({p0})', { p0: target })
    : say('Target SSH unavailable. Check 12V power, SD card, and ETH2 cable.');
}

/**
 * The two ports are judged independently and both are always reported, so one found connector
 * never hides that the other is absent. The sentences form one string, parted by a newline.
 */
function usbText(connection: Connection): string {
  if (!connection) return say('Waiting for detection…');
  const { x20_cp2105_uart_connected: serial, x21_xds110_jtag_connected: jtag } = connection.usb;
  return [
    jtag ? say('X21 (XDS110 JTAG) USB connected') : say('⚠ X21 (XDS110 JTAG) USB disconnected'),
    serial
      ? say('X20 (CP2105 Serial UART) USB connected')
      : say('⚠ X20 (CP2105 Serial UART) USB disconnected'),
  ].join('\n');
}
