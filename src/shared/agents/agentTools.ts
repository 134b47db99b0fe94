import { say } from '../language';
import { AGENT_RUNTIME_PACKAGE } from './agentRuntime';
import type { SUPPORTED_CODING_AGENTS } from './profiles';

export type CodingAgentId = (typeof SUPPORTED_CODING_AGENTS)[number];

/** How an agent's command-line tool is come by. */
export interface AgentMeta {
  id: CodingAgentId;
  name: string;
  command: string;
  /** Without one it cannot be installed from here. */
  npmPackage?: string;
  /** What installs it for the whole machine. */
  installCommand: string;
  docsUrl: string;
  notes: string;
}

const fromNpm = (npmPackage: string) => ({ npmPackage, installCommand: `npm install -g ${npmPackage}` });
const CLAUDE_CODE = '@anthropic-ai/claude-code';

/** In an `.npmrc`, lets Claude Code fetch its program: npm 12 runs the install scripts of named packages alone. */
export const ALLOWED_SCRIPTS = `allow-scripts[]=${CLAUDE_CODE}`;

export const AGENT_META: Readonly<Record<CodingAgentId, AgentMeta>> = {
  pi: {
    id: 'pi',
    name: 'Pi Agent',
    command: 'pi',
    ...fromNpm(AGENT_RUNTIME_PACKAGE),
    docsUrl: `https://www.npmjs.com/package/${AGENT_RUNTIME_PACKAGE}`,
    notes: say('Bundled with Kest and uses your configured provider and model tiers directly.'),
  },
  claude: {
    id: 'claude',
    name: 'Claude Code',
    command: 'claude',
    npmPackage: CLAUDE_CODE,
    installCommand: `npm install -g --allow-scripts=${CLAUDE_CODE} ${CLAUDE_CODE}`,
    docsUrl: 'https://docs.anthropic.com/en/docs/claude-code',
    notes: say('Anthropic CLI coding agent with native Kest lifecycle hooks and OSC 7501 status.'),
  },
  codex: {
    id: 'codex',
    name: 'Codex CLI',
    command: 'codex',
    ...fromNpm('@openai/codex'),
    docsUrl: 'https://github.com/openai/codex',
    notes: say('OpenAI CLI coding agent supporting ChatGPT subscription or API key sign-in.'),
  },
  agy: {
    id: 'agy',
    name: 'Antigravity CLI (AGY)',
    command: 'agy',
    installCommand: 'See Antigravity CLI installation docs and ensure `agy` is in PATH',
    docsUrl: 'https://antigravity.google',
    notes: say('Google Antigravity coding CLI with OSC 7501 terminal status reporting.'),
  },
};

export function agentMetaOf(agent: string): AgentMeta | undefined {
  return Object.values(AGENT_META).find(({ id }) => id === agent);
}

export interface AgentDetection extends Omit<AgentMeta, 'npmPackage'> {
  installed: boolean;
  /** "bundled" came with the application, "managed" was installed into its tools folder. */
  source: 'bundled' | 'managed' | 'system' | 'missing';
  path?: string;
  version?: string;
  canAutoInstall: boolean;
  /** What installs it into the tools folder. */
  managedInstallCommand?: string;
  /** It came along, but starts only with this Node.js or a newer one. */
  needsNode?: string;
}

/** What this machine has of the agents, and of what installs them. */
export interface AgentEnvironment {
  /** Such as "linux/x64". */
  platform: string;
  nodeInstalled: boolean;
  nodeVersion?: string;
  npmInstalled: boolean;
  npmVersion?: string;
  agents: AgentDetection[];
  checkedAt: number;
}

export interface AgentInstallRequest {
  agent: string;
  /** The application's tools folder, unless it is "global". */
  scope?: 'kest-local' | 'global';
  approvedByUser?: boolean;
}

export interface AgentInstallProgress {
  agent: string;
  stream: 'status' | 'stdout' | 'stderr';
  chunk: string;
}

export interface AgentInstallResult {
  ok: boolean;
  agent: string;
  /** What was run, or would have been. */
  command: string;
  /** Null when no process ran to an exit code. */
  exitCode: number | null;
  output: string;
  error?: string;
  /** As it is afterwards; absent when nothing was tried. */
  environment?: AgentEnvironment;
}

export interface InstallDiagnosisRequest {
  agent: string;
  errorOutput: string;
  locale?: string;
}

export type InstallDiagnosisResult = { ok: true; diagnosis: string } | { ok: false; error: string };
