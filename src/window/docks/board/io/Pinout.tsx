/*
 * Lists the pins of the header that factsOf picked, narrowed by a text filter that is kept in an
 * atom and not in the component. The title comes from the profile where it gives one.
 */
import { useAtom } from 'jotai';
import type { Pin } from '../../../../shared/answers/liveBoard';
import { say } from '../../../../shared/language';
import { TextField } from '../../../../ui';
import { Sheet, SheetNote, SheetPart } from '../../frame/blocks';
import { Line, Words } from '../blocks';
import { pinFilterAtom } from '../state/cells';
import { filterPins, type TwinFacts } from './twinFacts';

/** The pins of the expansion header, as the board's profile lists them. */
export function Pinout({ header }: Pick<TwinFacts, 'header'>) {
  const [filter, setFilter] = useAtom(pinFilterAtom);
  // The note below depends on this full list and not on the filtered one, so a filter that matches
  // nothing leaves the list empty without claiming that the profile has no pins.
  const pins = header?.pins ?? [];
  const hint = say('Filter pin / GPIO / I2C / UART…');
  return (
    <Sheet
      capitals
      title={header?.name || say('X27 EXPANSION HEADER (2x20 · 3.3V IO)')}
      tools={
        <TextField
          className="board-pin-filter"
          aria-label={hint}
          placeholder={hint}
          value={filter}
          onChange={setFilter}
        />
      }
    >
      {pins.length > 0 ? (
        <SheetPart>
          {filterPins(pins, filter).map((pin) => (
            <Line key={pin.pin} end={<code>{wiringOf(pin)}</code>}>
              {say('Pin ')}
              <b>#{pin.pin}</b>: {pin.label} <Words>({pin.type})</Words>
            </Line>
          ))}
        </SheetPart>
      ) : (
        <SheetNote>{say("The board's profile lists no pins.")}</SheetNote>
      )}
    </Sheet>
  );
}

function wiringOf({ voltage_mv = 0, linux_device }: Pin): string {
  // Millivolts become volts, so 3300 reads "3.3V"; 0 or no value reads "GND".
  const voltage = voltage_mv > 0 ? `${voltage_mv / 1000}V` : 'GND';
  return linux_device ? `${voltage} · ${linux_device}` : voltage;
}
