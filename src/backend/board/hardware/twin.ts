/*
 * Tells what the board is doing now by running its agent, or builds an offline answer from the
 * profile on this computer when no board is connected. The forms check the JSON from either
 * source: a listed member of the wrong type is dropped, and a list item goes entirely when a name
 * it requires is missing. A broken profile or unreadable agent output is returned as `ok: false`
 * with an `error`, not thrown.
 */
import { readFile } from 'node:fs/promises';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { listIn, parseJson, recordIn } from '../jsonMembers';
import { findBoard, usingBoard } from '../link/boardOperation';
import { TARGET_BOARD_AGENT_BIN } from '../link/boardPaths';
import { runOnBoard } from '../link/boardShell';
import { askAgent, isMissing } from './agent';
import { hostProfileFiles } from './profileFiles';
import { either, flag, list, number, orNull, record, text } from './toldMembers';

/** What the agent prints, of which these members are read here. */
export interface BoardTwin {
  ok?: JsonValue;
  connected?: boolean;
  ssh_target?: string;
  mode?: string;
  profile?: JsonValue;
  system?: JsonValue;
  sha256?: JsonValue;
  live?: JsonObject;
  error?: UiText;
}

/**
 * An LED whose name is missing, empty or not text disappears from the list; a bad `brightness`
 * costs only that member. A null `color` stays null.
 */
const LEDS = list(['name'], {
  name: text,
  path: text,
  active: flag,
  brightness: number,
  max: number,
  color: orNull(text),
});
/**
 * Both `3` and `"3"` pass as a pin and keep their type; an entry with neither form is dropped from
 * its header.
 */
const PIN = {
  pin: either(number, text),
  label: text,
  type: text,
  voltage_mv: number,
  linux_device: orNull(text),
};
const profileForm = record({
  peripherals: record({
    leds: LEDS,
    disabled_in_dtb: list(['peripheral'], { peripheral: text, path: text, reason: text }),
  }),
  expansion_headers: list([], { name: text, pins: list(['pin'], PIN) }),
});
const twinForm = record({
  error: text,
  profile: profileForm,
  system: record({ mem_available_kib: orNull(number), load_1m: either(text, number) }),
  live: record({
    leds: LEDS,
    interfaces: list(['name'], {
      name: text,
      kind: text,
      up: flag,
      operstate: text,
      rx_packets: number,
      tx_packets: number,
    }),
    i2c_devices: list(['id'], { id: text, name: text, driver: text, has_eeprom: flag }),
    remoteprocs: list(['id'], { id: text, name: text, firmware: text, state: text, running: flag }),
    buttons: record({
      recent_events: list(['seq'], {
        seq: number,
        button: text,
        key_code: either(number, text),
        source: text,
        state: text,
      }),
    }),
    x27_svg: text,
  }),
});

/** The board's live state; without a board, what its profile tells. It only looks, and so waits for no deploy. */
export async function board_twin(): Promise<BoardTwin> {
  const files = hostProfileFiles();
  // An unreadable profile counts as an empty one, whereas one that is not valid JSON ends the call
  // with its fault below.
  const [board, profileText, x27_svg] = await Promise.all([
    findBoard(),
    readFile(files.profile, 'utf8').catch(() => '{}'),
    readFile(files.x27_header_svg, 'utf8').catch(() => null),
  ]);
  const profile = parseJson(profileText);
  if (profile.fault) return { ok: false, error: profile.fault };
  if (!board.connected) return offlineTwin(profileForm(profile.value) ?? {}, x27_svg);

  const { ssh_target } = board;
  const run = await usingBoard(board, () =>
    askAgent(() => runOnBoard(ssh_target, `${TARGET_BOARD_AGENT_BIN} twin --json`, { timeout: 8 })),
  );
  // Output that is not a JSON object gives undefined here, just like a non-zero exit code.
  const twin = run.rc === 0 ? twinForm(parseJson(run.stdout).value) : undefined;
  if (!twin) {
    const error = isMissing(run) ? run.stderr : uiText('Failed parsing ipc-board-agent twin output');
    return { ok: false, connected: true, ssh_target, error };
  }
  const live = recordIn(twin.live);
  // The spread comes first so that the connection facts known here win over what the agent
  // printed. An empty or absent picture gives way to the one on this computer, which may be null.
  return { ...twin, connected: true, ssh_target, live: { ...live, x27_svg: live.x27_svg || x27_svg } };
}

function offlineTwin(profile: JsonObject, x27_svg: string | null): BoardTwin {
  return {
    ok: true,
    connected: false,
    mode: 'offline_profile',
    profile,
    live: {
      leds: listIn(recordIn(profile.peripherals).leds),
      thermal_zones: [],
      interfaces: [],
      i2c_devices: [],
      remoteprocs: [],
      remoteproc_running_count: 0,
      buttons: { event0_present: false, device_path: '/dev/input/event0', recent_events: [] },
      x27_svg,
    },
  };
}
