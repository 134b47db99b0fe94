/*
 * Draws one project in the sidebar: a row with its name and tools, then its session cards or a
 * note that there are none. Whether the group is folded comes from a map shared by the groups and
 * keyed by project id, while the active mark follows the active project's atom. The sessions
 * arrive as a prop, and clicks go out through the frame actions. The entries for a new terminal
 * are a component of their own, which flags the project menu as open while it is mounted.
 */
import { useAtom, useAtomValue, useSetAtom } from 'jotai';
import { ChevronDown, ChevronRight, Plus, Settings } from 'lucide-react';
import { memo, useEffect } from 'react';
import { AGENT_PROFILES } from '../../../shared/agents/profiles';
import { say, t } from '../../../shared/language';
import type { EnrichedProject } from '../../../shared/projects/records';
import type { WorkspaceSession } from '../../../shared/workspace';
import { Button, classNames, IconButton, MenuButton, MenuHeading, MenuItem, tooltip } from '../../../ui';
import { activeProjectAtom } from '../../state/projects/projects';
import { collapsedProjectsAtom } from '../../state/sessions/sessions';
import { useFrameActions } from '../actions';
import { AGENT_MENU_ORDER, AgentDot } from '../agentMenu';
import { isProjectMenuOpenAtom } from '../cells';
import { SessionCard, type SessionPlace } from './SessionCard';

interface ProjectGroupProps {
  project: EnrichedProject;
  sessions: readonly WorkspaceSession[];
  /**
   * Handed on unchanged to each card. The group is memoized, so a component created anew on each
   * render of the parent would defeat that and remount what the cards show with it.
   */
  SessionPlace: SessionPlace;
}

/** A project's name with its tools, and below it one card a terminal. */
export const ProjectGroup = memo(function ProjectGroup({
  project,
  sessions,
  SessionPlace,
}: ProjectGroupProps) {
  const actions = useFrameActions();
  // Without an active project the left side is undefined, which equals no id, so the group stays
  // unmarked.
  const isActive = useAtomValue(activeProjectAtom)?.id === project.id;
  const [collapsed, setCollapsed] = useAtom(collapsedProjectsAtom);
  // A project without an entry in the map counts as expanded. The toggle writes a copy of the map
  // with just this id changed: { a: true } becomes { a: true, b: true } when b is folded, and a
  // stays as it was.
  const isCollapsed = collapsed[project.id] === true;
  return (
    <section className="project-group" aria-label={project.name}>
      <div className={classNames('project-row', isActive && 'active')}>
        <IconButton
          size="row"
          label={isCollapsed ? say('Expand project terminals') : say('Collapse project terminals')}
          icon={isCollapsed ? <ChevronRight /> : <ChevronDown />}
          aria-expanded={!isCollapsed}
          onClick={() => setCollapsed({ ...collapsed, [project.id]: !isCollapsed })}
        />
        <button
          type="button"
          className="project-name"
          aria-current={isActive || undefined}
          {...tooltip(`${project.name} · ${project.path}`)}
          onClick={() => actions.selectProjectGroup(project.id)}
        >
          {project.name}
        </button>
        <IconButton
          size="row"
          label={say('Settings for {name}', { name: project.name })}
          tooltip={say('Settings')}
          icon={<Settings />}
          onClick={() => actions.openProjectSettings(project)}
        />
        <span className="project-count">{sessions.length}</span>
        <MenuButton
          size="row"
          label={say('Spawn terminal in {p0}', { p0: project.name })}
          icon={<Plus />}
          align="end"
        >
          <NewTerminalEntries project={project} />
        </MenuButton>
      </div>
      {!isCollapsed && sessions.length === 0 && (
        <div className="project-empty">
          {say('No terminals')}
          <Button look="plain" size="small" onClick={() => actions.openNewSession(undefined, project.id)}>
            {t('navigation.newTerminal')}
          </Button>
        </div>
      )}
      {!isCollapsed &&
        sessions.map((session) => (
          <SessionCard key={session.id} session={session} project={project} SessionPlace={SessionPlace} />
        ))}
    </section>
  );
});

/**
 * Separate from ProjectGroup so that the effect below follows the life of the entries, not that of
 * the whole group.
 */
function NewTerminalEntries({ project }: { project: EnrichedProject }) {
  const actions = useFrameActions();
  const setOpen = useSetAtom(isProjectMenuOpenAtom);
  useEffect(() => {
    setOpen(true);
    // Takes the flag back when the entries unmount; without this it would stay true after they are
    // gone.
    return () => setOpen(false);
  }, [setOpen]);
  return (
    <>
      <MenuHeading>
        {say('NEW TERMINAL ·')} {project.name}
      </MenuHeading>
      {AGENT_MENU_ORDER.map((agent) => (
        <MenuItem
          key={agent}
          icon={<AgentDot agent={agent} />}
          hint={AGENT_PROFILES[agent].badgeText}
          onSelect={() => actions.openNewSession(agent, project.id)}
        >
          {AGENT_PROFILES[agent].name}
        </MenuItem>
      ))}
    </>
  );
}
