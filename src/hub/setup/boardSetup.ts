import { atom } from 'jotai';
import type { BootStatus, SetupStatus, Toolchains } from '../../shared/answers/board';
import { say } from '../../shared/language';
import type { Page } from '../page/page';
import { activeProjectAtom } from '../page/state';
import { connectedPorts } from './boardReach';

/** What is known of the three steps; a step that has not been checked is missing. */
export const setupAtom = atom<Partial<SetupStatus>>({});
export const bootAtom = atom<BootStatus | { error: string } | null>(null);

/** How a press ended: a text for its line, and whether it failed. */
export interface Outcome {
  ok: boolean;
  text: string;
}

const succeeded = (text: string): Outcome => ({ ok: true, text });
const failed = (text: string): Outcome => ({ ok: false, text });

/** Checks the board's wiring and the tools for it, and brings both in order. */
export class BoardSetup {
  constructor(private readonly page: Page) {}

  async check(): Promise<Outcome> {
    const { step1_connection: before, step2_toolchain: tools } = this.page.store.get(setupAtom);
    // Only another build can tell whether one that failed would pass now.
    const compile = tools && Object.values(tools.languages).some(({ build_error }) => build_error) ? 1 : '';
    const [status] = await Promise.all([
      this.page.backend('GET /api/setup/status', { compile }),
      this.readBootStatus(),
      this.page.readConnection(),
    ]);
    // The status and the toolchains' answer carry an `ok` only when the request has failed.
    if (status.ok === false) return failed(status.error);
    this.page.store.set(setupAtom, status);
    const changed = before ? changedPorts(before, status.step1_connection) : [];
    return succeeded(
      changed.length > 0
        ? say('Wiring change detected: {p0}', { p0: changed.join(', ') })
        : say('Connection and hardware compatibility status updated.'),
    );
  }

  async identify(): Promise<Outcome> {
    const answer = await this.page.backend('POST /api/setup/identify');
    return answer.ok
      ? succeeded(say('RGB LED identification completed and state restored.'))
      : failed(say('LED identification failed: {error}', { error: answer.output ?? answer.error }));
  }

  async setUpToolchains(lang: string): Promise<Outcome> {
    const answer = await this.page.backend('POST /api/setup/toolchain', { lang });
    if (answer.ok === false) return failed(answer.error);
    this.page.store.set(setupAtom, (known) => ({ ...known, step2_toolchain: answer }));
    const names = unreadyToolchains(answer, lang).join(', ');
    if (names) return failed(say('Not ready to build for the board: {names}', { names }));
    return succeeded(
      say('Local cross-compilation (Rust / Go / C / C++) and ARM64 binary verification completed.'),
    );
  }

  /** Writes the harness into the active project or, without one, into the folder that this service works in. */
  async injectHarness(): Promise<Outcome> {
    const project = this.page.store.get(activeProjectAtom);
    if (project) {
      const answer = await this.page.backend('POST /api/projects/sync-skill', { id: project.id });
      this.page.adopt(answer);
      return answer.ok
        ? succeeded(say('Injected skills and harness: {files}', { files: project.path }))
        : failed(answer.error);
    }
    const answer = await this.page.backend('POST /api/setup/inject');
    return answer.ok
      ? succeeded(say('Injected skills and harness: {files}', { files: answer.injected_files.join(', ') }))
      : failed(answer.error);
  }

  /** All three steps in their order; the badges follow as each one ends. */
  async runAll(lang: string): Promise<Outcome> {
    const checked = await this.check();
    if (!checked.ok) return checked;
    await this.setUpToolchains(lang);
    // An installed application is no project to inject into: its own files then decide the step.
    if (this.page.store.get(activeProjectAtom)) await this.injectHarness();
    else await this.page.backend('POST /api/setup/inject');
    const last = await this.page.backend('GET /api/setup/status');
    // This look builds nothing: a test build that has just failed must not turn into a pass.
    if (last.ok !== false) {
      this.page.store.set(setupAtom, ({ step2_toolchain }) => ({ ...last, step2_toolchain }));
    }
    const { step1_connection, step2_toolchain, step3_skill_harness } = this.page.store.get(setupAtom);
    const hasPassed = step1_connection?.ready && step2_toolchain?.ready && step3_skill_harness?.ready;
    return hasPassed
      ? succeeded(say('All 3 setup steps passed. Ready for Vibe Coding.'))
      : failed(say('Setup completed. Review the failed checks above.'));
  }

  async readBootStatus(): Promise<void> {
    const answer = await this.page.backend('GET /api/setup/boot-status');
    this.page.store.set(bootAtom, answer.ok ? answer : { error: answer.error });
  }

  async backUpBootImages(): Promise<Outcome> {
    const answer = await this.page.backend('POST /api/setup/boot-backup');
    await this.readBootStatus();
    return answer.ok
      ? succeeded(say('Bootloader and kernel golden backups completed.'))
      : failed(say('Backup failed: {error}', { error: answer.error }));
  }

  /** Puts saved images back: one component, or a group of them. */
  async redeploy(component: string): Promise<Outcome> {
    const answer = await this.page.backend('POST /api/setup/boot-deploy', { component });
    await this.readBootStatus();
    if (!answer.ok) return failed(say('Deployment failed: {p0}', { p0: answer.error }));
    const count = { p0: answer.deployed.length };
    if (component === 'bootloader') {
      return succeeded(say('Atomically re-deployed and SHA-256 verified bootloader ({p0} files).', count));
    }
    if (component === 'kernel-all') {
      return succeeded(
        say('Re-deployed and SHA-256 verified Linux kernel and device tree ({p0} files).', count),
      );
    }
    return succeeded(say('Re-deployed {p0} and verified SHA-256.', { p0: component }));
  }

  async deployImage(component: string, file: string): Promise<Outcome> {
    if (!file.trim()) return failed(say('Enter a local image path first.'));
    const answer = await this.page.backend('POST /api/setup/boot-deploy', { component, file: file.trim() });
    await this.readBootStatus();
    if (!answer.ok) {
      return failed(
        say('Recovery guard blocked deployment or deployment failed: {p0}', { p0: answer.error }),
      );
    }
    const digest = answer.deployed[0]?.sha256.slice(0, 12) ?? '';
    return succeeded(say('Custom {p0} deployed. SHA-256: {p1}…', { p0: component, p1: digest }));
  }
}

function unreadyToolchains({ languages }: Toolchains, lang: string): string[] {
  const toolchains = [
    { name: 'Rust', covers: ['rust'], ready: languages.rust.ready },
    { name: 'Go', covers: ['go'], ready: languages.go.ready },
    { name: 'C / C++', covers: ['c', 'cpp'], ready: languages.c_cpp.ready },
  ];
  return toolchains
    .filter(({ covers, ready }) => !ready && ['all', ...covers].includes(lang))
    .map(({ name }) => name);
}

type Wiring = SetupStatus['step1_connection'];

function changedPorts(before: Wiring, now: Wiring): string[] {
  const ports = (wiring: Wiring) => [
    ...connectedPorts(wiring),
    ...(wiring.ethernet_ssh.connected ? ['ETH2'] : []),
  ];
  const [old, present] = [ports(before), ports(now)];
  return [...old.filter((port) => !present.includes(port)), ...present.filter((port) => !old.includes(port))];
}
