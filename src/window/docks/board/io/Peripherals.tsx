/*
 * Draws four groups of lines from the lists that factsOf has prepared, each line with a name at
 * the start and its state or details at the end. It holds no state and sends nothing to the board.
 * A group without entries leaves no trace, so a board that reports little gives a short sheet.
 */
import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { say } from '../../../../shared/language';
import { Sheet, SheetPart } from '../../frame/blocks';
import { Line, Words } from '../blocks';
import type { TwinFacts } from './twinFacts';

/** Network interfaces, co-processors, I²C devices, and what the device tree has switched off. */
export function Peripherals(facts: TwinFacts) {
  const { count, interfaces, mcuCores, pruSlices, i2cDevices, guardrails } = facts;
  // With two slices of which one runs, the head reads "1/2"; both figures become UNKNOWN while the
  // board is not connected.
  const running = pruSlices.filter((slice) => slice.running);
  // Text that is put in upper case below defaults to an empty string first, since calling
  // toUpperCase on undefined would throw.
  return (
    <Sheet
      capitals
      title={say('ACTIVE INTERFACES, MCU+ CORES & DT GUARDRAILS')}
      aside={`${count(running)}/${count(pruSlices)}${say(' PRU Ethernet slices active')}`}
    >
      <Group>
        {interfaces.map(({ name, kind, up, operstate = '', rx_packets = 0, tx_packets = 0 }) => (
          <Line
            key={name}
            end={
              <Words tone={up ? 'ok' : 'idle'}>
                {`${operstate.toUpperCase()} · RX ${rx_packets} / TX ${tx_packets}${say(' pkts')}`}
              </Words>
            }
          >
            <b>[NET] {name}</b> <Words>({kind})</Words>
          </Line>
        ))}
      </Group>
      <Group>
        {mcuCores.map(({ id, name, running, state = '', firmware = '' }) => (
          <Line
            key={id}
            end={<Words tone={running ? 'ok' : 'idle'}>{`${state.toUpperCase()} (${firmware})`}</Words>}
          >
            <b>[MCU+] {name}</b> <Words>({id})</Words>
          </Line>
        ))}
      </Group>
      <Group>
        {i2cDevices.map(({ id, name, driver, has_eeprom }) => (
          <Line
            key={id}
            end={
              <>
                {say('driver: ')}
                <code>{driver || '–'}</code>
                {has_eeprom && ' · ID EEPROM'}
              </>
            }
          >
            <b>[I²C] {id}</b> <Words>· {name}</Words>
          </Line>
        ))}
      </Group>
      <Group>
        {guardrails.map(({ peripheral, path, reason }) => (
          <Line key={peripheral} end={reason}>
            <Words tone="ask" icon={<TriangleAlert />}>
              <b>{say('DT Guardrail: ') + peripheral}</b>
            </Words>{' '}
            <Words>
              (<code>{path}</code>)
            </Words>
          </Line>
        ))}
      </Group>
    </Sheet>
  );
}

/**
 * Each use passes a single map expression, so children is that very array and its length is the
 * number of lines. A second child beside it would nest the array, and the length would no longer
 * tell whether there are lines.
 */
function Group({ children }: { children: ReactNode[] }) {
  return children.length > 0 && <SheetPart>{children}</SheetPart>;
}
