import type { BoardTwin, Pin, RemoteProcessor } from '../../../../shared/answers/liveBoard';
import { UNKNOWN } from '../blocks';

/** The lists of a twin; one that the board has not told is empty. */
export function factsOf(twin: BoardTwin | null) {
  const { leds = [], buttons, remoteprocs = [], interfaces = [], i2c_devices = [] } = twin?.live ?? {};
  return {
    /** How many there are, which only a board that answers can tell. */
    count: (list: readonly unknown[]) => (twin?.connected ? list.length : UNKNOWN),
    leds,
    events: buttons?.recent_events ?? [],
    interfaces,
    i2cDevices: i2c_devices,
    mcuCores: remoteprocs.filter(isMcuCore),
    pruSlices: remoteprocs.filter((processor) => !isMcuCore(processor)),
    guardrails: twin?.profile?.peripherals?.disabled_in_dtb ?? [],
    header: twin?.profile?.expansion_headers?.[0],
  };
}

export type TwinFacts = ReturnType<typeof factsOf>;

const isMcuCore = ({ name, firmware }: RemoteProcessor) => /m4f|r5f/.test(`${name} ${firmware}`);

export function filterPins(pins: readonly Pin[], filter: string): Pin[] {
  const wanted = filter.trim().toLowerCase();
  return pins.filter(({ pin, label, type, linux_device }) =>
    [String(pin), label, type, linux_device].some((text) => text?.toLowerCase().includes(wanted)),
  );
}
