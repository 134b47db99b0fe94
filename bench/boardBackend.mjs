// The built backend on a desk, with one project whose service goes to the board in a box.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const program = fileURLToPath(new URL('../dist/backend/setup_project.js', import.meta.url));

export class BoardBackend {
  data = mkdtempSync('/run/desk/data-');
  project = join(this.data, 'app');

  /** `root` is its resources root; in an empty one there is no board agent to build. */
  constructor(root = this.data) {
    this.root = root;
    const project = { id: 'app', name: 'App', path: this.project, lang: 'c', imported_existing: true };
    const projects = [{ ...project, project_type: 'arm-embedded-app', skip_docs: true, skip_skill: true }];
    writeFileSync(join(this.data, 'studio-state.json'), JSON.stringify({ projects }));
  }

  async start() {
    this.child = spawn(process.execPath, [program, '--serve', '--port', '0'], {
      env: { ...process.env, KEST_REPO_ROOT: this.root, KEST_DATA_DIR: this.data },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const [line] = await once(this.child.stdout, 'data');
    [this.address] = String(line).match(/http\S+/);
    return this;
  }

  async kill() {
    if (this.child.kill('SIGKILL')) await once(this.child, 'exit');
  }

  async ask(route, body) {
    const options = body && { method: 'POST', body: JSON.stringify(body) };
    return (await fetch(new URL(route, this.address), options)).json();
  }

  /** What the hub's button does. */
  async deploy() {
    const answer = await this.ask('/api/projects/build-deploy', { id: 'app' });
    return answer.build_deploy ?? answer;
  }
}
