import { expect, test } from 'vitest';
import { _allowed_exec_modes, _normalize_exec_mode } from './execModes';
import { _infer_project_type, _is_desktop_target } from './projectTypes';
import { ALL_SUPPORTED_LANGS } from './stacks';

test('the stacks are listed in the order in which help texts name them', () => {
  expect([...ALL_SUPPORTED_LANGS].join('|')).toBe(
    'arm-egui|arm-lvgl|arm-slint|c|cpp|custom|dts-overlay|go|go-api|kernel-module|python-api|python-desktop|rust|' +
      'rust-api|rust-egui|rust-tauri|ts-node-api|ts-node-cli|ts-react-electron|ts-react-web|unknown',
  );
});

test.each<[Parameters<typeof _normalize_exec_mode>, string, string]>([
  [['', false, 'ts-react-web'], 'oneshot', 'oneshot service'],
  [['', false, 'ts-react-web', 'backend-service'], 'service', 'oneshot service'],
  [[' GUI ', true, 'rust'], 'gui', 'oneshot service gui'],
  [['', true, 'rust'], 'oneshot', 'oneshot service gui'],
  [['gui', false, 'go-api'], 'service', 'service oneshot'],
  [['gui', true, 'constructor'], 'oneshot', 'oneshot service'],
  [['service', true, 'dts-overlay'], 'oneshot', 'oneshot'],
])('the run mode for %j is %s, of %s', (wanted, mode, allowed) => {
  expect(_normalize_exec_mode(...wanted)).toBe(mode);
  expect(_allowed_exec_modes(wanted[1], wanted[2]).join(' ')).toBe(allowed);
});

test.each<[type: string, profile: string, template: string, abi: string, lang: string, string, boolean]>([
  ['', 'desktop.lab', '', '', '', 'arm-embedded-app', true],
  ['', 'DESKTOP.host-os.native', '', '', '', 'desktop-app', false],
  [' Desktop-App ', '', '', '', 'rust', 'desktop-app', true],
  ['arm-embedded-app', 'desktop.host-os.native', '', '', '', 'arm-embedded-app', false],
  ['', '', '', 'macos-arm64', '', 'desktop-app', true],
  ['', '', '', 'macos-arm64', 'kernel-module', 'bsp-driver-dts', true],
  ['', 'phytec.phyboard-am64x-alpha.linux', '', 'musl', 'go-api', 'backend-service', false],
  ['', '', 'backend-api-service', '', 'rust', 'backend-service', false],
  ['', '', '', '', 'unknown', 'desktop-app', true],
])('type %j, profile %j, template %j, abi %j, stack %j: %s, on the desktop %s', (...row) => {
  const [type, profile, template, abi, lang, projectType, desktop] = row;
  expect(_infer_project_type(type, profile, template, abi, lang)).toBe(projectType);
  expect(_is_desktop_target(profile, template, abi, lang, type)).toBe(desktop);
});
