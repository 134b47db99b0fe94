// What the board link has so far.
export { RUST_TARGET } from '../../shared/projects/defaults';
export { DEFAULT_MDNS_HOST } from '../../shared/settings/defaults';
export * from '../board/boardAddress';
export * from '../board/boardPaths';
export * from '../board/boardShell';
export { resolve_zig_binary } from '../board/zig';
export { safeExtractArchive } from '../paths/archive';
export { isDir, isFile, isSymlink } from '../paths/fileTests';
