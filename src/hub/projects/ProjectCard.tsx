/*
 * Draws the card of one project: its facts, its current or last activity and the buttons that act
 * on it. Activities, the active project and the connection are read from shared atoms, so the card
 * follows them without its parent passing them on. Actions go out through the hub, which does the
 * work or opens a dialog. A running activity or a missing folder disables the controls that depend
 * on it, and the stack select of a card far down the list is not created until the card comes into
 * sight.
 */
import { useAtomValue } from 'jotai';
import {
  Blocks,
  ChevronDown,
  Hammer,
  RefreshCw,
  Settings,
  SquareTerminal,
  Stethoscope,
  Trash2,
} from 'lucide-react';
import { type MouseEvent, type ReactNode, useCallback, useState } from 'react';
import { say } from '../../shared/language';
import type { EnrichedProject } from '../../shared/projects/records';
import { Button, Card, CardPart, classNames, IconButton, tooltip } from '../../ui';
import { useHub } from '../page/hubPage';
import { stackLabel } from '../page/stacks';
import { activeProjectIdAtom, activitiesAtom, connectionAtom, payloadAtom } from '../page/state';
import { CardActivity } from './CardActivity';
import { modulesOf } from './modulesOf';
import './ProjectCard.css';
import { isDesktopProject, projectSubline } from './projectFacts';

interface ProjectCardProps {
  project: EnrichedProject;
  /** So far down the list that it comes into sight later, if at all. */
  isLater: boolean;
}

export function ProjectCard({ project, isLater }: ProjectCardProps) {
  const { projects } = useHub();
  // Undefined when there is no activity for this project; the card then has no activity part and
  // does not count as busy.
  const activity = useAtomValue(activitiesAtom)[project.id];
  const isActive = useAtomValue(activeProjectIdAtom) === project.id;
  const isBusy = activity?.state === 'working';
  const subline = projectSubline(project);
  // A click on the card selects its project, unless it lands on a control or in the program
  // output.
  const select = (event: MouseEvent) => {
    // The target may be the icon inside a button, so closest looks upwards for the control. The
    // check is for Element because icons are SVG, which is not an HTMLElement.
    const isControl = event.target instanceof Element && event.target.closest('button, select, pre');
    if (!isControl) projects.select(project);
  };
  return (
    <Card
      active={isActive}
      className={classNames('project-card', isLater && 'later')}
      aria-label={project.name}
      onClick={select}
    >
      <CardPart className="project-facts">
        <div className="project-line">
          <h2 {...tooltip(project.name)}>{project.name}</h2>
          <OnceInSight isLater={isLater}>
            <StackChoice project={project} disabled={isBusy || !project.exists} />
          </OnceInSight>
          <SettingsButton project={project} />
        </div>
        <p className="project-description" {...tooltip(project.description)}>
          {project.description}
        </p>
        <p className="project-subline" {...tooltip(`${subline}\n${project.path}`)}>
          {subline}
        </p>
        <div className="project-line">
          <Compatibility project={project} />
          <RunReportLink project={project} />
        </div>
      </CardPart>
      {activity && <CardActivity activity={activity} onDismiss={() => projects.dismiss(project.id)} />}
      <CardActions project={project} isBusy={isBusy} />
    </Card>
  );
}

/**
 * Waits until its card comes into sight. Whenever a field of the page comes or goes, the browser looks at all others,
 * and would lay out each card for that.
 */
function OnceInSight({ isLater, children }: { isLater: boolean; children: ReactNode }) {
  // Turns true once and does not go back, so a select that has appeared stays when its card is
  // scrolled out of sight.
  const [wasSeen, setWasSeen] = useState(!isLater);
  // A ref callback that returns its own cleanup, which React calls when the placeholder goes. The
  // empty dependency list keeps it the same function, so the listener is not taken off and put on
  // again at each render.
  const follow = useCallback((place: HTMLElement) => {
    // The browser reports on the element whose content it skips, so the listener goes on the card
    // and not on the placeholder inside it.
    const card = place.closest('.project-card');
    const note = (event: Event) => {
      // The event is sent when skipping begins as well as when it ends; skipped is false once the
      // browser renders the content.
      if (!(event as ContentVisibilityAutoStateChangeEvent).skipped) setWasSeen(true);
    };
    card?.addEventListener('contentvisibilityautostatechange', note);
    return () => card?.removeEventListener('contentvisibilityautostatechange', note);
  }, []);
  // Checks isLater again, so a card that moves up the list shows its children even if no event has
  // come.
  return isLater && !wasSeen ? <span ref={follow} /> : children;
}

function StackChoice({ project, disabled }: { project: EnrichedProject; disabled: boolean }) {
  // The select shows project.lang and not the last pick, so a new stack appears once the project
  // record carries it.
  const { projects } = useHub();
  return (
    // Screen readers read out what is new in the list, and this comes up while somebody only scrolls.
    <span className="stack-choice" aria-live="off">
      <select
        aria-label={say('Switch tech stack within this project type, target, and application style')}
        {...tooltip(say('Switch tech stack within this project type, target, and application style'))}
        value={project.lang}
        disabled={disabled}
        onChange={(event) => void projects.changeStack(project, event.target.value)}
      >
        {project.available_stacks.map((stack) => (
          <option key={stack} value={stack}>
            {stackLabel(stack)}
          </option>
        ))}
      </select>
      <ChevronDown aria-hidden="true" />
    </span>
  );
}

