/*
 * Shows the board's LEDs and latest button events beside a second pane that switches between
 * peripherals and pinout. The twin is read from one atom, factsOf turns it into lists that are
 * empty where data is missing, and the parts below get them as props. Clicks go out through the
 * actuation functions and the refresh button through the board; neither edits the lists here, so
 * the picture changes when a new twin arrives in the atom.
 */
import { useAtom, useAtomValue } from 'jotai';
import { RefreshCw } from 'lucide-react';
import type { BoardTwin, Led } from '../../../../shared/answers/liveBoard';
import { say } from '../../../../shared/language';
import { Button } from '../../../../ui';
import { PanelError, Sheet, SheetHead, SheetNote, SheetPart } from '../../frame/blocks';
import { Action, Line, Words } from '../blocks';
import { SwitchedPanel } from '../SwitchedPanel';
import { restoreSafeState, simulateButton, toggleLed } from '../state/actuation';
import type { Board } from '../state/board';
import { twinDataAtom, twinLoadingAtom, twinRightViewAtom } from '../state/cells';
import './IoTwinTab.css';
import { Peripherals } from './Peripherals';
import { Pinout } from './Pinout';
import { factsOf, type TwinFacts } from './twinFacts';

/**
 * Limits the lines drawn, not the figure in the head, which counts all events held.
 */
const SHOWN_EVENTS = 8;

/** The board's LEDs, buttons and peripherals as they are now. */
export function IoTwinTab({ board }: { board: Board }) {
  const twin = useAtomValue(twinDataAtom);
  const [view, setView] = useAtom(twinRightViewAtom);
  const facts = factsOf(twin);
  // While the board is not connected, count gives UNKNOWN instead of 0, so the tab title does not
  // claim that the board has no cores.
  const counts = { cores: facts.count(facts.mcuCores), interfaces: facts.count(facts.interfaces) };
  // Before the first twin arrives this is null and no error shows. After that the twin's own error
  // text goes before the general message, and a connected twin without an error gives false.
  const trouble = twin && (twin.error || (!twin.connected && say('Board not connected')));
  return (
    <SwitchedPanel
      tools={<Tools board={board} system={twin?.system} />}
      views={{
        segments: [
          { value: 'cores', label: say('Peripherals & MCU+ Cores ({cores} MCU · {interfaces} Net)', counts) },
          { value: 'pinout', label: say('X27 Pinout Reference (40 Pins)') },
        ],
        value: view,
        onChange: setView,
      }}
      error={trouble && <PanelError>{trouble}</PanelError>}
      first={
        <Sheet>
          <Leds board={board} leds={facts.leds} />
          <ButtonEvents {...facts} />
        </Sheet>
      }
      second={view === 'cores' ? <Peripherals {...facts} /> : <Pinout header={facts.header} />}
    />
  );
}

function Tools({ board, system }: { board: Board; system: BoardTwin['system'] }) {
  // The value is in KiB: 524288 becomes "512 MiB". A missing value and 0 both show as n/a.
  const freeKib = system?.mem_available_kib;
  // The refresh button calls useAtomValue inside the JSX. It is still a hook, so no early return
  // or condition may come before it.
  return (
    <>
      <Action
        look="default"
        tooltip={say('Inject a virtual S7 push-button press/release event on target')}
        onClick={() => void simulateButton(board, 'S7')}
      >
        {say('Simulate S7 Press')}
      </Action>
      <Action
        look="default"
        tooltip={say('Inject a virtual S8 push-button press/release event on target')}
        onClick={() => void simulateButton(board, 'S8')}
      >
        {say('Simulate S8 Press')}
      </Action>
      <Action
        tooltip={say('Reset all 5 onboard I²C LEDs to safe default (0 0 0 255 255)')}
        onClick={() => void restoreSafeState(board)}
      >
        {say('Safe-State LEDs')}
      </Action>
      <Action
        icon={<RefreshCw />}
        disabled={useAtomValue(twinLoadingAtom)}
        onClick={() => void board.refresh('output')}
      >
        {say('Refresh I/O')}
      </Action>
      <span className="board-load">
        {say('RAM Free:')} <b>{freeKib ? `${Math.round(freeKib / 1024)} MiB` : say('n/a')}</b>{' '}
        {say('· Load: ')}
        <b>{system?.load_1m || say('n/a')}</b>
      </span>
    </>
  );
}

function Leds({ board, leds }: { board: Board; leds: Led[] }) {
  return (
    <section>
      <SheetHead
        capitals
        title={say('ONBOARD I²C LEDS (CLICK TO TOGGLE PHYSICAL LEDS)')}
        aside={<code>{'/sys/class/leds/*'}</code>}
      />
      <SheetPart className="board-leds">
        {leds.map((led) => {
          // These defaults serve the display only; toggleLed gets the LED as the twin reported it.
          // The path can fall back to name because name is taken out before it.
          const { name, path = name, active = false, brightness = '–', max = '–', color } = led;
          // The pressed look follows the twin's active flag and not the click, so it turns over
          // only once a newer twin reports the change.
          return (
            <Button
              key={name}
              aria-pressed={active}
              tooltip={say('{p0} (brightness {p1}/{p2}) — Click to toggle', {
                p0: path,
                p1: brightness,
                p2: max,
              })}
              onClick={() => void toggleLed(board, led)}
            >
              <span className="board-led" style={{ color: color ?? undefined }} />
              <b>{name}</b>
              <Words>{brightness}</Words>
            </Button>
          );
        })}
      </SheetPart>
    </section>
  );
}

function ButtonEvents({ events, count }: Pick<TwinFacts, 'events' | 'count'>) {
  // Events are taken to be in order of age, newest last. With seq 1 to 10 the slice keeps 3 to 10
  // and the list runs from 10 down to 3. The slice is also a copy, so reverse, which works in
  // place, leaves the array of the twin as it was.
  const newest = events.slice(-SHOWN_EVENTS).reverse();
  return (
    <section>
      <SheetHead
        capitals
        title={say('BUTTON EVENT STREAM (/dev/input/event0 · S7 / S8)')}
        aside={`${count(events)}${say(' recent events')}`}
      />
      {newest.length > 0 ? (
        <SheetPart>
          {newest.map(({ seq, button, key_code, source, state = '' }) => (
            <Line
              key={seq}
              end={<Words tone={state === 'pressed' ? 'run' : 'ok'}>{state.toUpperCase()}</Words>}
            >
              <b>
                #{seq} {button}
              </b>{' '}
              <Words>
                (key_code {key_code} · {source})
              </Words>
            </Line>
          ))}
        </SheetPart>
      ) : (
        <SheetNote>
          {say('Press physical button ')}
          <b>S7 / S8</b>
          {say(' on the board or click ')}
          <b>{say('Simulate S7 / S8 Press')}</b> {say('above to trigger input events.')}
        </SheetNote>
      )}
    </section>
  );
}
