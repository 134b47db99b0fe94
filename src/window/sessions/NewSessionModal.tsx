import { useAtomValue } from 'jotai';
import { FolderGit2, Plus, SquareTerminal } from 'lucide-react';
import { useState } from 'react';
import { AGENT_PROFILES } from '../../shared/agents/profiles';
import type { CodingArea } from '../../shared/contract/codingArea';
import { normalizeFsPath } from '../../shared/git/worktreePaths';
import { t } from '../../shared/language';
import type { AgentType } from '../../shared/terminals/records';
import {
  Button,
  Choice,
  classNames,
  Dialog,
  EmptyNote,
  Message,
  TextField,
  TickBox,
  Working,
} from '../../ui';
import { sessionsAtom } from '../state/cells';
import type { ProjectHub } from '../state/context';
import type { NewSessionPreset } from '../state/newSession';
import { activeProjectAtom, projectsAtom } from '../state/projects';
import { nextProjectDefaultTitle } from '../state/sessionNames';
import type { Sessions } from '../state/sessions';
import { type WorktreeWatch, worktreeOverviewsAtom } from '../worktrees/WorktreeWatch';
import { AgentChoice } from './AgentChoice';
import './NewSessionModal.css';
import { canSubmit, makesWorktree, type PlacementCore, PlacementError, prepareFolder } from './placement';
import { usePlacement } from './usePlacement';
import { WorktreeFields } from './WorktreeFields';

interface NewSessionModalProps {
  preset: NewSessionPreset;
  core: PlacementCore & Pick<CodingArea, 'recordOperationAudit'>;
  hub: Pick<ProjectHub, 'handleOpenProjectHub'>;
  sessions: Pick<Sessions, 'handleCreateSession'>;
  worktrees: Pick<WorktreeWatch, 'refresh'>;
  onClose: () => void;
}

