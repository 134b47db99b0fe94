/** What the routes for the running board answer. Most of it is told by the board agent, which may leave anything out. */
export interface LiveBoardAnswers {
  'GET /api/board/twin': BoardTwin;
  'GET /api/board/inventory': BoardInventory;
  'POST /api/board/actuate': Outcome;
  'POST /api/apps/control': Outcome;
  'POST /api/apps/run-report': Outcome & { report_path?: string };
}

interface Outcome {
  ok: boolean;
  error?: string;
}

export interface BoardTwin extends Partial<Outcome> {
  /** Without a board the LEDs are those of its profile. */
  connected?: boolean;
  system?: { mem_available_kib?: number | null; load_1m?: string };
  live?: {
    leds?: Led[];
    buttons?: { recent_events?: ButtonEvent[] };
    remoteprocs?: RemoteProcessor[];
    interfaces?: NetworkInterface[];
    i2c_devices?: { id: string; name?: string; driver?: string; has_eeprom?: boolean }[];
  };
  profile?: {
    peripherals?: { disabled_in_dtb?: { peripheral: string; path?: string; reason?: string }[] };
    expansion_headers?: { name?: string; pins?: Pin[] }[];
  };
}

export interface Led {
  name: string;
  path?: string;
  active?: boolean;
  brightness?: number;
  max?: number;
  color?: string | null;
}

export interface ButtonEvent {
  seq: number;
  button?: string;
  key_code?: number;
  source?: string;
  state?: string;
}

export interface RemoteProcessor {
  id: string;
  name?: string;
  firmware?: string;
  state?: string;
  running?: boolean;
}

export interface NetworkInterface {
  name: string;
  kind?: string;
  up?: boolean;
  operstate?: string;
  rx_packets?: number;
  tx_packets?: number;
}

export interface Pin {
  pin: number;
  label?: string;
  type?: string;
  voltage_mv?: number;
  linux_device?: string | null;
}

export interface BoardInventory extends Partial<Outcome> {
  summary?: { opkg_package_count?: number; opkg_factory_file_count?: number };
  categories?: {
    managed_apps?: ManagedApplication[];
    unmanaged_external?: UnmanagedProgram[];
    system_patches?: { component?: string; path: string }[];
    bsp_native?: FactoryService[] | { active_services?: FactoryService[] };
  };
}

interface Process {
  running?: boolean;
  pid?: number | null;
}

export interface ManagedApplication extends Process {
  id: string;
  lang?: string | null;
  systemd_unit?: string | null;
  /** The board's program beside the newest build on this computer; missing where no such build is known. */
  sync_state?: string;
  target_bin_path?: string;
  /** Where the project lies that has put it there, if that was done from this computer. */
  project_folders?: string[];
  live_sha256?: string | null;
  size_bytes?: number;
  rollback_available?: boolean;
}

export interface UnmanagedProgram extends Process {
  name: string;
  path: string;
  size_bytes?: number;
}

export interface FactoryService extends Process {
  unit: string;
  port?: number | null;
}
