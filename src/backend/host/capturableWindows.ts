import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { textIfReadable } from '../projectModel/buildFiles/readText';
import { auditedText } from '../projectModel/discovery/auditedFiles';
import { _iter_project_source_files } from '../projectModel/discovery/sourceWalk';

/**
 * Pictures can be taken of X11 windows only. In a Wayland session that also has those, a program with a window of its
 * own is asked for one. What the user has set stays, and a program that cannot open an X11 window opens its usual one.
 */
export async function withCapturableWindow(
  env: NodeJS.ProcessEnv,
  lang: string,
  { folder, project }: { folder: string; project: string },
  canOpenX11 = hasX11Libraries,
): Promise<NodeJS.ProcessEnv> {
  if (!env.DISPLAY || !env.WAYLAND_DISPLAY) return env;
  if (lang === 'rust-tauri') return { ...GTK, ...env };
  // Others in Python may open the user's browser, which is not to start in another way than usual.
  if (lang === 'python-desktop' && (await usesToolkit(folder))) {
    const isFromConda = env.CONDA_PREFIX && !env.VIRTUAL_ENV;
    return { ...GTK, ...(!isFromConda && QT), ...env };
  }
  const mayChoose = lang === 'rust-egui' && !env.WINIT_UNIX_BACKEND;
  if (!mayChoose || !canOpenX11() || [folder, project].some(isForWaylandOnly)) return env;
  // Without the variable its library looks for the usual socket.
  return { ...env, WAYLAND_DISPLAY: '' };
}

const GTK = { GDK_BACKEND: 'x11,*' };
/** Qt before 5.12, which conda still has, ends at a list. It opens X11 windows by itself. */
const QT = { QT_QPA_PLATFORM: 'xcb;wayland' };

const MAX_FILES = 100;
const MAX_BYTES = 200_000;
const TOOLKIT =
  /^[ \t]*(?:import|from)[ \t]+(?:gi|PyQt[56]|PySide[26]|qtpy|pyqtgraph|wx|webview|toga|flet)\b|\bplt\.show\(/m;

async function usesToolkit(folder: string): Promise<boolean> {
  const files = await _iter_project_source_files(folder, MAX_FILES);
  for (const file of files.filter((name) => name.endsWith('.py'))) {
    if (TOOLKIT.test((await auditedText(file, MAX_BYTES)) ?? '')) return true;
  }
  return false;
}

/** egui's library loads these for X11 windows, and ends where one is missing. */
const X11_LIBRARIES = ['libX11-xcb.so.1', 'libXcursor.so.1', 'libXi.so.6', 'libxkbcommon-x11.so.0'];
const LIBRARY_FOLDERS = ['lib64', 'lib', 'lib/x86_64-linux-gnu', 'lib/aarch64-linux-gnu'];

function hasX11Libraries(): boolean {
  return X11_LIBRARIES.every((name) =>
    LIBRARY_FOLDERS.some((folder) => existsSync(join('/usr', folder, name))),
  );
}

/** A program can be built for one kind of window alone. */
function isForWaylandOnly(folder: string): boolean {
  const manifest = textIfReadable(join(folder, 'Cargo.toml'));
  return /"wayland"/.test(manifest) && !/"x11"/.test(manifest);
}
