/*
 * Turns the application's facts into plain text. The runtime line is a function of its own with a
 * choosable separator, because the dialog and the report both show it.
 */
import type { AppAboutInfo } from '../../shared/appInfo';

/** The application's facts for a problem report; English in every language. */
export function buildDiagnosticSummary(info: AppAboutInfo): string {
  const build = `base ${info.baseVersion}, build ${info.buildCode} / #${info.buildNumber}, updated ${info.updatedAt}`;
  return [
    `${info.productName} ${info.displayVersion} (${build})`,
    `Package: ${info.packageName}@${info.version}`,
    describeRuntime(info, ': '),
    `Host OS: ${info.osLabel} (${info.platformArch})`,
    `Agent Runtime: ${info.agentRuntimePackage}`,
    `Primary Verified Target: ${info.primaryTarget}`,
    `UI Theme: ${info.uiTheme}`,
  ].join('\n');
}

export function describeRuntime(info: AppAboutInfo, beforeVersion: string): string {
  // Each pair is joined by the given separator: with ': ' the last one reads "V8: 12", with ' ' it
  // reads "V8 12".
  return [
    ['Desktop framework', info.frameworkVersion],
    ['Chromium', info.webEngineVersion],
    ['Node.js', info.scriptRuntimeVersion],
    ['V8', info.scriptEngineVersion],
  ]
    .map((component) => component.join(beforeVersion))
    .join(' · ');
}
