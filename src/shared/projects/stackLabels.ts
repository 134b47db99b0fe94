import { type UiText, uiText } from '../language/authoredText';

/** What people call each stack. */
export const LABELS: Readonly<Record<string, UiText>> = {
  unknown: 'Unknown / configure later',
  rust: 'Rust',
  go: 'Go',
  c: 'C',
  cpp: 'C++',
  'ts-node-cli': 'TypeScript + Node.js',
  'ts-react-web': 'React Web',
  'ts-react-electron': 'React + Electron',
  'rust-tauri': 'Rust + Tauri',
  'arm-slint': 'Rust + Slint',
  'arm-egui': 'Rust + egui',
  'arm-lvgl': 'C + LVGL',
  'rust-egui': 'Rust + egui',
  'python-desktop': 'Python Desktop',
  'ts-node-api': 'TypeScript + Node.js API',
  'python-api': 'Python API',
  'rust-api': 'Rust API',
  'go-api': 'Go API',
  'dts-overlay': 'Device Tree Overlay',
  'kernel-module': 'Linux Kernel Module',
  custom: uiText('Other / Describe…'),
};
