// The operations of the board link, with its constants and its ways to the board.

export { sha256_file } from '../../node/digest';
export { RUST_TARGET } from '../../shared/projects/defaults';
export { DEFAULT_MDNS_HOST } from '../../shared/settings/defaults';
export * from '../board/apps/projectApplications';
export { _load_target_registry, _save_target_registry } from '../board/apps/registry';
export { boot_backup } from '../board/boot/backup';
export { BOOT_COMPONENTS } from '../board/boot/components';
export { boot_deploy } from '../board/boot/deploy';
export { boot_status } from '../board/boot/status';
export { validate_boot_artifact } from '../board/boot/validation';
export { board_actuate } from '../board/hardware/actuation';
export { ensure_board_agent } from '../board/hardware/agent';
export { _discover_host_project_artifacts, board_inventory } from '../board/hardware/inventory';
export { blink_identify, restore_safe_state } from '../board/hardware/leds';
export {
  IPC_BOARD_INFO_SCRIPT,
  provision_board_profile,
  pull_board_profile,
} from '../board/hardware/profile';
export { validate_board_profile } from '../board/hardware/profileValidation';
export { generate_run_report } from '../board/hardware/runReport';
export { board_twin } from '../board/hardware/twin';
export * from '../board/link/boardAddress';
export * from '../board/link/boardPaths';
export * from '../board/link/boardShell';
export { discover_ethernet_and_ssh } from '../board/link/discovery';
export { probe_usb_connections } from '../board/link/usbProbe';
export { getFlagValue, runBoardToolCli } from '../board/tool/boardToolCli';
export { full_status } from '../board/tool/fullStatus';
export * from '../board/toolchains/languageVerification';
export { hasRustLldInSysroot } from '../board/toolchains/rustCheck';
export { check_skill_and_harness } from '../board/toolchains/skillCheck';
export { check_or_setup_toolchain } from '../board/toolchains/toolchainCheck';
export * from '../board/toolchains/zig';
export { safeExtractArchive } from '../paths/archive';
export { isDir, isFile, isSymlink } from '../paths/fileTests';
export * from './boardApps';
