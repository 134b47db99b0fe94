/** The reference board: what a project is made for when nothing else is said. */
export const REFERENCE_BOARD_PROFILE = 'phytec.phyboard-am64x-alpha.linux';
/** For what Rust builds the programs that run on it. */
export const RUST_TARGET = 'aarch64-unknown-linux-musl';
/** The hardware profile of programs that run on this computer. */
export const DESKTOP_PROFILE_ID = 'desktop.host-os.native';

/** No server answers here: an address on this host means that no resource server has been chosen. */
export const DEFAULT_DOWNLOAD_HOST = 'resources.pelm.example';
export const DEFAULT_DOWNLOAD_SERVER_URL = `https://${DEFAULT_DOWNLOAD_HOST}/api/v1/catalog`;

export const DESKTOP_TEMPLATE_ID = 'desktop-native-app';

/** Where a project keeps the logs and the facts about its running programs. */
export const DEBUG_RUNTIME_REL_DIR = '.agents/runtime';
