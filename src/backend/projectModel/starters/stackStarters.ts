import { buildGoApiStarterMain } from '../scaffold/goApiStarter';
import * as source from './sources';

/** Paths in the project and the texts that they begin with. */
export type StarterFiles = Readonly<Record<string, string>>;

/** The first files of a stack, for programs that run on this computer or on the board. None for other stacks. */
export function starterFiles(lang: string, desktop: boolean, mode: string): StarterFiles {
  if (Object.hasOwn(OF_ONE_KIND, lang)) return OF_ONE_KIND[lang] ?? {};
  const native = Object.hasOwn(NATIVE, lang) ? NATIVE[lang] : undefined;
  const onBoard = mode === 'service' ? 'boardService' : 'board';
  return native?.[desktop ? 'desktop' : onBoard] ?? {};
}

/**
 * Whether a file gives way to the stack's own, because that would not build with another's. Where no other stack begins
 * with one of its name, it is this stack's.
 */
export function mustGiveWay(lang: string, path: string): boolean {
  const stacks = ALL_STARTERS.filter((files) => Object.hasOwn(files, path));
  return Object.hasOwn(OF_ONE_KIND, lang) && stacks.length > 1;
}

/** Whether a file still has a text with which a project once began. */
export function isUntouchedStarter(path: string, text: string): boolean {
  // Those in C once kept to the bare standard.
  const asToday = text
    .replace(/-std=c11 .*/, (options) => `${options.replace('c11', 'gnu11')} -lm`)
    .replace('_POSIX_C_SOURCE 200809L', '_DEFAULT_SOURCE');
  return ALL_STARTERS.some((files) => files[path] === asToday);
}

const RUST = {
  desktop: { 'Cargo.toml': source.DESKTOP_STARTER_CARGO_TOML, 'src/main.rs': source.DESKTOP_STARTER_MAIN_RS },
  board: { 'Cargo.toml': source.STARTER_CARGO_TOML, 'src/main.rs': source.STARTER_MAIN_RS },
  boardService: { 'Cargo.toml': source.STARTER_CARGO_TOML, 'src/main.rs': source.SERVICE_MAIN_RS },
};

const GO = {
  desktop: {
    'go.mod': source.DESKTOP_STARTER_GO_MOD,
    'main.go': source.DESKTOP_STARTER_MAIN_GO,
    Makefile: source.DESKTOP_STARTER_GO_MAKEFILE,
  },
  board: {
    'go.mod': source.STARTER_GO_MOD,
    'main.go': source.STARTER_MAIN_GO,
    Makefile: source.STARTER_GO_MAKEFILE,
  },
  boardService: {
    'go.mod': source.STARTER_GO_MOD,
    'main.go': buildGoApiStarterMain('am64x-app'),
    Makefile: source.STARTER_GO_MAKEFILE,
  },
};

/** A deploy takes a service away again that ends by itself, as the first program for the board does. */
const NATIVE: Readonly<Record<string, Record<'desktop' | 'board' | 'boardService', StarterFiles>>> = {
  rust: RUST,
  'rust-api': RUST,
  go: GO,
  'go-api': GO,
  c: {
    desktop: { 'src/main.c': source.DESKTOP_STARTER_MAIN_C, Makefile: source.DESKTOP_STARTER_C_MAKEFILE },
    board: { 'src/main.c': source.STARTER_MAIN_C, Makefile: source.STARTER_C_MAKEFILE },
    boardService: { 'src/main.c': source.SERVICE_MAIN_C, Makefile: source.STARTER_C_MAKEFILE },
  },
  cpp: {
    desktop: {
      'src/main.cpp': source.DESKTOP_STARTER_MAIN_CPP,
      Makefile: source.DESKTOP_STARTER_CPP_MAKEFILE,
    },
    board: { 'src/main.cpp': source.STARTER_MAIN_CPP, Makefile: source.STARTER_CPP_MAKEFILE },
    // It compiles as C++ too.
    boardService: { 'src/main.cpp': source.SERVICE_MAIN_C, Makefile: source.STARTER_CPP_MAKEFILE },
  },
};

const OF_ONE_KIND: Readonly<Record<string, StarterFiles>> = {
  'ts-react-web': {
    'package.json': source.DESKTOP_TS_REACT_WEB_PKG,
    'tsconfig.json': source.DESKTOP_TS_CONFIG,
    'src/App.tsx': source.DESKTOP_TS_REACT_WEB_APP_TSX,
    'server.mjs': source.DESKTOP_TS_REACT_WEB_SERVER_MJS,
  },
  'ts-react-electron': {
    'package.json': source.DESKTOP_TS_ELECTRON_PKG,
    'tsconfig.json': source.DESKTOP_TS_CONFIG,
    'electron.vite.config.ts': source.DESKTOP_TS_ELECTRON_VITE_CONFIG,
    'src/main/index.ts': source.DESKTOP_TS_ELECTRON_MAIN_TS,
    'src/preload/index.ts': source.DESKTOP_TS_ELECTRON_PRELOAD_TS,
    'src/renderer/index.html': source.DESKTOP_TS_ELECTRON_INDEX_HTML,
    'src/renderer/src/main.tsx': source.DESKTOP_TS_ELECTRON_RENDERER_MAIN_TSX,
    'src/renderer/src/App.tsx': source.DESKTOP_TS_ELECTRON_APP_TSX,
    'scripts/verify-electron.mjs': source.DESKTOP_TS_ELECTRON_VERIFY_MJS,
  },
  'ts-node-api': {
    'package.json': source.BACKEND_TS_NODE_PKG,
    'tsconfig.json': source.DESKTOP_TS_CONFIG,
    'src/routes.ts': source.BACKEND_TS_NODE_ROUTES_TS,
    'src/server.mjs': source.BACKEND_TS_NODE_SERVER_MJS,
  },
  'python-api': {
    'pyproject.toml': source.DESKTOP_PYTHON_PYPROJECT,
    'api_server.py': source.BACKEND_PYTHON_API_PY,
  },
  'dts-overlay': {
    'dts/k3-am642-custom-overlay.dts': source.BSP_DTS_OVERLAY_DTS,
    'scripts/verify_dts.py': source.BSP_DTS_VERIFY_PY,
  },
  'kernel-module': {
    'src/ipc_heartbeat_drv.c': source.BSP_KERNEL_MODULE_C,
    Kbuild: source.BSP_KERNEL_MODULE_KBUILD,
    'scripts/verify_kmod.py': source.BSP_KERNEL_MODULE_VERIFY_PY,
  },
  'rust-tauri': {
    'Cargo.toml': source.DESKTOP_RUST_TAURI_CARGO_TOML,
    'tauri.conf.json': source.DESKTOP_RUST_TAURI_CONF_JSON,
    'ui/index.html': source.DESKTOP_RUST_TAURI_UI_HTML,
    'src/main.rs': source.DESKTOP_RUST_TAURI_MAIN_RS,
  },
  'rust-egui': {
    'Cargo.toml': source.DESKTOP_RUST_EGUI_CARGO_TOML,
    'src/main.rs': source.DESKTOP_RUST_EGUI_MAIN_RS,
  },
  'python-desktop': {
    'pyproject.toml': source.DESKTOP_PYTHON_PYPROJECT,
    'app.py': source.DESKTOP_PYTHON_APP_PY,
  },
};

const ALL_STARTERS: readonly StarterFiles[] = [
  ...Object.values(OF_ONE_KIND),
  ...Object.values(NATIVE).flatMap(Object.values<StarterFiles>),
];
