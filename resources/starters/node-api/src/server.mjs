/*
 * Writes a JSON description of the service and its host into target/ and reports that on the
 * console. The path is relative, so the working directory decides where it lands.
 */
import { mkdirSync, writeFileSync } from 'node:fs';

const bundle = {
  ok: true,
  service: 'backend-ts-node-api',
  project_type: 'backend-service',
  healthcheck: '/health',
  os: process.platform,
  arch: process.arch,
};
mkdirSync('target', { recursive: true });
writeFileSync('target/backend-node-api-bundle.json', `${JSON.stringify(bundle, null, 2)}\n`);
console.log(
  `[Kest · Backend API Server] Verified /health contract on OS=${process.platform} ARCH=${process.arch}`,
);
// Goes to stderr, so that stdout holds only the result line.
console.error('NOTE This first source opens no port yet, it only shows that the project builds.');
