/*
 * Shows a picture of the board with a pin on each connector or switch, and beside it a checklist
 * of boot, network and USB. Both are drawn from the connection part of the shared setup state, so
 * they change together. wiringMarkers decides where the pins go and what they say; the text
 * functions at the end word the checklist.
 */
import { useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import { t } from '../../../shared/language';
import { Card, CardPart, classNames, tooltip } from '../../../ui';
import { RichText } from '../frame/RichText';
import type { SetupStatus } from './answers';
import { setupAtom } from './BoardSetup';
import { wiringMarkers } from './wiring';

/** Where each cable and switch of the board belongs, and what of it has been found. */
export function WiringCard() {
  // Undefined while the first step has no answer; everything that receives it below accepts that.
  const connection = useAtomValue(setupAtom).step1_connection;
  // Pin positions are percentages of the picture, so they hold at any size. Pins near an edge get
  // a class for it: left 80 is 'at-right' and left 10 is 'at-left', while exactly 75 or 20 gets
  // neither.
  return (
    <Card>
      <CardPart className="setup-heading">
        <h2>{t('ui.1d8b1636239c')}</h2>
        <span className="hub-note">{t('ui.5fb8a6c446b0')}</span>
      </CardPart>
      <CardPart className="wiring">
        <div className="wiring-picture">
          <img loading="lazy" src="/assets/pb-07225_quickstart_bootup.png" alt={t('ui.e408fa1d9d71')} />
          {wiringMarkers(connection).map(({ id, top, left, state, text, tooltip: hint }) => (
            <span
              key={id}
              id={id}
              className={classNames('wiring-pin', state, left > 75 && 'at-right', left < 20 && 'at-left')}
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
  // Splits a leading circled number from the rest: "②USB" gives "②" and "USB". Without a match,
  // exec returns null and the empty list lets the defaults apply, so the number is empty and the
  // name is the whole text. A text with a line break does not match either, as the dot stops
  // there.
  const [, number = '', name = text] = /^([①-⑥])(.*)$/.exec(text) ?? [];
  // The class is set only on a name with a number before it; a mark without one would have nothing
  // left if its name were hidden.
  return (
    <>
      {number}
      <span className={classNames(number !== '' && 'wiring-pin-name')}>{name}</span>
    </>
  );
}

type Connection = SetupStatus['step1_connection'] | undefined;

function Checklist({ connection }: { connection: Connection }) {
  // The boot item has no reading of its own: a working SSH connection is taken as the sign that
  // the board has started.
  return (
    <ul className="wiring-checks">
      <Check
        id="itemBoot"
        title={t('ui.39190500f1b9')}
        status={
          <span id="bootStatusText">
            {connection?.ethernet_ssh.connected ? t('ui.57e64c2ced7c') : t('ui.baaceda8831c')}
          </span>
        }
      >
        <p>
          <RichText
            text={t('ui.d945e9fca311')}
            parts={{
              slot: <code>X32</code>,
              upper: <code>S4: 2 ON</code>,
              lower: <code>S3: 1, 2, 7 ON</code>,
            }}
          />
        </p>
        <img loading="lazy" src="/assets/pb-07225_boot-sd.png" alt={t('ui.16d6d785ead4')} />
      </Check>
      <Check
        id="itemEth"
        title={t('ui.d45f749439e6')}
        status={<span id="ethStatusText">{networkText(connection)}</span>}
      />
      <Check
        id="itemUsb"
        title={t('ui.24a17ed41ba0')}
        status={<span id="usbStatusText">{usbText(connection)}</span>}
      />
    </ul>
  );
}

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
 * Has four outcomes: no answer yet, connected, a target that is known but not connected, and no
 * target at all. A connection without a target still gets its text, with nothing filled in for the
 * name.
 */
function networkText(connection: Connection): string {
  if (!connection) return t('ui.baaceda8831c');
  const { connected, ssh_target: target } = connection.ethernet_ssh;
  if (connected) return t('ui.79d8ee366a5e', { p0: target ?? '' });
  return target ? t('ui.163ce0415d53', { p0: target }) : t('ui.a883371f56ea');
}

function usbText(connection: Connection): string {
  if (!connection) return t('ui.baaceda8831c');
  const { x20_cp2105_uart_connected: serial, x21_xds110_jtag_connected: jtag } = connection.usb;
  // JTAG and serial are reported separately, so one cable can be found while the other is missing.
  // The browser shows the line break between them as a space unless the styling preserves it.
  return [
    jtag ? t('ui.82c04814f944') : t('ui.81a424a165f3'),
    serial ? t('ui.329e2e5fb11b') : t('ui.31c35d59ffa7'),
  ].join('\n');
}
