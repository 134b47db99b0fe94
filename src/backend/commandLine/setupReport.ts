/*
 * Turns the result of a project setup into plain text for a terminal: a title, then a numbered
 * verdict for the board connection, the local toolchain and the injected files, each with its
 * details below it. It only formats, since the checks and the injection have run before and come
 * in as the two arguments. The lines are gathered in one array and joined at the end, so a part
 * may add as many lines as it has.
 */
import type { SetupStatus } from '../board/tool/fullStatus';
import type { InjectionResult } from '../projectModel/injection/injectIntoProject';

export function setupReport(status: SetupStatus, injected: InjectionResult): string {
  const { step1_connection: connection, step2_toolchain: toolchain, step3_skill_harness: harness } = status;
  const { rust, go, c_cpp: c } = toolchain.languages;
  const pass = (ready: boolean) => (ready ? 'PASS' : 'FAIL');
  const ready = (language: { ready: boolean; compiler: string }) =>
    `${language.ready ? 'READY' : 'FAIL'} — ${language.compiler}`;
  return [
    '=== One-Click Project Setup (phyBOARD-AM64x ALPHA) ===',
    `1. Connection Guide & Check : ${pass(connection.ready)}`,
    ...describeBoard(connection.ethernet_ssh),
    ...connection.usb.notes.map((note) => `   • USB Port  : ${note}`),
    `2. Local Cross-Compile Setup: ${pass(toolchain.ready)}`,
    `   • Rust      : ${ready(rust)} (${rust.target}, linker=rust-lld)`,
    `   • Go        : ${ready(go)} (${go.target})`,
    `   • C / C++   : ${ready(c)} (aarch64-linux-musl & aarch64-linux-gnu.2.30)`,
    `3. Skill & Harness Injection: ${pass(harness.ready)}`,
    `   • Target Dir: ${injected.target_dir}`,
    `   • Injected  : ${injected.injected_files.join(', ')}`,
    '   • Tip       : Run `make setup-ui` or use --serve to open the Visual Board Setup Wizard (http://127.0.0.1:8772)',
  ].join('\n');
}

/**
 * Without a connection the error and the path of a picture take the place of the board's facts, so
 * the report still says what to do next.
 */
function describeBoard(link: SetupStatus['step1_connection']['ethernet_ssh']): string[] {
  if (!link.connected) {
    return [
      `   • Error     : ${link.error}`,
      '   • Visual Guide: see docs/assets/phyboard-am64x/pb-07225_quickstart_bootup.png',
    ];
  }
  return [
    `   • Board     : ${link.model} (${link.jtag_line})`,
    `   • SSH Link  : root@${link.ssh_target} (interface ${link.host_interface} <-> eth2 ${link.eth2_state})`,
  ];
}
