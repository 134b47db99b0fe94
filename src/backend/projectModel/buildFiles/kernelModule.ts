import type { HostSystem } from '../hostSystem';

/** How a kernel module is built, as far as that goes without the kernel's headers: its syntax is checked. */
export function kernelModuleBuild(
  source: string,
  fileName: string,
  { has, system }: { has(path: string): boolean; system: HostSystem },
): { build_cmd: string; host_artifact: string } {
  if (has('scripts/verify_kmod.py')) {
    return {
      build_cmd: 'python3 scripts/verify_kmod.py',
      host_artifact: 'target/ipc_heartbeat_drv.ko.manifest.json',
    };
  }
  const check = 'zig cc -target aarch64-linux-gnu.2.30 -std=gnu11 -Wall -fsyntax-only';
  return {
    build_cmd: `${system.makeTargetFolder} && ${check} ${system.word(source)}`,
    host_artifact: `target/${fileName}`,
  };
}
