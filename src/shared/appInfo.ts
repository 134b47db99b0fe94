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
