/*
 * Reports each boot image in the table with the digests of its live file, its golden copy and the
 * copy on this computer. The board is asked once for all files, while the host copies are hashed
 * here.
 */
import { join, relative } from 'node:path';
import { sha256_file } from '../../../node/digest';
import { backendState } from '../../context';
import { withBoard } from '../link/boardOperation';
import { hostBootBackupDir, TARGET_BOOT_BACKUP_DIR } from '../link/boardPaths';
import { BoardImages } from './boardImages';
import { ALL_COMPONENTS, type BootComponent, goldenPath } from './components';

/**
 * Backup writes to this path and deploy reads from it, so both must take it from here.
 */
export const hostCopyPath = ({ name }: BootComponent) => join(hostBootBackupDir(), name);

/** Every boot image of the board, beside the maker's and the saved ones. */
export function boot_status() {
  return withBoard(async ({ ssh_target, silicon_gp_sr1_verified, jtag_line }) => {
    const images = await BoardImages.list(ssh_target);
    // The host files are hashed side by side, yet the answers keep the order of the table.
    const components = await Promise.all(ALL_COMPONENTS.map((component) => describe(component, images)));
    return {
      ok: true as const,
      ssh_target,
      silicon_gp_sr1_verified,
      jtag_line,
      all_match_official_alpha2: components.every(({ matches_official }) => matches_official),
      target_backup_dir: TARGET_BOOT_BACKUP_DIR,
      host_backup_dir: relative(backendState.ROOT, hostBootBackupDir()),
      components,
    };
  });
}

async function describe(component: BootComponent, images: BoardImages) {
  const { key, group, name, target_path, description, official_sha256 } = component;
  const live = images.at(target_path);
  const golden = images.at(goldenPath(component));
  // A host copy that is absent or cannot be read gives null, and is reported as not ready instead
  // of failing the whole status.
  const host_backup_sha256 = await sha256_file(hostCopyPath(component)).catch(() => null);
  return {
    key,
    group,
    name,
    target_path,
    description,
    present: live !== undefined,
    size: live?.size ?? 0,
    live_sha256: live?.sha256 ?? null,
    official_sha256,
    matches_official: official_sha256 !== '' && live?.sha256 === official_sha256,
    target_backup_ready: golden !== undefined,
    target_backup_sha256: golden?.sha256 ?? null,
    host_backup_ready: host_backup_sha256 !== null,
    host_backup_sha256,
  };
}
