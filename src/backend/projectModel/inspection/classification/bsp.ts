/*
 * Turns kernel-level sources into a single build target, either a device tree overlay compiled by
 * dtc or a kernel module. Both functions take the stem of one source file and derive from it the
 * target id, the output name and the install path, so these agree with each other. Both fix the
 * mode to oneshot, whatever mode the side carries.
 */
import { parse } from 'node:path';
import { kernelModuleBuild } from '../../buildFiles/kernelModule';
import { kernelModulePath, overlayPath } from '../../manifest/installPaths';
import type { Classification, Findings } from './classification';

/** Device tree sources: an overlay for the board. */
export function classifyOverlay({ deviceTrees, side, system, has }: Findings): Classification {
  // The rule that leads here requires at least one device tree, so the empty default only
  // satisfies the types. With several trees, the first one alone becomes a target.
  const [source = ''] = deviceTrees;
  // For `dts/my-leds.dts` the stem is `my-leds`, which gives the id `my-leds`, the file
  // `my-leds.dtbo` and the plain build result `target/my-leds.dtbo`.
  const stem = parse(source).name;
  const file = `${stem}.dtbo`;
  // Only the command gets its names through `system.word`, because a shell reads it. The -@ option
  // makes dtc write symbol information for the labels.
  const compile = `dtc -@ -I dts -O dtb -o target/${system.word(file)} ${system.word(source)}`;
  return {
    branch: '2G_BSP_DTS_OVERLAY',
    lang: 'dts-overlay',
    build_system: 'dtc-overlay',
    project_kind: 'dts-overlay',
    peripherals: ['i2c', 'spi', 'gpio', 'can'],
    targets: [
      {
        id: stem,
        name: file,
        lang: 'dts-overlay',
        abi: side.abi,
        mode: 'oneshot',
        ...(has('scripts/verify_dts.py')
          ? {
              build_cmd: 'python3 scripts/verify_dts.py',
              host_artifact: 'target/k3-am642-custom-overlay.dtbo',
            }
          : { build_cmd: `${system.makeTargetFolder} && ${compile}`, host_artifact: `target/${file}` }),
        target_bin_path: overlayPath(file),
      },
    ],
  };
}

/** C sources for the kernel. */
export function classifyKernelModule(findings: Findings): Classification {
  const { audit, c, slug, has } = findings;
  // A file whose text shows the marks of a module wins over the first C file, which may be a mere
  // helper. With no C file at all, the slug names the module.
  const source = audit.moduleSource ?? c[0];
  const stem = source ? parse(source).name : slug;
  const file = `${stem}.ko`;
  return {
    branch: '2G_BSP_KERNEL_MODULE',
    lang: 'kernel-module',
    build_system: 'kbuild-ko',
    project_kind: 'kernel-module',
    peripherals: ['gpio', 'i2c', 'leds'],
    looseSources: source && !has('Kbuild') ? [source] : [],
    targets: [
      {
        id: stem,
        name: file,
        lang: 'kernel-module',
        abi: 'gnu.2.30',
        mode: 'oneshot',
        ...kernelModuleBuild(source ?? 'src/ipc_heartbeat_drv.c', file, findings),
        target_bin_path: kernelModulePath(file),
      },
    ],
  };
}
