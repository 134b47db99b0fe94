/*
 * Runs an HTTP endpoint on the loopback address where agent tools report what they do, and
 * prepares launches so that the tools report there. Preparing a launch registers its session with
 * a fresh token, puts the address and credentials into the environment and, for some tools,
 * extends the arguments. A posted body is matched to a registration by session id and token, then
 * read as an event and handed to that launch's callback. The endpoint has to be started first,
 * since a launch prepared without a port is not registered. Unregistering or disposing deletes the
 * launch's files and ends its token.
 */
import { randomUUID, timingSafeEqual } from 'node:crypto';
import { statSync } from 'node:fs';
import type { Server } from 'node:http';
import { delimiter, join } from 'node:path';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { AgentType } from '../../../shared/terminals/records';
import type { AgentHookEvent } from '../monitor/signals/hookEvent';
import { extractClaudeSettingsArg, withHooks } from './claudeSettings';
import { readHookEvent } from './hookEvents';
import { HookFiles, PI_EXTENSION } from './hookFiles';
import { createHookServer } from './hookServer';

export interface SessionLaunchInput {
  sessionId: string;
  agentType: AgentType;
  /** The user's own arguments for the agent tool. */
  customArgs?: string;
  /**
   * A relative path in the user's `--settings` is resolved against this folder.
   */
  cwd: string;
  /** Where to look for `node`, which runs the hook client. */
  mergedPath: string;
  onEvent: (event: AgentHookEvent) => void;
}

export interface SessionLaunch {
  /**
   * Replaces the user's arguments as a whole; just the trimmed original when nothing can be added.
   */
  customArgs: string;
  env: Record<string, string>;
}

interface HookRegistration {
  sessionId: string;
  token: string;
  agentType: AgentType;
  onEvent: (event: AgentHookEvent) => void;
  /**
   * Paths written for this launch, which unregisterSession deletes.
   */
  files: string[];
}

/** Lets the agent tools tell what they do, each launch under a secret of its own. */
export class AgentHookBridge {
  private readonly files: HookFiles;
  private readonly sessions = new Map<string, HookRegistration>();
  private server: Server | undefined;
  /**
   * 0 as long as nothing listens, and again after dispose.
   */
  private port = 0;
  /**
   * Shared by callers that come while the server starts; cleared on an error, so that a later call
   * tries again.
   */
  private starting: Promise<number> | undefined;
  private disposed = false;

  constructor(
    runtimeFolder: string,
    private readonly environment: NodeJS.ProcessEnv = process.env,
  ) {
    this.files = new HookFiles(runtimeFolder);
  }

  /** Resolves to the endpoint's port, or to 0 when there is none. */
  async ensureStarted(): Promise<number> {
    if (this.disposed || this.port) return this.port;
    this.starting ??= this.start();
    return this.starting;
  }

  getHookUrl(): string {
    return this.port ? `http://127.0.0.1:${this.port}/hook` : '';
  }

  /**
   * Goes by file names alone, so it also deletes files of sessions registered at the moment; call
   * it before the first launch.
   */
  removeLeftovers(): void {
    this.files.removeLeftovers();
  }

  /** Registers the session and answers what its agent must be started with to report to this endpoint. */
  prepareSessionLaunch(input: SessionLaunchInput): SessionLaunch {
    const { sessionId, agentType, onEvent } = input;
    const customArgs = input.customArgs?.trim() ?? '';
    const env = this.reportSwitch(agentType);
    // The id becomes part of quoted command lines, so one with a space or quote, such as `a b`,
    // gets no hooks.
    if (!this.port || agentType === 'shell' || !/^[\w.:-]+$/.test(sessionId)) return { customArgs, env };

    // Has to come before the new entry is set, because it deletes whatever is stored under this
    // id.
    this.unregisterSession(sessionId);
    this.files.ensureHelpersOnDisk();
    const registration = { sessionId, token: randomUUID(), agentType, onEvent, files: [] };
    this.sessions.set(sessionId, registration);
    env.KEST_HOOK_URL = this.getHookUrl();
    env.KEST_SESSION_ID = sessionId;
    env.KEST_HOOK_TOKEN = registration.token;
    // The map holds this same registration object, so files written while extending the arguments
    // are found again when the session ends.
    return { customArgs: this.extendArguments(registration, customArgs, input), env };
  }

  /** A file with the launch's token, for a command line that everybody can read. */
  writeTokenFile(sessionId: string): string | undefined {
    const registration = this.sessions.get(sessionId);
    return registration && this.writeFor(registration, 'token', 'txt', registration.token);
  }

  /** A script for a shell that cannot take the launch itself; it removes itself. */
  writeLaunchScript(text: string): string {
    return this.files.write(`launch-${randomUUID()}.sh`, text);
  }

  unregisterSession(sessionId: string): void {
    for (const file of this.sessions.get(sessionId)?.files ?? []) this.files.remove(file);
    this.sessions.delete(sessionId);
  }

  dispose(): void {
    // Set first, so that a listen still under way closes its server when it completes and leaves
    // the port at 0.
    this.disposed = true;
    for (const sessionId of [...this.sessions.keys()]) this.unregisterSession(sessionId);
    this.server?.close();
    this.server?.closeAllConnections();
    this.port = 0;
  }

