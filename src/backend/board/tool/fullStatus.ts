/*
 * Collects the state of the set-up and can render it as text. The data and the report are kept
 * apart: full_status answers an object that can be printed as JSON, and statusReport only formats
 * such an object without asking anything again. checkWiring is the part about cables and the
 * board, and also serves callers that need no toolchain check.
 */
import { findBoard } from '../link/boardOperation';
import { probe_usb_connections } from '../link/usbProbe';
import { check_skill_and_harness } from '../toolchains/skillCheck';
import { check_or_setup_toolchain } from '../toolchains/toolchainCheck';

export type SetupStatus = Awaited<ReturnType<typeof full_status>>;

/** The three steps of the set-up: the way to the board, the compilers for it, and what agents know of it. */
export async function full_status(install_missing = false, run_compile_check = false) {
  // The wiring and the toolchain are looked at side by side, so the wait is that of the slower
  // one.
  const [{ usb, ethernet_ssh }, toolchain] = await Promise.all([
    checkWiring(),
    check_or_setup_toolchain(install_missing, run_compile_check),
  ]);
  const harness = check_skill_and_harness();
  // The total asks only for a connected board, whereas step 1 also asks for the silicon check. A
  // connected board without that check gives overall_ready true and step 1 not ready.
  return {
    timestamp: new Date().toISOString(),
    overall_ready: ethernet_ssh.connected && toolchain.ready && harness.ready,
    step1_connection: {
      ready: ethernet_ssh.connected && ethernet_ssh.silicon_gp_sr1_verified,
      usb,
      ethernet_ssh,
    },
    step2_toolchain: toolchain,
    step3_skill_harness: harness,
  };
}

export async function checkWiring() {
  const [usb, ethernet_ssh] = await Promise.all([probe_usb_connections(), findBoard()]);
  return { usb, ethernet_ssh };
}

export function statusReport(status: SetupStatus): string {
  const { step1_connection: connection, step2_toolchain: toolchain, step3_skill_harness: harness } = status;
  const board = connection.ethernet_ssh;
  // Takes whatever has a ready member, so the three steps share one form.
  const step = ({ ready }: { ready: boolean }, title: string) => `[${ready ? 'PASS' : 'FAIL'}] ${title}`;
  const detail = (label: string, text: unknown) => `       ${label.padEnd(11)}: ${text}`;
  // Optional parts are spread from empty lists, so an absent artifact leaves no blank line. The
  // USB notes appear even when the board is offline, where they help to find the cable.
  return [
    '=== phyBOARD-AM64x 3-Step Setup Status ===',
    step(connection, 'Step 1: Hardware Connection & Identity'),
    ...(board.connected
      ? [
          detail('SSH Target', `root@${board.ssh_target} (${board.model}, kernel ${board.kernel})`),
          detail('SoC / JTAG', board.jtag_line),
        ]
      : [detail('Error', board.error)]),
    ...connection.usb.notes.map((note) => detail('USB Note', note)),
    step(toolchain, `Step 2: Local Cross-Compile Toolchain (${toolchain.target})`),
    detail('Compiler', `${toolchain.rustc} | rust-lld: ${toolchain.rust_lld_available}`),
    ...(toolchain.binary_sha256
      ? [detail('Artifact', `SHA-256 ${toolchain.binary_sha256.slice(0, 16)}...`)]
      : []),
    step(harness, 'Step 3: Skill & Harness Injection'),
    detail('Skill', harness.skill_path),
    detail('Helper', harness.helper_script),
  ].join('\n');
}
