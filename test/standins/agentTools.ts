import { chmodSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const PROGRAM = fileURLToPath(new URL('agent/agent.mjs', import.meta.url));

/** Puts stand-ins for the coding agents into a folder, under the names that the terminals look for. */
export function installAgentTools(folder: string): void {
  mkdirSync(folder, { recursive: true });
  for (const tool of ['claude', 'codex', 'pi', 'agy']) {
    const path = join(folder, tool);
    writeFileSync(path, `#!/bin/sh\nexec '${process.execPath}' '${PROGRAM}' ${tool} "$@"\n`);
    chmodSync(path, 0o755);
  }
}