  private start(): Promise<number> {
    this.files.ensureHelpersOnDisk();
    const server = createHookServer((body) => this.receive(body));
    return new Promise((resolve) => {
      // A failure resolves to 0 instead of rejecting: launches then go ahead without hooks.
      server.on('error', (error) => {
        console.error('[AgentHookBridge] Loopback hook server unavailable:', error.message);
        this.starting = undefined;
        resolve(0);
      });
      // Port 0 lets the system choose a free one.
      server.listen(0, '127.0.0.1', () => {
        const address = server.address();
        if (this.disposed) server.close();
        else if (address && typeof address === 'object') this.port = address.port;
        this.server = server;
        resolve(this.port);
      });
    });
  }

  /**
   * Drops what it cannot match without a word to the sender.
   */
  private receive(body: unknown): void {
    if (!isPlainObject(body)) return;
    const { sessionId, token } = body;
    const registration = typeof sessionId === 'string' ? this.sessions.get(sessionId) : undefined;
    if (!registration || typeof token !== 'string' || !isSameSecret(token, registration.token)) return;
    // Takes session and agent type from the registration, not from what the body claims.
    const event = readHookEvent(registration, body);
    if (event) registration.onEvent(event);
  }

  /**
   * A value the user has set wins; an empty one counts as unset.
   */
  private reportSwitch(agentType: AgentType): Record<string, string> {
    if (agentType === 'agy') return { AGY_CLI_OSC7501: this.environment.AGY_CLI_OSC7501 || 'on' };
    if (agentType === 'pi') return { PI_PROGRAM_STATUS: this.environment.PI_PROGRAM_STATUS || '1' };
    return {};
  }

  private extendArguments(
    registration: HookRegistration,
    args: string,
    { cwd, mergedPath }: SessionLaunchInput,
  ): string {
    const { agentType } = registration;
    const program = [resolveNodeExecutable(mergedPath) ?? 'node', this.files.hookClient].map(forwardSlash);
    // The token is left out, since other users may be able to read a command line; the client
    // takes it from KEST_HOOK_TOKEN.
    const options = [
      `--url=${this.getHookUrl()}`,
      `--session=${registration.sessionId}`,
      `--agent=${agentType}`,
    ];
    switch (agentType) {
      case 'pi': {
        if (args.includes(PI_EXTENSION)) return args;
        return appended(args, `--extension "${forwardSlash(this.files.piExtension)}"`);
      }
      case 'codex': {
        // Codex takes one notify, so the user's own stays. The paths end up in single quotes
        // inside a double-quoted argument, where `'` would end the word and a shell would expand
        // `$`.
        if (/\bnotify\s*=/.test(args) || program.some((path) => /['$]/.test(path))) return args;
        // Handed on so that the hook client can find the notify in that profile's settings file,
        // which this argument overrides.
        const profile = CODEX_PROFILE.exec(args)?.[1] ?? '';
        const words = [...program, ...options, `--profile=${profile}`, '--event=Stop'].map(
          (word) => `'${word}'`,
        );
        return appended(args, `-c "notify=[${words.join(', ')}]"${plainShellFor(args)}`);
      }
      case 'claude': {
        const own = extractClaudeSettingsArg(args, cwd);
        if (!own) return args;
        const settings = withHooks(own.settings, (event) =>
          [...program, ...options, `--event=${event}`].map((word) => `"${word}"`).join(' '),
        );
        // If the file cannot be written, the untouched arguments go back, still with the user's
        // own `--settings`.
        const file = this.writeFor(registration, 'claude', 'json', JSON.stringify(settings));
        return file ? appended(own.args, `--settings "${forwardSlash(file)}"`) : args;
      }
      default:
        return args;
    }
  }

  /** Writes a file that goes with the registration. */
  private writeFor(registration: HookRegistration, kind: string, ending: string, text: string) {
    const { sessionId, token, files } = registration;
    // Session `a:b.1` gives `claude-a_b_1-`, eight characters of the token and `.json`. Kind and
    // ending must fit the LAUNCH_FILE pattern of HookFiles, or removeLeftovers will miss the file.
    const name = `${kind}-${sessionId.replace(/[^\w-]/g, '_')}-${token.slice(0, 8)}.${ending}`;
    try {
      const path = this.files.write(name, text);
      files.push(path);
      return path;
    } catch (error) {
      console.error(`[AgentHookBridge] Could not write ${name}:`, error);
      return undefined;
    }
  }
}

/**
 * Finds `work` in `-p work`, `--profile=work` and `--profile "work"`.
 */
const CODEX_PROFILE = /(?:^|\s)(?:-p|--profile)[\s=]+["']?([\w-]+)/;

/** Else Codex runs commands in a login shell, for which Debian begins PATH anew, without the terminal's own tools. */
function plainShellFor(args: string): string {
  const isOwn = process.platform !== 'linux' || args.includes('allow_login_shell');
  return isOwn ? '' : ' -c allow_login_shell=false';
}

function isSameSecret(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  // timingSafeEqual throws on buffers of different length, so the lengths are compared first.
  return a.length === b.length && timingSafeEqual(a, b);
}

const forwardSlash = (path: string) => path.replaceAll('\\', '/');
const appended = (args: string, more: string) => (args ? `${args} ${more}` : more);

const NAMES = process.platform === 'win32' ? ['node.exe', 'node.cmd', 'node'] : ['node'];

function resolveNodeExecutable(path: string): string | undefined {
  const folders = (path || process.env.PATH || '').split(delimiter).map((folder) => folder.trim());
  // An earlier folder wins over a preferred name in a later one. Empty entries are dropped, as
  // joining them would search the current directory.
  return folders
    .filter(Boolean)
    .flatMap((folder) => NAMES.map((name) => join(folder, name)))
    .find(isFile);
}

function isFile(path: string): boolean {
  // statSync throws for a missing path, which simply counts as no file.
  try {
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
