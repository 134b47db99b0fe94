/*
 * Looks up the agents' programs on a search path that is put together for each call, asks them for
 * their versions, and has npm install those that have a package. Detection and installation take
 * the path and working folder from the same place. An installation ends with a new detection, so
 * success means that the command can be found, not just that npm exited with 0. Installations into
 * the tools folder wait for each other in turns shared by the instance; global ones do not wait.
 */
import { appendFile, mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { whichSync } from '../../../node/process/which';
import { readIfThere } from '../../../node/readIfThere';
import {
  AGENT_META,
  type AgentDetection,
  type AgentEnvironment,
  type AgentInstallProgress,
  type AgentInstallRequest,
  type AgentInstallResult,
  type AgentMeta,
  ALLOWED_SCRIPTS,
  agentMetaOf,
} from '../../../shared/agents/agentTools';
import { SUPPORTED_CODING_AGENTS } from '../../../shared/agents/profiles';
import { errorText } from '../../../shared/errorText';
import { Turns } from '../../../shared/turns';
import { basePath, type KestTools, kestTools } from './launchPath';
import { ensureBundledPiShim, NODE_FOR_PI } from './piShim';
import { type NpmRun, runNpm } from './runNpm';
import { readCommandVersion, type ToolPlace } from './runTool';

export const PLATFORM = `${process.platform}/${process.arch}`;

/** Finds the agents' command-line tools where a terminal would, and installs those that npm has. */
export class AgentEnvironmentManager {
  readonly #tools: KestTools;
  readonly #turns = new Turns();

  constructor(
    private readonly appRoot: string,
    private readonly userDataDir: string,
  ) {
    this.#tools = kestTools(userDataDir);
    ensureBundledPiShim(appRoot, this.#tools.bundled);
  }

  async detectAgents(): Promise<AgentEnvironment> {
    // Repeated here because the shim may have been removed since the constructor wrote it. It must
    // come before the searches below, which would otherwise miss it.
    ensureBundledPiShim(this.appRoot, this.#tools.bundled);
    const place = this.#place();
    const [node, npm] = ['node', 'npm'].map((command) => whichSync(command, place.searchPath));
    // A program that was not found needs no check here: its version is then undefined, and nothing
    // is started.
    const [nodeVersion, npmVersion, agents] = await Promise.all([
      readCommandVersion(node, place),
      readCommandVersion(npm, place),
      Promise.all(SUPPORTED_CODING_AGENTS.map((id) => this.#detect(AGENT_META[id], place, !!npm))),
    ]);
    return {
      platform: PLATFORM,
      nodeInstalled: !!node,
      nodeVersion,
      npmInstalled: !!npm,
      npmVersion,
      agents,
      checkedAt: Date.now(),
    };
  }

  async installAgent(
    { agent, scope, approvedByUser }: AgentInstallRequest,
    onProgress: (progress: AgentInstallProgress) => void = () => {},
  ): Promise<AgentInstallResult> {
    const meta = agentMetaOf(agent);
    if (!meta)
      return { ok: false, agent, command: '', exitCode: 1, output: '', error: `Unsupported agent: ${agent}` };
    const { name, npmPackage, installCommand, docsUrl } = meta;
    const refuse = (error: string) => ({
      ok: false,
      agent,
      command: installCommand,
      exitCode: null,
      output: '',
      error,
    });
    // Compared with `true` itself, so that a string such as "true" in a request parsed from JSON
    // does not pass.
    if (approvedByUser !== true)
      return refuse(`Explicit user permission is required before installing ${name}.`);
    if (!npmPackage)
      return refuse(
        `${name} cannot be installed automatically via npm. Follow the official guide: ${docsUrl}`,
      );
    const place = this.#place();
    const npm = whichSync('npm', place.searchPath);
    if (!npm) return refuse('npm was not found on PATH. Install Node.js (with npm) first, then retry.');

    const command = scope === 'global' ? installCommand : this.#managedInstallCommand(npmPackage);
    const report = (stream: AgentInstallProgress['stream'], chunk: string) =>
      onProgress({ agent, stream, chunk });
    // In the tools folder this is called only when the turn has come, so `Running:` is not
    // reported while another installation is still at work.
    const install = (...args: string[]) => {
      report('status', `Running: ${command}\n`);
      return runNpm([npm, ...args], place, report);
    };
    const run = await (scope === 'global'
      ? install(...installCommand.split(' ').slice(1))
      : this.#inToolsFolder((...where) => install('install', ...where, npmPackage)));
    // Done after a failed run too, so that the answer carries the current state either way.
    const environment = await this.detectAgents();
    const error = faultOf(run, meta, environment);
    return { ok: !error, agent, command, exitCode: run.exitCode, output: run.output, error, environment };
  }

  /** One at a time: two installations into one folder would each write its list of packages without the other's. */
  #inToolsFolder(install: (...where: string[]) => Promise<NpmRun>): Promise<NpmRun> {
    const { folder } = this.#tools;
    return this.#turns
      .take(folder, async () => {
        // The folder must exist before `.npmrc` can be appended to. A failure here reaches the
        // caller as `startFailure`, not as a rejection.
        await mkdir(folder, { recursive: true });
        // If the file cannot be read or written, the installation still goes on, without the added
        // setting.
        await allowScripts(join(folder, '.npmrc')).catch(() => {});
        return install('--prefix', folder, '--no-audit', '--no-fund');
      })
      .catch((error) => ({ exitCode: null, output: '', startFailure: errorText(error) }));
  }

  async #detect(
    { npmPackage, ...meta }: AgentMeta,
    place: ToolPlace,
    hasNpm: boolean,
  ): Promise<AgentDetection> {
    const path = whichSync(meta.command, place.searchPath);
    const source = this.#sourceOf(path);
    const version = await readCommandVersion(path, place);
    // On an older Node.js the `pi` that came along answers with an error.
    if (source === 'bundled' && version && !/^\d/.test(version)) {
      return { ...meta, installed: false, source: 'missing', canAutoInstall: false, needsNode: NODE_FOR_PI };
    }
    // `installed` rests on the path alone: a program that fails to tell its version still counts,
    // with `version` undefined.
    return {
      ...meta,
      installed: path !== undefined,
      source,
      path,
      version,
      canAutoInstall: npmPackage !== undefined && hasNpm,
      managedInstallCommand: npmPackage && this.#managedInstallCommand(npmPackage),
    };
  }

  #sourceOf(path: string | undefined): AgentDetection['source'] {
    if (!path) return 'missing';
    // The search path begins with the bundled folder, then the managed one, so a copy in either is
    // found before the user's own.
    if (dirname(path) === this.#tools.bundled) return 'bundled';
    return dirname(path) === this.#tools.managed ? 'managed' : 'system';
  }

  #managedInstallCommand(npmPackage: string): string {
    // For display only. The flags have to match those that `#inToolsFolder` passes; the quotes are
    // for a folder with spaces in its name.
    return `npm install --prefix "${this.#tools.folder}" --no-audit --no-fund ${npmPackage}`;
  }

  #place(): ToolPlace {
    const { userDataDir, appRoot } = this;
    return { searchPath: basePath({ userDataDir, appRoot }), cwd: userDataDir };
  }
}

/** Whatever somebody else has written there stays. */
async function allowScripts(npmrc: string): Promise<void> {
  // The leading line break keeps the setting off a last line that has no end of its own. The check
  // keeps later installations from adding it again.
  if (!readIfThere(npmrc)?.includes(ALLOWED_SCRIPTS)) await appendFile(npmrc, `\n${ALLOWED_SCRIPTS}\n`);
}

/**
 * Undefined means success. `startFailure` is asked first because its exit code is null, which
 * would otherwise be reported as `unknown`.
 */
function faultOf(
  { exitCode, startFailure }: NpmRun,
  meta: AgentMeta,
  { agents }: AgentEnvironment,
): string | undefined {
  if (startFailure) return startFailure;
  if (exitCode !== 0) return `Install exited with code ${exitCode ?? 'unknown'}.`;
  if (agents.some(({ id, installed }) => id === meta.id && installed)) return undefined;
  return `Install finished, but \`${meta.command}\` is still not found in PATH.`;
}
