/** What the routes of the board link answer, as far as the page shows it. */
export interface BoardAnswers {
  'GET /api/setup/status': SetupStatus;
  'GET /api/setup/boot-status': BootStatus;
  'GET /api/setup/board-profile': { profile: BoardProfile };
  'POST /api/setup/identify': { output: string };
  'POST /api/setup/toolchain': Toolchains;
  'POST /api/setup/test-lang': LanguageTests;
  'POST /api/setup/inject': { injected_files: string[] };
  'POST /api/setup/boot-backup': BootStatus;
  'POST /api/setup/boot-deploy': { deployed: { name: string; sha256: string }[] };
}

export interface SetupStatus {
  step1_connection: { ready: boolean; usb: UsbPorts; ethernet_ssh: BoardConnection };
  /**
   * Same shape as the answer of `POST /api/setup/toolchain`, so that answer can take this member's
   * place without conversion.
   */
  step2_toolchain: Toolchains;
  step3_skill_harness: Harness;
}

export interface UsbPorts {
  x21_xds110_jtag_connected?: boolean;
  x20_cp2105_uart_connected?: boolean;
}

export interface BoardConnection {
  connected: boolean;
  /**
   * May be absent or null, so test for both before showing it.
   */
  ssh_target?: string | null;
  model?: string;
  /** It is there, and has let nobody in. */
  refused?: boolean;
  error?: string;
}

export interface Toolchains {
  ready: boolean;
  /**
   * C and C++ share one entry, which is why `Toolchain` has a separate hash for each beside the
   * plain `binary_sha256`.
   */
  languages: { rust: Toolchain; go: Toolchain; c_cpp: Toolchain };
}

export interface Toolchain {
  ready: boolean;
  compiler?: string;
  target?: string;
  targets?: string[];
  binary_sha256?: string | null;
  c_binary_sha256?: string | null;
  cpp_binary_sha256?: string | null;
  /** What a failed test build said. */
  build_error?: string;
}

export interface Harness {
  ready: boolean;
  /**
   * All four keys are required: an item that is not there has to be told as false, not left out.
   */
  items: Record<'skill_md' | 'board_tool_script' | 'target_profile_doc' | 'agents_entry_point', boolean>;
  skill_path: string;
  helper_script: string;
  target_profile: string;
}

export interface BoardProfile {
  profile_id?: string;
  /**
   * The values are of unknown type and must be narrowed before use.
   */
  identity?: Record<string, unknown>;
  capabilities?: { headless?: boolean; display?: string };
}

export interface LanguageTests {
  board_model?: string;
  results: LanguageTest[];
}

export interface LanguageTest {
  ok: boolean;
  lang: string;
  binary_name?: string;
  build_command?: string;
  size_bytes?: number;
  build_ms?: number;
  deploy_and_run_ms?: number;
  target_sha256?: string;
  /**
   * Optional, so absent is not the same as false: without a comparison there is no mismatch to
   * show.
   */
  sha256_matched?: boolean;
  /** Why it did not go to the board. */
  deploy_note?: string;
  hardware_verification?: { led_target?: string; led_active_readback?: string } | null;
  error?: string;
}

/**
 * Answers both the status query and the backup request, so one view can take either.
 */
export interface BootStatus {
  components: BootComponent[];
}

export interface BootComponent {
  key: string;
  name: string;
  target_path: string;
  size: number;
  /**
   * Null leaves no hash to show, yet `matches_official` still has to be a plain true or false.
   */
  live_sha256: string | null;
  matches_official: boolean;
  /**
   * Told apart from the host's backup: either can be ready without the other.
   */
  target_backup_ready: boolean;
  host_backup_ready: boolean;
}
