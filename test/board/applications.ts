import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect } from 'vitest';
import { app_deploy, type DeployItem, type DeployRequest } from '../../src/backend/board/apps/deploy';
import { setRepoRoot } from '../../src/backend/context';
import type { JsonObject } from '../../src/shared/settings/records';
import { BoardBox } from './box/boardBox.mjs';
import { writeServiceProject } from './box/sampleProject.mjs';

/** A new board and an empty project for each test of a file. */
export function boardAndProjectForEachTest(disks?: Record<string, string>): Bench {
  const bench = new Bench();
  beforeEach(() => bench.setUp(disks));
  afterEach(() => bench.tearDown());
  return bench;
}

class Bench {
  box!: BoardBox;
  project = '';

  async setUp(disks?: Record<string, string>): Promise<void> {
    this.project = mkdtempSync('/run/desk/project-');
    // Without the board agent's sources no deploy builds it, and this one stays.
    setRepoRoot(this.project);
    this.box = await BoardBox.start({ disks, oneLogin: true });
    this.box.write('/usr/local/bin/ipc-board-agent', '#!/bin/sh\necho "$*" >> /root/agent.log\n', 0o755);
  }

  async tearDown(): Promise<void> {
    await this.box.dispose();
    rmSync(this.project, { recursive: true });
  }

  /** Deploys a version of the sample service. */
  deployService(version: number, changes: JsonObject = {}, request: DeployRequest = {}): Promise<DeployItem> {
    writeServiceProject(this.project, version, changes);
    return this.deploy(request);
  }

  /** Deploys a shell script under the service's id, as a one-shot unless told otherwise. */
  deployScript(text: string, changes: JsonObject = {}): Promise<DeployItem> {
    writeServiceProject(this.project, 1, {
      mode: 'oneshot',
      args: [],
      configs: [],
      health_check: {},
      ...changes,
    });
    writeFileSync(join(this.project, 'program'), `#!/bin/sh\n${text}\n`);
    return this.deploy();
  }

  async deploy(request: DeployRequest = {}): Promise<DeployItem> {
    const answer = await app_deploy({ project_dir: this.project, ...request });
    const item = 'results' in answer ? answer.results[0] : undefined;
    return item ?? expect.unreachable(String(answer.error));
  }

  registered(): JsonObject[] {
    return JSON.parse(this.box.read('/var/lib/brenvik/registry.json')).applications;
  }

  wasMadeSafe(): boolean {
    return (
      this.box.has('/root/agent.log') && this.box.read('/root/agent.log').includes('actuate --safe-state')
    );
  }

  /** Starts a process on the board that is none of the link's business, and answers its pid. */
  startStranger(command = 'sleep 600'): string {
    return this.box.run(`nohup ${command} >/dev/null 2>&1 </dev/null & echo $!`);
  }

  /** What runs on the board besides its server, the shell that asks, and `timeout`, which outlives what it limits. */
  processes(): string[] {
    const script = `for process in /proc/[0-9]*; do
  words=$(tr '\\000' ' ' 2>/dev/null < $process/cmdline)
  case "$words" in '' | *sshd* | 'timeout '* | *'for process in'*) ;; *) echo "\${process#/proc/} $words" ;; esac
done`;
    return this.box.run(script).split(/ *\n/).filter(Boolean);
  }

  isAlive(pid: unknown): boolean {
    return this.box.run(`kill -0 ${pid} 2>/dev/null && echo yes; true`) === 'yes';
  }
}
