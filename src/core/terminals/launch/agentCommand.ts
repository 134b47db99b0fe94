import { AGENT_PROFILES } from '../../../shared/agents/profiles';
import type { AgentType, PtyCreateRequest } from '../../../shared/terminals/records';
import { featurePromptArgs, quoteUnlessPlain } from './quoting';
import type { ProgramStart } from './windowsProgram';

export interface AgentCommandContext {
  /** Arguments that choose provider and model for `pi`, when the application has a model for it. */
  piArgs?: () => string[];
  /** Arguments with which the agent goes on with the conversation that this terminal had, where that is known. */
  ownConversation?: (agentType: AgentType) => string[] | undefined;
  /** Whether the agent left a conversation in this folder that it can go on with. */
  canResume?: (agentType: AgentType, cwd: string | undefined) => boolean;
  platform?: NodeJS.Platform;
  /** How the shell starts the program; by its name alone where nothing else is said. */
  start?: (program: string) => ProgramStart;
}

/**
 * The command that starts the requested agent, or undefined when none is to start. `customArgs` already hold
 * what the hook endpoint adds. `onModel` learns the model that the command names.
 */
export function buildAgentCommand(
  request: PtyCreateRequest,
  onModel: (model: string | undefined) => void,
  context: AgentCommandContext = {},
): string | undefined {
  const { agentType, initialPrompt, useResumeFlag } = request;
  const command = agentProgram(agentType);
  if (!request.autoStartAgent || !command) return undefined;
  const platform = context.platform ?? process.platform;
  const extra = request.customArgs?.trim() ?? '';
  const base = [
    ...(useResumeFlag ? resumeArgs(request, extra, context) : AGENT_PROFILES[agentType].defaultArgs),
    ...(/--model|--provider/.test(extra) ? [] : modelArgs(agentType, context.piArgs, platform)),
  ];
  onModel(explicitModel(extra) ?? explicitModel(base.join(' ')));
  const { words, takesText } = context.start?.(command) ?? { words: command, takesText: true };
  const prompt = initialPrompt ? featurePromptArgs(initialPrompt, platform) : '';
  const launch = [words, ...base, extra].filter(Boolean).join(' ');
  if (!prompt) return launch;
  // Above the agent it can at least be read and copied.
  if (!takesText) return `Write-Host ${prompt}; ${launch}`;
  return [launch, ...(agentType === 'agy' ? ['--prompt-interactive'] : []), prompt].join(' ');
}

const NAMES_CONVERSATION = /(?:^|\s)(?:-[cr]|--(?:continue|resume|session|session-id|fork))(?=[\s=]|$)/;

function resumeArgs(
  { agentType, cwd }: PtyCreateRequest,
  extra: string,
  { ownConversation, canResume, platform }: AgentCommandContext,
): readonly string[] {
  const own = NAMES_CONVERSATION.test(extra) ? undefined : ownConversation?.(agentType);
  if (own) return own.map((arg) => quoteUnlessPlain(arg, platform));
  const profile = AGENT_PROFILES[agentType];
  return (canResume?.(agentType, cwd) ?? true) ? profile.resumeArgs : profile.defaultArgs;
}

/** Undefined for a plain shell and for a type that nobody knows. */
export function agentProgram(agentType: AgentType): string | undefined {
  return Object.hasOwn(AGENT_PROFILES, agentType)
    ? AGENT_PROFILES[agentType].command || undefined
    : undefined;
}

export function modelArgs(
  agentType: AgentType,
  piArgs: (() => string[]) | undefined,
  platform = process.platform,
): string[] {
  if (agentType !== 'pi' || !piArgs) return [];
  return piArgs().map((arg) => quoteUnlessPlain(arg, platform));
}

const MODEL_ARGUMENT = /(?:^|\s)--model(?:=|\s+)["']?([\w./:@+-]{1,100})(?=["'\s]|$)/;

export function explicitModel(args: string): string | undefined {
  return MODEL_ARGUMENT.exec(args)?.[1];
}
