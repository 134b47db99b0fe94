/*
 * Turns a request for a terminal into everything needed to start it: shell, arguments, folder,
 * environment and the command of an agent. There are two ways in. The first, prepare, is for a new
 * terminal and can put variables into its environment; the second, prepareTyped, is for a live
 * one, where all has to fit into keys that are typed. Both set up the hooks before they build the
 * command, because the hooks may change the arguments. Nothing is started here, and the launcher
 * keeps no state besides its parts.
 */
import { randomUUID } from 'node:crypto';
import { statSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter } from 'node:path';
import type { Settings } from '../../../shared/settings/records';
import type { AgentType, PtyCreateRequest } from '../../../shared/terminals/records';
import { basePath, terminalPath } from '../../models/agentTools/launchPath';
import type { KestCliBridge } from '../companion/kestCliBridge';
import type { AgentHookBridge, SessionLaunch } from '../hooks/agentHookBridge';
import type { TerminalModels } from '../modelGateway';
import type { AgentHookEvent } from '../monitor/signals/hookEvent';
import type { PseudoTerminalOptions, TerminalSize } from '../process/pseudoTerminal';
import { canContinueClaude } from '../replies/claudeConversations';
import type { PtySession } from '../session/ptySession';
import { agentProgram, buildAgentCommand, explicitModel, modelArgs } from './agentCommand';
import { launchEnvironment } from './environment';
import { agentStart, IN_MULTIPLEXER, plainStart, powerShellStart, typedLaunch } from './launchText';
import { findLoginShell, findTypedShell } from './loginShell';
import type { OwnConversations } from './ownConversations';
import { programStart } from './windowsProgram';

export interface LauncherParts {
  userDataDir: string;
  hooks: AgentHookBridge;
  companion: KestCliBridge;
  conversations: Pick<OwnConversations, 'resumeArgs'>;
  /**
   * Read at each start, so a changed setting counts for the next terminal.
   */
  getSettings(): Settings;
  onHookEvent(event: AgentHookEvent): void;
  models: Pick<TerminalModels, 'getExecutionEnvironment' | 'getPiDefaultCliArgs'>;
  /** The application's root folder. */
  repoRoot: string;
  backendDataDir: string;
  getBackendUrl(): string;
}

/** How one new terminal starts. */
export interface TerminalStart {
  options: PseudoTerminalOptions;
  /** The agent that starts with the shell, else "shell". */
  agentType: AgentType;
  /**
   * Drawn at random for each new terminal and also built into its launch text; a later typed start
   * uses the session's marker again.
   */
  exitMarker: string;
  launchModel: string | undefined;
  /** The folder that was asked for and is no more. */
  missingFolder: string | undefined;
  /** What a shell that takes no commands at its start is to be typed. */
  typed: string | undefined;
}

/**
 * Keys for a shell that already runs, with the model that its arguments name.
 */
export interface TypedStart {
  keys: string;
  launchModel: string | undefined;
}

/** Works out what a terminal runs, where and with which environment. */
export class TerminalLauncher {
  constructor(private readonly parts: LauncherParts) {}

  /**
   * The order matters: the folder decides whether an agent may start, the hooks supply its final
   * arguments, and only then can the command be built. Without a command the result is a plain
   * shell.
   */
  prepare(asked: PtyCreateRequest, size: TerminalSize): TerminalStart {
    // An empty or absent folder is not a missing one: it leads to the home folder without blocking
    // the agent.
    const missingFolder = asked.cwd && !isFolder(asked.cwd) ? asked.cwd : undefined;
    // An agent, perhaps steered by the Autopilot, must not go to work in the home folder instead.
    const request = missingFolder ? { ...asked, autoStartAgent: false, initialPrompt: undefined } : asked;
    const cwd = missingFolder || !asked.cwd ? homedir() : asked.cwd;
    const { hooks, models, userDataDir, repoRoot } = this.parts;

    const tools = { userDataDir, appRoot: repoRoot };
    const companion = this.prepareCompanion(request, cwd);
    const path = terminalPath(tools, companion.binDir);
    // The application's own folders come before the user's, so a program found in both is taken
    // from the former.
    const mergedPath = [...path.own, ...path.users].join(delimiter);

    const startsAgent = Boolean(request.autoStartAgent) && agentProgram(request.agentType) !== undefined;
    // Without an agent no hooks are prepared, and the arguments pass through unchanged.
    const launch = startsAgent
      ? this.prepareHooks(request.id, request.agentType, request.customArgs, cwd, mergedPath)
      : { customArgs: request.customArgs, env: {} };
    let launchModel: string | undefined;
    const command = buildAgentCommand(
      { ...request, customArgs: launch.customArgs },
      (model) => {
        // Set while buildAgentCommand runs, so the value may be read only after that call. It
        // stays undefined if no model is reported.
        launchModel = model;
      },
      {
        piArgs: () => models.getPiDefaultCliArgs(),
        // Looked up by terminal id, so a terminal that comes back under its old id finds its own
        // conversation.
        ownConversation: (agentType) => this.parts.conversations.resumeArgs(request.id, agentType, cwd),
        canResume: (agentType) => agentType !== 'claude' || canContinueClaude(cwd),
        // Searches the same path that the terminal gets, so that both find the same program.
        start: (program) => programStart(program, mergedPath),
      },
    );

    const shell = findLoginShell();
    const exitMarker = `kest-exit-${randomUUID()}`;
    const writeScript = (text: string) => hooks.writeLaunchScript(text);
    const args = command
      ? agentStart(shell, path, command, exitMarker, writeScript)
      : plainStart(shell, path, writeScript);
    // The model's environment goes in whole here, while prepareTyped cuts it down with
    // withoutKeys.
    const env = launchEnvironment({
      inherited: process.env,
      added: [models.getExecutionEnvironment(request.agentType), companion.env, launch.env],
      path: mergedPath,
      cwd,
      settings: this.parts.getSettings(),
    });
    // PowerShell would hand these on to the agent.
    const more = command && shell.kind !== 'powershell' ? IN_MULTIPLEXER : {};
    // On equal names, env wins over the multiplexer's variables. The type falls back to "shell"
    // whenever no command came out, even if the request named an agent.
    return {
      options: { file: shell.path, args, ...size, cwd, env: { ...more, ...env } },
      agentType: command ? request.agentType : 'shell',
      exitMarker,
      launchModel,
      missingFolder,
      typed: shell.kind === 'powershell' ? powerShellStart(command, exitMarker) : undefined,
    };
  }

