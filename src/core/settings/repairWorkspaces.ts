/*
 * Repairs a parsed workspace file in place, from the outside in: the file's own members, then each
 * workspace, then its sessions and docks. Tables pair a member with a test and, where one is
 * needed, a default. Each step reports whether it dropped something, and the reports are joined
 * into one answer.
 */
import { AGENT_PROFILES } from '../../shared/agents/profiles';
import { applyRules, isRecord, isText, type Members, type Rule } from '../files/memberRules';

const isSwitch = (value: unknown) => typeof value === 'boolean';
const oneOf =
  (...allowed: unknown[]) =>
  (value: unknown) =>
    allowed.includes(value);
const isTab = oneOf('deploy', 'output', 'debug', 'preview');

/**
 * A rule's second entry is what a wrong value is replaced with: visiblePaneIds 'a' becomes []. One
 * entry that is not text spoils the whole list.
 */
const WORKSPACE: Record<string, Rule> = {
  layoutMode: [oneOf('tabs', 'split-2', 'split-3', 'grid-4')],
  activeSessionId: [isText, null],
  visiblePaneIds: [(value) => Array.isArray(value) && value.every(isText), []],
  soundEnabled: [isSwitch],
  desktopNotifyEnabled: [isSwitch],
  autopilotGlobalGoal: [isText],
  sessions: [Array.isArray],
  dockLayout: [isRecord],
  hostDockLayout: [isRecord],
};

const SESSION: Record<string, Rule> = {
  title: [isText, ''],
  agentType: [oneOf(...Object.keys(AGENT_PROFILES)), 'shell'],
  cwd: [isText, ''],
  projectFolder: [isText],
  projectId: [isText],
  customArgs: [isText],
  initialPrompt: [isText],
  autopilotEnabled: [isSwitch],
  autopilotGoal: [isText],
  autoStartAgent: [isSwitch],
  createdAt: [Number.isFinite, 0],
  lastStatus: [isText],
  lastPromptSnippet: [isText],
  scrollback: [isText],
};

/**
 * One unknown placement makes the whole panelPlacement wrong, not just that panel's entry.
 */
const DOCK: Record<string, Rule> = {
  panelPlacement: [(value) => isRecord(value) && Object.values(value).every(oneOf('bottom', 'right'))],
  activeBottomTab: [isTab],
  activeRightTab: [isTab],
};

/**
 * Gives the members of the workspace file that have a wrong type their defaults, in place. Answers whether anything
 * that stood there was dropped. Members that nobody knows stay.
 */
export function repairWorkspaces(file: Members): boolean {
  const dropped = applyRules(file, { workspace: [isRecord], workspaceByPersona: [isRecord] });
  const byPersona = isRecord(file.workspaceByPersona) ? Object.values(file.workspaceByPersona) : [];
  const workspaces = [file.workspace, ...byPersona].filter((workspace) => workspace != null);
  // All workspaces are repaired before the answer is looked for; stopping at the first true would
  // leave the rest unrepaired.
  return [dropped, ...workspaces.map(repairWorkspace)].includes(true);
}

function repairWorkspace(workspace: unknown): boolean {
  // Readers pass it over, and the next save takes its place.
  if (!isRecord(workspace)) return true;
  const dropped = [applyRules(workspace, WORKSPACE), repairSessions(workspace)];
  const docks = [workspace.dockLayout, workspace.hostDockLayout].filter(isRecord);
  return [...dropped, ...docks.map((dock) => applyRules(dock, DOCK))].includes(true);
}

function repairSessions(workspace: Members): boolean {
  const stored: unknown = workspace.sessions;
  // A wrong type here was already dealt with by the WORKSPACE rules, which run first.
  if (!Array.isArray(stored)) return false;
  const named = stored.filter(isRecord).filter(({ id }) => isText(id) && id !== '');
  // Of sessions with the same id the first stays: a, b, a becomes a, b.
  const sessions = named.filter(({ id }, index) => named.findIndex((other) => other.id === id) === index);
  workspace.sessions = sessions;
  const dropped = sessions.map((session) => applyRules(session, SESSION));
  // This has to follow the rules, which turn a wrong cwd into empty text: 7 becomes '' and then
  // '/work' if that is the project folder.
  for (const session of sessions) session.cwd ||= session.projectFolder ?? '';
  // A shorter list means that entries without a usable id, or repeated ones, were dropped.
  return sessions.length < stored.length || dropped.includes(true);
}
