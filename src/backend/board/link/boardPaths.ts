import { join } from 'node:path';
import { backendState } from '../../context';

// On the board.
export const TARGET_BOOT_BACKUP_DIR = '/boot/.ipc-backup';
/** What the board says about itself, and the pictures that belong to it. */
export const TARGET_PROFILE_JSON = '/etc/ipc-profile.json';
export const TARGET_PROFILE_SHARE = '/usr/share/ipc-profile';
export const TARGET_BOARD_INFO_BIN = '/usr/local/bin/ipc-board-info';
export const TARGET_BOARD_AGENT_BIN = '/usr/local/bin/ipc-board-agent';
export const TARGET_MULTILANG_DIR = '/tmp/brenvik/multilang';
/** The applications that were deployed. */
export const TARGET_REGISTRY_JSON = '/var/lib/brenvik/registry.json';

// On this computer, in the data folder of the moment.
export const localZigBinPath = () => join(backendState.DATA_DIR, 'toolchains', 'zig', 'zig');
export const hostBootBackupDir = () => join(backendState.DATA_DIR, 'boot-backup', 'phyboard-am64x-alpha');
export const multilangVerifyDir = () => join(backendState.DATA_DIR, 'multilang-verify');