  /** What starts an agent in the shell that reads a live terminal; undefined for a type that has no program. */
  prepareTyped(
    session: PtySession,
    agentType: AgentType,
    shellName: string | undefined,
    customArgs = '',
  ): TypedStart | undefined {
    // Comes first, so that no hooks are prepared and no file is written for a type that cannot
    // start.
    const program = agentProgram(agentType);
    if (!program) return undefined;
    const { hooks, models, userDataDir, repoRoot } = this.parts;
    const launch = this.prepareHooks(session.id, agentType, customArgs, session.cwd, process.env.PATH ?? '');
    // Custom arguments replace the default model choice altogether: with an empty string the
    // defaults are used, with "--verbose" none are added.
    const defaults = customArgs ? [] : modelArgs(agentType, () => models.getPiDefaultCliArgs());
    // An undefined part is joined as an empty string, and trim removes the space that it leaves.
    const args = [...defaults, launch.customArgs].join(' ').trim();

    // The token is taken out of the variables that are typed in plain view. Only the name and the
    // file that holds it go on; without a token no file is written.
    const { KEST_HOOK_TOKEN, ...hookEnv } = launch.env;
    const tokenFile = KEST_HOOK_TOKEN && hooks.writeTokenFile(session.id);
    const variables = {
      env: { ...withoutKeys(models.getExecutionEnvironment(agentType)), ...hookEnv },
      secret: tokenFile ? { name: 'KEST_HOOK_TOKEN', file: tokenFile } : undefined,
    };
    const writeScript = (text: string) => hooks.writeLaunchScript(text);
    const { words } = programStart(program, basePath({ userDataDir, appRoot: repoRoot }));
    const command = args ? `${words} ${args}` : words;
    // The model is read from the joined arguments, so a default one is reported as well as one
    // given by hand.
    return {
      keys: typedLaunch(findTypedShell(shellName), command, variables, session.exitMarker, writeScript),
      launchModel: explicitModel(args),
    };
  }

  private prepareHooks(
    sessionId: string,
    agentType: AgentType,
    customArgs: string | undefined,
    cwd: string,
    mergedPath: string,
  ): SessionLaunch {
    // The callback is passed on by itself, without parts as its "this", so it must not depend on
    // that.
    const { hooks, onHookEvent } = this.parts;
    return hooks.prepareSessionLaunch({
      sessionId,
      agentType,
      customArgs,
      cwd,
      mergedPath,
      onEvent: onHookEvent,
    });
  }

  /**
   * Agent mode follows the requested type, not whether an agent really starts: it is also on for
   * an agent's terminal that opens with a plain shell.
   */
  private prepareCompanion({ persona, agentType }: PtyCreateRequest, cwd: string) {
    const { companion, repoRoot, backendDataDir } = this.parts;
    return companion.prepareSessionEnv({
      cwd,
      persona,
      repoRoot,
      backendUrl: this.parts.getBackendUrl(),
      dataDir: backendDataDir,
      agentMode: agentType !== 'shell',
    });
  }
}

/** A line that is typed can be read by others: it carries no provider's key. */
function withoutKeys(env: Record<string, string>): Record<string, string> {
  // A list of what may be shown, so a variable that is new to the environment stays out until it
  // is named here.
  const shown = ['IPC_LLM_PROVIDER', 'IPC_LLM_MODEL', 'IPC_LLM_THINKING', 'PI_CODING_AGENT_DIR'];
  return Object.fromEntries(Object.entries(env).filter(([name]) => shown.includes(name)));
}

function isFolder(path: string): boolean {
  try {
    // Follows links, so a link to a folder counts as one; a path that does not exist throws and
    // gives false.
    return statSync(path).isDirectory();
  } catch {
    return false;
  }
}
