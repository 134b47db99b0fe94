/*
 * Collects what a new session needs (project, folder or worktree, agent, title and arguments) and
 * starts it. usePlacement inspects the chosen project's folder and holds the choice of worktree;
 * launch then prepares the folder, and only with its path creates the session. The modal may be
 * left while that work is still running, so launch asks hasLeft after waiting and before it
 * touches anything the user would see. With no project to start in, a short view leads to the
 * Project Hub instead.
 */
import { useAtomValue, useStore } from 'jotai';
import { FolderGit2, Plus, SquareTerminal } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { AGENT_PROFILES } from '../../shared/agents/profiles';
import type { CodingArea } from '../../shared/contract/codingArea';
import { normalizeFsPath } from '../../shared/git/worktreePaths';
import { say, t } from '../../shared/language';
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
import { showNotice } from '../state/notice';
import { activeProjectAtom, projectsAtom } from '../state/projects/projects';
import type { NewSessionPreset } from '../state/sessions/newSession';
import { nextProjectDefaultTitle } from '../state/sessions/sessionNames';
import type { Sessions } from '../state/sessions/sessions';
import { defaultAgentAtom } from '../state/settings';
import { useLongWork } from '../worktrees/useLongWork';
import { type WorktreeWatch, worktreeOverviewsAtom } from '../worktrees/worktreeWatch';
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
  const store = useStore();
  const projects = useAtomValue(projectsAtom);
  const active = useAtomValue(activeProjectAtom);
  const known = useAtomValue(sessionsAtom);
  // The preset counts before the active project, and both only for the first render; afterwards
  // the user's choice stands.
  const [projectId, setProjectId] = useState(preset.projectId ?? active?.id);
  const preferred = useAtomValue(defaultAgentAtom);
  // A preset agent goes before the one set as default.
  const [agentType, setAgentType] = useState(preset.agentType ?? preferred);
  const [title, setTitle] = useState('');
  const [customArgs, setCustomArgs] = useState('');
  const [autoStartAgent, setAutoStartAgent] = useState(true);
  const [submitting, setSubmitting] = useState(false);
  // submitting feeds the lock on closing. hasLeft is a function because launch needs the answer
  // after its wait, not the one from the render in which it began.
  const { isLocked, hasLeft } = useLongWork(submitting);

  // If the chosen project has vanished from the list, the active one takes its place. When that is
  // missing too, the empty view below is shown.
  const project = projects.find(({ id }) => id === projectId) ?? active;
  // Runs with an empty path when there is no project, since hooks must be called on every render,
  // ahead of the early return further down.
  const place = usePlacement(core, project?.path ?? '');
  const { placement, choice } = place;
  // The overviews are looked up by normalized path. The answer may be undefined, and it only
  // affects the styling of the note shown during inspection.
  const isRepository = useAtomValue(worktreeOverviewsAtom).get(
    normalizeFsPath(project?.path ?? ''),
  )?.isGitRepo;
  // Decides the button's labels and whether the worktrees are refreshed after a launch.
  const createNewWorktree = makesWorktree(placement, choice);
  const { command } = AGENT_PROFILES[agentType];
  // Marks the fields that mean nothing for a shell. They stay mounted, so their values are still
  // there when the user goes back to an agent.
  const forAgents = agentType === 'shell' ? 'new-session-unused' : undefined;

  const fields = useRef<HTMLFieldSetElement>(null);
  // While it was being tried all fields were off, which took the focus away.
  useEffect(() => {
    // Fields in a disabled fieldset cannot take the focus, so this waits until submitting is false
    // again.
    if (!place.error || submitting) return;
    const first = (selector: string) => fields.current?.querySelector<HTMLElement>(selector);
    // A field for the worktree comes first if there is one; otherwise the focus goes to the first
    // field of the form.
    (first('.worktree-panel :is(input, select)') ?? first('input, select'))?.focus();
  }, [place.error, submitting]);

  // Notes which worktree or agent was picked; nothing here waits for it.
  const record = (action: string, targetId: string, detail?: string) =>
    core.recordOperationAudit({ category: 'ui', action, targetId, detail, status: 'info' });
  // Closes this dialog before the hub opens, so the two are not open together.
  const openHub = () => {
    onClose();
    hub.handleOpenProjectHub('add-project');
  };
  // The folder comes first, because the session is created with its path. Success ends in onClose
  // with submitting still true, which leaves no gap for a second launch; only a failure turns the
  // fields on again.
  const launch = async () => {
    // The form's submit handler calls this directly, so it repeats the test that disables the
    // button, and also refuses while a launch is running.
    if (!project || !placement || submitting || !canSubmit(placement, choice)) return;
    setSubmitting(true);
    place.setError(null);
    try {
      const cwd = await prepareFolder(core, project.path, placement, choice);
      // Stands before the test for leaving: the worktree exists by now, and the lists have to show
      // it even if no session follows.
      if (createNewWorktree) worktrees.refresh();
      // Whoever left no longer expects a terminal to open, so the prepared folder stays without a
      // session.
      if (hasLeft()) return;
      sessions.handleCreateSession({
        ...{ title: title.trim(), agentType, cwd, projectId: project.id, customArgs: customArgs.trim() },
        autoStartAgent: autoStartAgent && agentType !== 'shell',
      });
      onClose();
    } catch (error) {
      // Some failures bring along the placement as it is now; passing it on replaces the outdated
      // one that the user chose from.
      if (error instanceof PlacementError && error.now) place.correct(error.now);
      // An error with an empty message, or a thrown value that is no Error, gets the general text.
      const reason = (error instanceof Error && error.message) || t('worktree.create.failed');
      // With the dialog gone its error line cannot be seen, so the reason is shown as a notice.
      if (hasLeft()) showNotice(store, reason);
      place.setError(reason);
      // Comes with the new error, and together they let the effect above return the focus.
      setSubmitting(false);
    }
  };

  // Shared by the empty view and the form, so that both have the same title and way of closing.
  const frame = {
    title: say('Launch Coding Agent Terminal'),
    icon: <SquareTerminal />,
    closeLabel: say('Close Launch Coding Agent Terminal'),
    onClose,
  };
  // Off while the dialog is locked, in step with the locked property of the form's dialog.
  const cancel = (
    <Button onClick={onClose} disabled={isLocked} data-testid="new-session-cancel-btn">
      {say('Cancel')}
    </Button>
  );
  // Placed after all hooks, whose number must not differ between renders. From here on project is
  // defined.
  if (!project) {
    return (
      <Dialog
        {...frame}
        footer={
          <>
            {cancel}
            <Button look="primary" data-autofocus data-testid="new-session-open-hub-btn" onClick={openHub}>
              {say('Open Project Hub')}
            </Button>
          </>
        }
      >
        <div data-testid="new-session-empty-projects">
          <h3 className="new-session-heading">{say('No projects registered')}</h3>
          <EmptyNote>
            {say(
              'Create or import a project in Project Hub first. Both the sidebar and Project Hub share the same project list.',
            )}
          </EmptyNote>
        </div>
      </Dialog>
    );
  }
  const idleLabel = createNewWorktree ? t('worktree.launch.createAndStart') : say(' Create Agent Console');
  // Without a new worktree there is nothing to create, so the wait is described as a check of the
  // selection.
  const busyLabel = createNewWorktree
    ? t('worktree.create.creating')
    : t('worktree.launch.checkingSelection');
  return (
    <Dialog
      {...frame}
      width="form"
      locked={isLocked}
      staysOnOutsidePress={submitting}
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
      <fieldset ref={fields} className="new-session-fields" aria-label={frame.title} disabled={submitting}>
        <div className="new-session-project">
          <Choice
            required
            label={say('Project')}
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
            {say('New / Import Project…')}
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
            label={say('Session Title (optional)')}
            placeholder={say('{p0} — Feature / Task name', {
              p0: nextProjectDefaultTitle(known, { projectId: project.id, cwd: project.path }),
            })}
            value={title}
            onChange={setTitle}
          />
          <TextField
            className={forAgents}
            label={say('CLI Flags / Arguments (optional)')}
            placeholder={argumentsExample(agentType)}
            spellCheck={false}
            autoCapitalize="off"
            value={customArgs}
            onChange={setCustomArgs}
          />
        </div>
        <TickBox className={forAgents} checked={autoStartAgent} onChange={setAutoStartAgent}>
          {say('Automatically execute ')}
          <code>{command}</code>
          {say(' when terminal opens')}
        </TickBox>
      </fieldset>
    </Dialog>
  );
}

/**
 * Only a placeholder, so none of these flags is ever passed unless typed. Agents without an
 * example of their own get a general one with their command filled in.
 */
function argumentsExample(agentType: AgentType): string {
  if (agentType === 'claude') return say('e.g. --continue or --dangerously-skip-permissions');
  if (agentType === 'codex') return say('e.g. --full-auto or --model o3');
  return say('e.g. custom flags passed to {p0}', { p0: AGENT_PROFILES[agentType].command });
}
