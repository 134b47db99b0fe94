/*
 * Checks the rules about stacks from the offer to the first files: what a profile offers, which
 * choices are refused, how a choice is built and what is written into a project. Most cases are
 * rows of a table, and texts are compared after conversion to strings. The lookup of programs is
 * replaced by a fixed answer, so the results do not depend on what is installed, while the last
 * test works with real folders and the real starters.
 */
import { existsSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { LABELS } from '../../../shared/projects/stackLabels';
import type { HardwareProfileEntry } from '../../catalog/records';
import { projectTree } from '../../paths/projectTree.fixture';
import { STACK_EXEC_MODES } from '../rules/stacks';
import { buildSpec } from './buildSpec';
import { scaffold } from './scaffold';
import { catalog } from './stackCatalog';
import { validate } from './validate';

/**
 * Resolved from the place of this module, so the tests can be started from any folder.
 */
const STARTERS = fileURLToPath(new URL('../../../../resources/starters', import.meta.url));

test('every stack has a name', () => {
  // Fails both ways: for a name without an execution mode and for a mode without a name.
  expect(Object.keys(LABELS).sort()).toEqual(Object.keys(STACK_EXEC_MODES).sort());
});

/**
 * Headless, so no "hmi" group is expected, and without stated runtimes, so both services stay
 * pending.
 */
const REFERENCE: HardwareProfileEntry = { id: 'phytec.phyboard-am64x-alpha.linux', headless: true };
const NODE_PENDING = 'TypeScript + Node.js API: verify node version and available resources';
const PYTHON_PENDING = 'Python API: verify python3 version and available resources';
const unverified = (...names: string[]) =>
  names.map((name) => `${name}: board ABI and toolchain verification pending`);

// In the panel's row, Node.js needs 512 of the 256 MB there are, and the disk is not stated at
// all, so both resources are named although the runtime is present. Python needs exactly 256 and
// passes, because the minimum itself is enough.
test.each<[string, HardwareProfileEntry, unknown, object, string[]]>([
  [
    'the reference board',
    REFERENCE,
    { go: {}, rust: {} },
    {
      'backend-service': { service: ['rust', 'go', 'rust-api', 'go-api'] },
      'arm-embedded-app': { cli: ['rust', 'go'], web: ['rust', 'go'] },
      'bsp-driver-dts': { bsp: ['dts-overlay', 'kernel-module'] },
    },
    [NODE_PENDING, PYTHON_PENDING, ...unverified('C', 'C++')],
  ],
  [
    'a panel with a runtime, but too little memory for the other',
    {
      id: 'panel',
      headless: false,
      stack_capabilities: {
        native: ['c'],
        hmi: ['arm-lvgl'],
        runtimes: { node: true, python3: true },
        available: { ram_mb: 256 },
        service_requirements: { 'ts-node-api': { ram_mb: 512, disk_mb: 1 }, 'python-api': { ram_mb: 256 } },
      },
    },
    undefined,
    {
      'backend-service': { service: ['c', 'python-api'] },
      'arm-embedded-app': { cli: ['c'], web: ['c', 'python-api'], hmi: ['arm-lvgl'] },
      'bsp-driver-dts': { bsp: ['dts-overlay', 'kernel-module'] },
    },
    [
      'Resource verification required for TypeScript + Node.js API: ram_mb, disk_mb',
      ...unverified('Rust', 'Go', 'C++'),
    ],
  ],
  [
    'a computer with cargo and node',
    { id: 'desktop.host-os.native', is_desktop: true },
    undefined,
    {
      'backend-service': { service: ['rust', 'ts-node-api', 'rust-api'] },
      'desktop-app': {
        cli: ['rust', 'go', 'c', 'cpp', 'ts-node-cli'],
        'desktop-ui': ['ts-react-web', 'ts-react-electron', 'rust-tauri', 'rust-egui', 'python-desktop'],
      },
    },
    [PYTHON_PENDING],
  ],
])('%s offers its stacks', (_, profile, toolchains, groups, pending) => {
  // Because only these two count as installed, the computer's services lack Go and C, and Python
  // stays pending.
  const result = catalog(profile, toolchains, (program) => ['cargo', 'node'].includes(program));
  expect(result.groups).toEqual(groups);
  // The order counts too: obstacles of services come before unverified native stacks.
  expect(result.pending.map(String)).toEqual(pending);
});

const CHOICES = { web: ['go'], cli: ['rust'] };

// The name "constructor" exists on every plain object by inheritance and must not pass for an
// offered style. An unknown stack is accepted before the frontend is looked at, and a request of
// one space counts as no description.
test.each<[unknown, string, string | null]>([
  [null, 'go', 'Select an application style supported by this target.'],
  [{ surface: 'constructor' }, 'go', 'Select an application style supported by this target.'],
  [{ surface: 'web' }, 'unknown', null],
  [{ surface: 'web' }, 'rust', 'This tech stack is not listed as available for this target.'],
  [{ surface: 'web' }, 'go', 'Select a browser frontend.'],
  [{ surface: 'web', frontend: 'react', request: ' ' }, 'custom', 'Describe the tech stack you want to use.'],
  [{ surface: 'web', frontend: 'custom' }, 'go', 'Describe the tech stack you want to use.'],
  [{ surface: 'web', frontend: 'custom', frontend_request: 'Vue' }, 'go', null],
  [{ surface: 'cli' }, 'rust', null],
])('the choice %j for %s: %j', (config, lang, error) => {
  expect(validate(config, lang, CHOICES)?.toString() ?? null).toBe(error);
});

// A custom frontend outweighs even a stack with a fixed command. For Go with React, the page is
// built first, and the environment stands directly before "go build", so it does not apply to npm.
test.each<[object, string, [string, string] | null]>([
  [{ frontend: 'custom' }, 'ts-node-cli', ['', '']],
  [{ surface: 'cli' }, 'rust', null],
  [{ surface: 'web' }, 'rust', ['', '']],
  [
    { surface: 'web', frontend: 'react' },
    'go',
    [
      'npm install --no-audit --no-fund && npm run build && CGO_ENABLED=0 GOOS=linux GOARCH=arm64 go build ' +
        '-o target/device-console .',
      'target/device-console',
    ],
  ],
])('%j with %s is built by %j', (config, lang, spec) => {
  expect(buildSpec(config, lang)).toEqual(spec);
});

test('starters fill what is missing and touch nothing else', async () => {
  const folder = projectTree({ 'main.go': 'mine' });
  // The second run meets the files of the first one and must neither fail nor change them.
  for (let run = 0; run < 2; run += 1) {
    await scaffold(folder, { surface: 'web', frontend: 'react' }, 'go', STARTERS);
  }
  expect(readFileSync(join(folder, 'main.go'), 'utf8')).toBe('mine');
  expect(readFileSync(join(folder, 'go.mod'), 'utf8')).toContain('go 1.20');
  expect(readFileSync(join(folder, 'public/index.html'), 'utf8')).toContain('<div id="root"></div>');
  expect(existsSync(join(folder, 'app.tsx'))).toBe(true);

  // Here "public" leads out of the project. C has no starters to copy, so the page is the one file
  // that could end up in the other folder.
  const elsewhere = projectTree({});
  const linked = projectTree({});
  symlinkSync(elsewhere, join(linked, 'public'));
  await scaffold(linked, { surface: 'web', frontend: 'static' }, 'c', STARTERS);
  expect(existsSync(join(elsewhere, 'index.html'))).toBe(false);
});
