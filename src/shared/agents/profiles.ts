import { say } from '../language';
import type { AgentType, EachOnce } from '../terminals/records';

export interface AgentProfile {
  id: AgentType;
  name: string;
  subtitle: string;
  /** The program that the terminal runs; a plain shell has none. */
  command: string;
  defaultArgs: readonly string[];
  /** Taken instead of `defaultArgs` when the agent's last conversation goes on. */
  resumeArgs: readonly string[];
  accentColor: string;
  badgeText: string;
  description: string;
}

export const AGENT_PROFILES: Readonly<Record<AgentType, AgentProfile>> = {
  pi: {
    id: 'pi',
    name: say('Pi Agent (pi-core)', {}, 'ui.51de92b69e72'),
    subtitle: say('Multi-Provider Coding Agent'),
    command: 'pi',
    defaultArgs: [],
    resumeArgs: ['--continue'],
    accentColor: '#1f7fc4',
    badgeText: 'PI',
    description: say(
      'Built-in Pi Coding Agent (@earendil-works/pi-coding-agent) using your configured Provider, API Key, Model & Hardware Skills.',
    ),
  },
  codex: {
    id: 'codex',
    name: say('Codex CLI'),
    subtitle: say('OpenAI Coding Agent'),
    command: 'codex',
    defaultArgs: [],
    resumeArgs: [],
    accentColor: '#10b981',
    badgeText: 'CDX',
    description: say('OpenAI Codex terminal coding assistant with full TUI and diff approvals.'),
  },
  claude: {
    id: 'claude',
    name: say('Claude Code'),
    subtitle: say('Anthropic CLI Agent'),
    command: 'claude',
    defaultArgs: [],
    resumeArgs: ['--continue'],
    accentColor: '#f97316',
    badgeText: 'CLD',
    description: say('Anthropic Claude Code CLI with interactive tool permission prompts and TUI.'),
  },
  agy: {
    id: 'agy',
    name: say('AGY CLI'),
    subtitle: say('Antigravity Agent'),
    command: 'agy',
    defaultArgs: [],
    resumeArgs: [],
    accentColor: '#3b82f6',
    badgeText: 'AGY',
    description: say('Google Antigravity agentic CLI for autonomous multi-step coding.'),
  },
  shell: {
    id: 'shell',
    name: say('System Shell'),
    subtitle: say('PowerShell / Bash'),
    command: '',
    defaultArgs: [],
    resumeArgs: [],
    accentColor: '#94a3b8',
    badgeText: 'SH',
    description: say('Interactive system terminal with full UTF-8, CJK, and ANSI color support.'),
  },
};

/** The profile of a session's agent. A session that another version saved may have one that nobody knows here. */
export function agentProfileOf(agentType: AgentType): AgentProfile {
  if (Object.hasOwn(AGENT_PROFILES, agentType)) return AGENT_PROFILES[agentType];
  return { ...AGENT_PROFILES.shell, id: agentType, name: agentType, badgeText: 'TERM' };
}

/** The agents among the agent types, in the order in which they are checked and offered. */
export const SUPPORTED_CODING_AGENTS = ['pi', 'claude', 'codex', 'agy'] as const satisfies EachOnce<
  Exclude<AgentType, 'shell'>
>;
