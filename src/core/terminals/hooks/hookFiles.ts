import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import hookClient from './hookClient?script';
import piExtension from './piExtension?script';

export const PI_EXTENSION = 'kest-pi-extension.mjs';
const HOOK_CLIENT = 'kest-hook-client.cjs';

const HELPERS = {
  [HOOK_CLIENT]: `${hookClient}\nscript.runHookClient(require('node:http'), process);\n`,
  [PI_EXTENSION]: `import * as http from 'node:http';\n${piExtension}\nexport default (pi) => script.reportLifecycle(http, pi);\n`,
};

/** Files of one launch: they hold secrets, or what the user asked an agent to do. */
const LAUNCH_FILE = /^(?:claude|token|launch)-.*\.(?:json|txt|sh)$/;

/** The private folder with the files that agent tools and shells read when an agent is launched. */
export class HookFiles {
  readonly hookClient: string;
  readonly piExtension: string;
  private helpersWritten = false;

  constructor(private readonly folder: string) {
    this.hookClient = join(folder, HOOK_CLIENT);
    this.piExtension = join(folder, PI_EXTENSION);
  }

  ensureHelpersOnDisk(): void {
    if (this.helpersWritten && existsSync(this.hookClient) && existsSync(this.piExtension)) return;
    try {
      for (const [name, text] of Object.entries(HELPERS)) this.write(name, text);
      this.helpersWritten = true;
    } catch (error) {
      console.error('[AgentHookBridge] Failed to write hook helper scripts:', error);
    }
  }

  /** Answers the path. */
  write(name: string, text: string): string {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const path = join(this.folder, name);
    writeFileSync(path, text, { mode: 0o600 });
    return path;
  }

  remove(path: string): void {
    rmSync(path, { force: true });
  }

  /** A run that crashed leaves files behind, perhaps with the user's own keys. */
  removeLeftovers(): void {
    if (!existsSync(this.folder)) return;
    for (const name of readdirSync(this.folder)) {
      if (LAUNCH_FILE.test(name)) this.remove(join(this.folder, name));
    }
  }
}