/** Starts a coding agent or a shell for a project. */
export function NewSessionModal(props: NewSessionModalProps) {
  const { preset, core, hub, sessions, worktrees, onClose } = props;
  const projects = useAtomValue(projectsAtom);
  const active = useAtomValue(activeProjectAtom);
  const known = useAtomValue(sessionsAtom);
  const [projectId, setProjectId] = useState(preset.projectId ?? active?.id);
  const [agentType, setAgentType] = useState<AgentType>(preset.agentType ?? 'pi');
  const [title, setTitle] = useState('');
  const [customArgs, setCustomArgs] = useState('');
  const [autoStartAgent, setAutoStartAgent] = useState(true);
  const [submitting, setSubmitting] = useState(false);

  const project = projects.find(({ id }) => id === projectId) ?? active;
  const place = usePlacement(core, project?.path ?? '');
  const { placement, choice } = place;
  const isRepository = useAtomValue(worktreeOverviewsAtom).get(
    normalizeFsPath(project?.path ?? ''),
  )?.isGitRepo;
  const createNewWorktree = makesWorktree(placement, choice);
  const { command } = AGENT_PROFILES[agentType];
  const forAgents = agentType === 'shell' ? 'new-session-unused' : undefined;

  const record = (action: string, targetId: string, detail?: string) =>
    core.recordOperationAudit({ category: 'ui', action, targetId, detail, status: 'info' });
  const openHub = () => {
    onClose();
    hub.handleOpenProjectHub('add-project');
  };
  const launch = async () => {
    if (!project || !placement || submitting || !canSubmit(placement, choice)) return;
    setSubmitting(true);
    place.setError(null);
    try {
      const cwd = await prepareFolder(core, project.path, placement, choice);
      if (createNewWorktree) worktrees.refresh();
      sessions.handleCreateSession({
        ...{ title: title.trim(), agentType, cwd, projectId: project.id, customArgs: customArgs.trim() },
        autoStartAgent: autoStartAgent && agentType !== 'shell',
      });
      onClose();
    } catch (error) {
      if (error instanceof PlacementError && error.now) place.correct(error.now);
      place.setError((error instanceof Error && error.message) || t('worktree.create.failed'));
      setSubmitting(false);
    }
  };

  const frame = {
    title: t('ui.6b9078bf898d'),
    icon: <SquareTerminal />,
    closeLabel: t('ui.47c5af3b7ff2'),
    onClose,
  };
  const cancel = (
    <Button onClick={onClose} disabled={submitting}>
      {t('ui.19766ed6ccb2')}
    </Button>
  );
  if (!project) {
    return (
      <Dialog
        {...frame}
        footer={
          <>
            {cancel}
            <Button look="primary" data-autofocus data-testid="new-session-open-hub-btn" onClick={openHub}>
              {t('ui.d1c39154abdf')}
            </Button>
          </>
        }
      >
        <div data-testid="new-session-empty-projects">
          <h3 className="new-session-heading">{t('ui.d30135d3ab1c')}</h3>
          <EmptyNote>{t('ui.8b5f7fa56c35')}</EmptyNote>
        </div>
      </Dialog>
    );
  }
  const idleLabel = createNewWorktree ? t('worktree.launch.createAndStart') : t('ui.287cb536c829');
  const busyLabel = createNewWorktree
    ? t('worktree.create.creating')
    : t('worktree.launch.checkingSelection');
  return (
    <Dialog
      {...frame}
      width="form"
      locked={submitting}
      onSubmit={() => void launch()}
      footerStart={
        place.error && (
          <div className="new-session-error" data-testid="new-worktree-error">
            <Message tone="err">{place.error}</Message>
          </div>
        )
      }
      footer={
        <>
          {cancel}
          <Button
            type="submit"
            look="primary"
            icon={<Plus />}
            busy={submitting}
            disabled={!canSubmit(placement, choice)}
            data-testid="new-session-submit-btn"
          >
            {submitting ? busyLabel : idleLabel}
          </Button>
        </>
      }
    >
      <fieldset className="new-session-fields" disabled={submitting}>
        <div className="new-session-project">
          <Choice
            required
            label={t('ui.985959785319')}
            value={project.id}
            onChange={setProjectId}
            data-autofocus
            data-testid="new-session-project-select"
          >
            {projects.map(({ id, name, lang }) => (
              <option key={id} value={id}>
                {name} ({(lang || 'rust').toUpperCase()})
              </option>
            ))}
          </Choice>
          <Button icon={<FolderGit2 />} onClick={openHub} data-testid="new-session-import-project-btn">
            {t('ui.3ca8810a363d')}
          </Button>
          <code>{project.path}</code>
        </div>
        {!project.path && <Message tone="err">{t('worktree.launch.folderRequired')}</Message>}
        {project.path && !placement && (
          <div className={classNames(isRepository && 'new-session-inspecting')}>
            <Working>{t('worktree.launch.inspecting')}</Working>
          </div>
        )}
        {placement?.kind === 'error' && <Message tone="err">{placement.error}</Message>}
        {placement?.kind === 'folder' && placement.isGitSilent && (
          <div data-testid="new-session-worktree-unavailable">
            <Message tone="ask">{t('worktree.launch.unavailable')}</Message>
          </div>
        )}
        {placement?.kind === 'repository' && (
          <WorktreeFields
            placement={placement}
            projectPath={project.path}
            choice={choice}
            onChange={place.change}
            onPick={(branch, name) => record('new-session.select-worktree', branch, name)}
          />
        )}
        <AgentChoice
          value={agentType}
          onChange={setAgentType}
          onPick={(agent) => record('new-session.select-agent', agent)}
        />
        <div className="new-session-pair">
          <TextField
            label={t('ui.a072cb23a2fa')}
            placeholder={t('ui.a06729afe52a', {
              p0: nextProjectDefaultTitle(known, { projectId: project.id, cwd: project.path }),
            })}
            value={title}
            onChange={setTitle}
          />
          <TextField
            className={forAgents}
            label={t('ui.3a67800e689e')}
            placeholder={argumentsExample(agentType)}
            spellCheck={false}
            autoCapitalize="off"
            value={customArgs}
            onChange={setCustomArgs}
          />
        </div>
        <TickBox className={forAgents} checked={autoStartAgent} onChange={setAutoStartAgent}>
          {t('ui.fc362227e77f')}
          <code>{command}</code>
          {t('ui.627e904c6220')}
        </TickBox>
      </fieldset>
    </Dialog>
  );
}

function argumentsExample(agentType: AgentType): string {
  if (agentType === 'claude') return t('ui.6cf9abb24cf2');
  if (agentType === 'codex') return t('ui.695c427621ed');
  return t('ui.07d750b96064', { p0: AGENT_PROFILES[agentType].command });
}
