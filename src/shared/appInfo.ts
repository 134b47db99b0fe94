/*
 * Holds the version facts of this build and a complete set of default facts about the app. The
 * defaults take in the version facts and the agent runtime's version when the module loads, while
 * engine versions, system and paths start as "unknown" or empty text.
 */
import { AGENT_RUNTIME_VERSION } from './agents/agentRuntime';

/**
 * Nothing here is derived: build number 122 is written again in `buildCode`, `version` and
 * `displayVersion`, so these have to change together.
 */
export const APP_VERSION_INFO = {
  baseVersion: '0.0.2',
  buildNumber: 122,
  buildCode: 'b0122',
  version: '0.0.2-b0122',
  displayVersion: 'v0.0.2-b0122',
  updatedAt: '2026-11-30',
  commit: '17e0007',
  branch: 'main',
  label: '',
};

/**
 * Without `as const` the members widen to `string` and `number`, so other values fit the type too.
 */
export type AppVersionInfo = typeof APP_VERSION_INFO;

export interface AppAboutInfo extends AppVersionInfo {
  productName: string;
  packageName: string;
  description: string;
  uiTheme: string;
  primaryTarget: string;
  supportedProjectTypes: string[];
  supportedAgents: string[];
  agentRuntimePackage: string;
  frameworkVersion: string;
  webEngineVersion: string;
  scriptRuntimeVersion: string;
  scriptEngineVersion: string;
  osLabel: string;
  platformArch: string;
  workspacePath: string;
  userDataPath: string;
}

export const DEFAULT_APP_ABOUT_INFO: AppAboutInfo = {
  ...APP_VERSION_INFO,
  productName: 'Pelm',
  packageName: 'brenvik',
  description:
    'Multi-agent terminal workbench and hardware companion for Desktop, Backend, ARM Embedded Linux, and BSP development.',
  uiTheme: 'Ayu Light · Four-Zone Workbench',
  primaryTarget: 'PHYTEC phyBOARD-AM64x ALPHA (TI AM6442 SR1.0 GP · aarch64-unknown-linux-musl)',
  supportedProjectTypes: ['Desktop App', 'Backend Service', 'ARM Embedded App', 'BSP / Kernel & DTS'],
  supportedAgents: ['Pi Agent (pi-core)', 'AGY CLI', 'Claude Code', 'Codex CLI', 'System Shell'],
  agentRuntimePackage: `pi-core ${AGENT_RUNTIME_VERSION}`,
  frameworkVersion: 'unknown',
  webEngineVersion: 'unknown',
  scriptRuntimeVersion: 'unknown',
  scriptEngineVersion: 'unknown',
  osLabel: 'unknown',
  platformArch: 'unknown',
  workspacePath: '',
  userDataPath: '',
};