/** A sample of the application, and a project whose folder is gone, have no settings to change. */
function SettingsButton({ project }: { project: EnrichedProject }) {
  // The tooltip names the missing folder as the reason why the button is disabled.
  const hub = useHub();
  return (
    <IconButton
      label={say('Settings for {name}', { name: project.name })}
      tooltip={project.exists ? say('Settings') : say('Folder not found')}
      icon={<Settings />}
      disabled={project.builtin || !project.exists}
      onClick={() => hub.openDialog({ kind: 'project', mode: 'edit', project })}
    />
  );
}

function Compatibility({ project: { id, exists, ...project } }: { project: EnrichedProject }) {
  // The connection's entry for this project wins over the one in the project record, which fills
  // in while there is no connection or it has no such entry.
  const now = useAtomValue(connectionAtom)?.project_compatibilities[id];
  const compatibility = now ?? project.compatibility;
  // A missing folder outranks whatever compatibility was reported, since that says nothing about a
  // project that is not there.
  if (!exists) return <span className="compatibility mismatch">{say('Folder not found')}</span>;
  return (
    <span className={classNames('compatibility', compatibility.status)} {...tooltip(compatibility.detail)}>
      {compatibility.badge_text}
    </span>
  );
}

function RunReportLink({ project }: { project: EnrichedProject }) {
  const hub = useHub();
  const report = project.run_report;
  if (!report) return null;
  // Any verdict other than 'pass' gets the failed look, and its own word goes into the label.
  const hasPassed = report.verdict === 'pass';
  return (
    <button
      type="button"
      className={classNames('run-report-link', !hasPassed && 'failed')}
      {...tooltip(say('View latest hardware acceptance report ({p1})', { p1: report.date }))}
      onClick={() => hub.openDialog({ kind: 'runReport', project })}
    >
      {hasPassed ? say('Run PASS ↗') : say('Run {p0} ↗', { p0: report.verdict })}
    </button>
  );
}

/**
 * Open stays enabled throughout, as does Doctor where it is shown. Delete waits just for a running
 * activity to end, so a project whose folder is gone can still be removed.
 */
function CardActions({ project, isBusy }: { project: EnrichedProject; isBusy: boolean }) {
  const hub = useHub();
  const catalog = useAtomValue(payloadAtom)?.catalog;
  // Undefined without a catalog and false when the profile has no modules; either way the modules
  // button is left out.
  const hasModules = catalog && Object.keys(modulesOf(catalog, project.target_profile)).length > 0;
  // Decides between two sets of actions: a desktop project is built and run on this host, while
  // others are cross-compiled and get the Doctor button.
  const isDesktop = isDesktopProject(project);
  const stack = { p0: stackLabel(project.lang ?? '') };
  // Building, syncing and loading modules need the folder and must not start while another
  // activity of the project is running.
  const cannotWork = isBusy || !project.exists;
  return (
    <CardPart className="project-actions">
      <Button
        size="small"
        icon={<SquareTerminal />}
        tooltip={say("Open this project's coding workspace")}
        onClick={() => hub.openWorkspace(project)}
      >
        {say('Open')}
      </Button>
      <Button
        size="small"
        look="plain"
        icon={<Hammer />}
        disabled={cannotWork}
        tooltip={
          isDesktop
            ? say('Build with the current stack ({p0}) and verify on the desktop host', stack)
            : say(
                'Cross-compile with the selected programming language ({p0}) and check the ARM64 artifact',
                stack,
              )
        }
        onClick={() => void hub.projects.build(project)}
      >
        {isDesktop ? say('Build & Run') : say('Build ARM64')}
      </Button>
      <Button
        size="small"
        look="plain"
        icon={<RefreshCw />}
        disabled={cannotWork}
        onClick={() => void hub.projects.syncProjectSkill(project)}
      >
        {say('Sync')}
      </Button>
      {!isDesktop && (
        <Button
          size="small"
          look="plain"
          icon={<Stethoscope />}
          tooltip={say('Open Hardware Doctor for this project')}
          onClick={() => hub.projects.openDoctor(project)}
        >
          {say('Doctor')}
        </Button>
      )}
      <span className="project-tools">
        {hasModules && (
          <IconButton
            label={say('Load Feature Modules')}
            icon={<Blocks />}
            disabled={cannotWork}
            onClick={() => hub.openDialog({ kind: 'modules', project })}
          />
        )}
        <IconButton
          label={say('Delete Project')}
          icon={<Trash2 />}
          disabled={isBusy}
          onClick={() => hub.openDialog({ kind: 'delete', project })}
        />
      </span>
    </CardPart>
  );
}
