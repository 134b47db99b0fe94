/*
 * Lists the project's coding sessions as rows to tick, each ticked row with a field for its role,
 * and notes when chosen agents work in the same directory tree. Ticks and hints live in formAtom,
 * so a row reads them there and writes back a copied map with its own id changed. A tick goes
 * through discardDraft, a hint only through changeForm.
 */
import { atom, useAtomValue } from 'jotai';
import { GitBranch, Info } from 'lucide-react';
import { useLayoutEffect } from 'react';
import { t } from '../../../shared/language';
import type { WorkspaceSession } from '../../../shared/workspace';
import {
  AgentMark,
  AgentPill,
  AutopilotGoalBadge,
  Tag,
  TerminalStatus,
  TextField,
  TickBox,
  tooltip,
} from '../../../ui';
import { sessionActiveGoalMapAtom } from '../../frame/cells';
import { shortCwd } from '../../worktrees/displayPath';
import { useAutopilot } from '../state/context';
import { discardDraft } from './actions';
import {
  changeForm,
  chosenAgentsAtom,
  formAtom,
  freeAgentsAtom,
  projectCodingSessionsAtom,
  projectRunAtom,
  selectedProjectAtom,
  tickDefaultAgents,
  worktreeOfAgentAtom,
} from './form';

const MAX_ROLE_HINT_CHARS = 240;

const shareWorktreeAtom = atom((get) => {
  const worktreeOf = get(worktreeOfAgentAtom);
  // An agent without a known worktree counts by its cwd. Slashes are unified and trailing ones
  // cut, so 'C:\repo\' and 'C:/repo' compare as the same root; empty results are left out.
  const roots = get(chosenAgentsAtom)
    .map((agent) => worktreeOf(agent) ?? agent.cwd)
    .map((root) => root.replaceAll('\\', '/').replace(/\/+$/, ''))
    .filter(Boolean);
  // A set smaller than its list means a repeated root: /a, /a and /b give 2 < 3. With no agent or
  // a single one this is false.
  return new Set(roots).size < roots.length;
});

/** The project's agents, to be ticked and given a role. */
export function AgentPicker() {
  const { store } = useAutopilot();
  const { goalMode } = useAtomValue(formAtom);
  const sessions = useAtomValue(projectCodingSessionsAtom);
  const chosen = useAtomValue(chosenAgentsAtom);
  const shareWorktree = useAtomValue(shareWorktreeAtom);
  // The subscription reports only later changes, so the first call covers the sessions already
  // there. As a layout effect it runs before the browser paints. The returned function ends the
  // subscription on unmount.
  useLayoutEffect(() => {
    tickDefaultAgents(store);
    return store.sub(projectCodingSessionsAtom, () => tickDefaultAgents(store));
  }, [store]);
  return (
    <div className="ui-field">
      <div className="autopilot-line">
        <span className="ui-field-label">{t('autopilot.composer.agents')}</span>
        <span className="autopilot-note">
          {goalMode === 'simple'
            ? `${chosen.length}/${sessions.length}`
            : t('autopilot.advanced.sharedTeamHint')}
        </span>
      </div>
      {sessions.length === 0 ? (
        <p className="autopilot-note">{t('autopilot.composer.noAgentsInProject')}</p>
      ) : (
        <ul className="ui-card composer-agents">
          {sessions.map((session) => (
            <AgentRow key={session.id} session={session} />
          ))}
        </ul>
      )}
      {shareWorktree && (
        <p className="autopilot-note composer-notice">
          <Info />
          {t('autopilot.composer.sharedWorktreeNotice')}
        </p>
      )}
    </div>
  );
}

function AgentRow({ session }: { session: WorkspaceSession }) {
  const { id, title, agentType, cwd } = session;
  const window = useAutopilot();
  const { selectedAgents, roleHints, work } = useAtomValue(formAtom);
  const project = useAtomValue(selectedProjectAtom);
  const goal = useAtomValue(sessionActiveGoalMapAtom).get(id);
  // Read on its own line because a hook behind && would not run on every render.
  const isProjectBusy = Boolean(useAtomValue(projectRunAtom));
  // The lookup compares objects, not ids, so the free agents must be the same session objects as
  // those listed. A run in the project makes every row unavailable.
  const isAvailable = useAtomValue(freeAgentsAtom).includes(session) && !isProjectBusy;
  // A tick stored for an agent that is unavailable is shown as unticked but stays in the form.
  const isTicked = isAvailable && selectedAgents[id] === true;
  return (
    <li>
      <div className="composer-agent">
        <TickBox
          checked={isTicked}
          disabled={!isAvailable || Boolean(work)}
          onChange={(checked) =>
            discardDraft(window, { selectedAgents: { ...selectedAgents, [id]: checked } })
          }
        >
          <AgentMark agent={agentType} size={14} />
          <AgentPill agent={agentType} />
          <b>{title}</b>
        </TickBox>
        <Tag icon={<GitBranch />} tooltip={cwd}>
          {inferWorktreeTag(cwd, project?.path)}
        </Tag>
        <code {...tooltip(cwd)}>{shortCwd(cwd)}</code>
        <TerminalStatus compact status={session.lastStatus ?? 'starting'} />
        {goal && <AutopilotGoalBadge tag={goal.tag} colorKey={goal.colorKey} />}
      </div>
      {isTicked && (
        <TextField
          aria-label={`${title}: ${t('autopilot.composer.roleHintPlaceholder')}`}
          placeholder={t('autopilot.composer.roleHintPlaceholder')}
          maxLength={MAX_ROLE_HINT_CHARS}
          value={roleHints[id] ?? ''}
          onChange={(hint) => changeForm(window.store, { roleHints: { ...roleHints, [id]: hint } })}
        />
      )}
    </li>
  );
}

/**
 * Gives the last folder name: '/work/app-fix/' splits into '', 'work', 'app-fix', '' and yields
 * 'app-fix'. A path of slashes alone has no such piece and is shown whole.
 */
function inferWorktreeTag(cwd: string, projectPath: string | undefined): string {
  if (!cwd) return '—';
  return cwd === projectPath ? 'main' : (cwd.split(/[\\/]/).findLast(Boolean) ?? cwd);
}
