import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { basename, delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { whichSync } from '../../src/node/process/which';
import type { BoardBox } from './box/boardBox.mjs';

const REPOSITORY = fileURLToPath(new URL('../..', import.meta.url));
const RESOURCES = ['.agents', '.cargo', 'AGENTS.md', 'docs/assets', 'docs/targets', 'examples/dual-ui'];

/**
 * A resources root on the desk, and a PATH whose compilers build programs that run in the box. Rust's target for the
 * board and Zig cannot be had everywhere: `cargo` builds for this machine, and `zig` is the cross gcc. `others` are
 * shell scripts by the names of further programs.
 */
export function workbenchRoot(others: Record<string, string> = {}) {
  const root = mkdtempSync('/run/desk/root-');
  for (const path of RESOURCES) {
    cpSync(join(REPOSITORY, path), join(root, path), {
      recursive: true,
      filter: (file) => basename(file) !== 'target',
    });
  }
  const cargo = whichSync('cargo') ?? '';
  // The desk has a home of its own, in which rustup would find no compiler.
  const RUSTUP_HOME = process.env.RUSTUP_HOME ?? join(cargo, '../../../.rustup');
  const standIns = {
    cargo: `folder=.
for word; do
  shift
  case $before in --manifest-path) folder=$(dirname "$word") ;; esac
  case $before/$word in */--target | --target/*) ;; *) set -- "$@" "$word" ;; esac
  before=$word
done
RUSTUP_HOME='${RUSTUP_HOME}' CARGO_HOME=${root}/cargo-home '${cargo}' "$@" || exit
[ "$1" = build ] || exit 0
cd "$folder/target"; mkdir -p aarch64-unknown-linux-musl/release
find release -maxdepth 1 -type f -exec cp {} aarch64-unknown-linux-musl/release ';'`,
    zig: '[ "$1" = version ] && { echo 0.13.0; exit; }\nshift 3; exec aarch64-linux-gnu-gcc "$@"',
    rustup: 'exit 1',
    ...others,
  };
  mkdirSync(join(root, 'bin'));
  for (const [name, script] of Object.entries(standIns)) {
    writeFileSync(join(root, 'bin', name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  }
  return { root, RUSTUP_HOME, PATH: [join(root, 'bin'), process.env.PATH].join(delimiter) };
}

/**
 * The application builds the board agent in the folder of its sample. On this desk that is the root's from now on, until
 * the answer is called.
 */
export function lendSample(root: string): () => void {
  const [own, lent] = [REPOSITORY, root].map((folder) => join(folder, 'examples/dual-ui'));
  execFileSync('mount', ['--bind', String(lent), String(own)]);
  return () => execFileSync('umount', ['-l', String(own)]);
}

const LEDS = ['rgb-red', 'rgb-green', 'rgb-blue', 'user-led0', 'user-led1'];

export function setLeds(box: BoardBox, ...values: number[]): void {
  for (const [index, led] of LEDS.entries())
    box.write(`/sys/class/leds/${led}/brightness`, `${values[index]}\n`);
}

export const readLeds = (box: BoardBox) =>
  LEDS.map((led) => Number(box.read(`/sys/class/leds/${led}/brightness`)));
