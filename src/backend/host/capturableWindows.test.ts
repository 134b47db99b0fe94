/*
 * Checks which variables a program's environment gains so that its window can be pictured in a
 * session with both X11 and Wayland. A row gives the language, the environment before, the
 * expected additions and the text of the project's files.
 */
import { expect, test } from 'vitest';
import { projectTree } from '../paths/projectTree.fixture';
import { withCapturableWindow } from './capturableWindows';

const BOTH = { DISPLAY: ':0', WAYLAND_DISPLAY: 'wayland-0' };
const GTK = { GDK_BACKEND: 'x11,*' };
const QT = { QT_QPA_PLATFORM: 'xcb;wayland' };
const EGUI = { WAYLAND_DISPLAY: '' };
const FORCED = { GDK_BACKEND: 'wayland', QT_QPA_PLATFORM: 'wayland', WINIT_UNIX_BACKEND: 'wayland' };

const WINDOW = 'import sys\nfrom PyQt6.QtWidgets import QApplication';
const PAGE = 'import streamlit as st\nimport matplotlib.pyplot as plt';

test.each([
  ['python-desktop', BOTH, { ...GTK, ...QT }, WINDOW],
  ['python-desktop', { ...BOTH, CONDA_PREFIX: '/opt/conda' }, GTK, WINDOW],
  [
    'python-desktop',
    { ...BOTH, CONDA_PREFIX: '/opt/conda', VIRTUAL_ENV: '.venv' },
    { ...GTK, ...QT },
    WINDOW,
  ],
  ['python-desktop', { ...BOTH, ...FORCED }, {}, WINDOW],
  ['python-desktop', { WAYLAND_DISPLAY: 'wayland-0' }, {}, WINDOW],
  ['python-desktop', { DISPLAY: ':0' }, {}, WINDOW],
  ['python-desktop', BOTH, {}, PAGE],
  ['python-api', BOTH, {}, WINDOW],
  ['rust-tauri', BOTH, GTK, ''],
  ['rust-egui', BOTH, EGUI, 'eframe = "0.31"'],
  ['rust-egui', { ...BOTH, ...FORCED }, {}, 'eframe = "0.31"'],
  ['rust-egui', BOTH, EGUI, 'winit = { version = "0.30", features = ["wayland", "x11"] }'],
  ['rust-egui', BOTH, {}, 'eframe = { version = "0.31", default-features = false, features = ["wayland"] }'],
])('%s with %j also gets %j: %s', async (lang, env, more, text) => {
  // The same text serves as the manifest and as a Python source, so one column is enough for
  // either language.
  const folder = projectTree({ 'Cargo.toml': text, 'src/ui.py': text });
  const place = { folder, project: folder };
  // The additions are laid over the old environment: for egui the empty WAYLAND_DISPLAY replaces
  // 'wayland-0', while {} means that nothing changes.
  expect(await withCapturableWindow(env, lang, place, () => true)).toEqual({ ...env, ...more });
});

test('an egui program stays as it is where a library for X11 windows is missing', async () => {
  const place = { folder: '/none', project: '/none' };
  // Without the libraries the environment is returned before a manifest is read, so the folders
  // need not exist.
  expect(await withCapturableWindow(BOTH, 'rust-egui', place, () => false)).toEqual(BOTH);
});
