import type { CodingArea } from '../shared/contract/codingArea';
import type { PackedMembers } from '../shared/contract/packedMembers';

type Packing = { [K in keyof PackedMembers]: (...args: Parameters<CodingArea[K]>) => PackedMembers[K] };

/** What goes to the core for a call of these members. All others hand their arguments on as they came. */
const PACKING: Packing = {
  writePty: (sessionId, data) => [{ sessionId, data }],
  resizePty: (sessionId, cols, rows) => [{ sessionId, cols, rows }],
  respondPermission: (sessionId, decision, promptId) => [{ sessionId, decision, promptId }],
  launchAgent: (sessionId, agentType, customArgs) => [{ sessionId, agentType, customArgs }],
  openPersonaWindow: (persona, options) => [
    { persona, projectId: options?.projectId, menuAction: options?.menuAction },
  ],
  updateSettingPath: (path, value) => [{ path, value }],
  resetSettingPath: (path) => [{ path }],
  saveRawSettings: (rawText) => [{ rawText }],
  saveQuickActions: (rawText) => [{ rawText }],
  recordGuidePanelVisit: (panelId) => [{ panelId }],
  markTourSeen: (tourKey) => [{ tourKey }],
  resetOnboardingState: (scope) => [{ scope }],
  getWorktreeOverview: (projectPath, force = false) => [{ projectPath, force }],
  getWorktreeCreateOptions: (projectPath) => [{ projectPath }],
  notifyProjectsChanged: () => [],
};

const packings = new Map<string, (...args: never[]) => unknown[]>(Object.entries(PACKING));

/** The arguments of a call of this member as the core takes them. */
export function packArguments(member: string, args: unknown[]): unknown[] {
  const pack = packings.get(member);
  return pack ? Reflect.apply(pack, undefined, args) : args;
}
