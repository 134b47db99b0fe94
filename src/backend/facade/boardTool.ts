// What the board link has so far.
export { RUST_TARGET } from '../../shared/projects/defaults';
export { DEFAULT_MDNS_HOST } from '../../shared/settings/defaults';
export * from '../board/link/boardAddress';
export * from '../board/link/boardPaths';
export * from '../board/link/boardShell';
export { resolve_zig_binary } from '../board/zig';
export { safeExtractArchive } from '../paths/archive';
export { isDir, isFile, isSymlink } from '../paths/fileTests';
