import type { ProjectTargetSpec } from '../../../shared/projects/records';

/** Stands in the place of an install path when a target runs on this computer. */
export const LOCAL_DESKTOP = 'local-desktop';

const PROGRAMS = '/tmp/brenvik/';
const SERVICES = '/usr/local/bin/';
const KERNEL_MODULES = '/lib/modules/5.10.120-g95b90aa828/extra/';
const OVERLAYS = '/boot/';

export const programPath = (name: string) => PROGRAMS + name;
export const servicePath = (name: string) => SERVICES + name;
export const kernelModulePath = (fileName: string) => KERNEL_MODULES + fileName;
export const overlayPath = (fileName: string) => OVERLAYS + fileName;

type Named = Pick<ProjectTargetSpec, 'id' | 'name' | 'target_bin_path'>;

/** Gives a target another id. A path that was only proposed for the old one follows, so that no two share a path. */
export function renameTarget<T extends Named>(target: T, id: string): T {
  const { target_bin_path: path } = target;
  const folder = [PROGRAMS, SERVICES, KERNEL_MODULES, OVERLAYS].find((prefix) => path.startsWith(prefix));
  if (!folder) return { ...target, id };
  const fileName = path.slice(folder.length);
  const ending = /\.(ko|dtbo)$/.exec(fileName)?.[0] ?? '';
  const isProposed = [target.id, target.name, target.id + ending].includes(fileName);
  return { ...target, id, target_bin_path: isProposed ? folder + id + ending : path };
}
