import { t } from '../language';
import type { AgentType } from '../terminals/records';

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
    name: t('ui.51de92b69e72'),
    subtitle: t('ui.327a18437a53'),
    command: 'pi',
    defaultArgs: [],
    resumeArgs: ['--continue'],
    accentColor: '#1f7fc4',
    badgeText: 'PI',
    description: t('ui.8e783c9abb1e'),
  },
  codex: {
    id: 'codex',
    name: t('ui.ddbfd197b92c'),
    subtitle: t('ui.23ddfa7f54a0'),
    command: 'codex',
    defaultArgs: [],
    resumeArgs: [],
    accentColor: '#10b981',
    badgeText: 'CDX',
    description: t('ui.336b237a1b0d'),
  },
  claude: {
    id: 'claude',
    name: t('ui.246ef8c1130d'),
    subtitle: t('ui.05028ac6513b'),
    command: 'claude',
    defaultArgs: [],
    resumeArgs: ['--continue'],
    accentColor: '#f97316',
    badgeText: 'CLD',
    description: t('ui.52322c3a1904'),
  },
  agy: {
    id: 'agy',
    name: t('ui.137e575a4f06'),
    subtitle: t('ui.d8a84bf83a78'),
    command: 'agy',
    defaultArgs: [],
    resumeArgs: [],
    accentColor: '#3b82f6',
    badgeText: 'AGY',
    description: t('ui.f856b0de0062'),
  },
  shell: {
    id: 'shell',
    name: t('ui.125cb4297657'),
    subtitle: t('ui.33039528eca8'),
    command: '',
    defaultArgs: [],
    resumeArgs: [],
    accentColor: '#94a3b8',
    badgeText: 'SH',
    description: t('ui.dc8a40e8ccc3'),
  },
};

/** The profile of a session's agent. A session that another version saved may have one that nobody knows here. */
export function agentProfileOf(agentType: AgentType): AgentProfile {
  if (Object.hasOwn(AGENT_PROFILES, agentType)) return AGENT_PROFILES[agentType];
  return { ...AGENT_PROFILES.shell, id: agentType, name: agentType, badgeText: 'TERM' };
}

/** The agents among the agent types, in the order in which they are checked and offered. */
export const SUPPORTED_CODING_AGENTS = ['pi', 'claude', 'codex', 'agy'] as const;
