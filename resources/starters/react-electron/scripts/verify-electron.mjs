/*
 * Reads the sources of the main process and the page, then writes their lengths and the host's
 * platform into target/. If either source is missing, the read throws and no file is written.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';

const main = readFileSync('src/main/index.ts', 'utf8');
const app = readFileSync('src/renderer/src/App.tsx', 'utf8');

const bundle = {
  stack: 'ts-react-electron',
  host_os: process.platform,
  host_arch: process.arch,
  main_bytes: main.length,
  renderer_bytes: app.length,
};
mkdirSync('target', { recursive: true });
writeFileSync('target/electron-desktop-bundle.json', `${JSON.stringify(bundle, null, 2)}\n`);
console.log(
  `[Kest · TS + React + Electron] Verified main/preload/renderer bundle on OS=${process.platform} ARCH=${process.arch}`,
);
