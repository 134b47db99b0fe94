/*
 * Renders a native select of projects, with one option per target where a project has several, and
 * reports the choice through onSelect. Option values are JSON keys that serve to match the
 * selected entry, while the ids themselves are read back from data attributes. Two refs remember
 * how the select was used and what had the focus before, so that a choice with the pointer can
 * hand the keyboard back.
 */
import { ChevronDown } from 'lucide-react';
import { useRef } from 'react';
import { say, t } from '../../../shared/language';
import type { EnrichedProject } from '../../../shared/projects/records';
import { tooltip } from '../../../ui';
import './ProjectSelector.css';

interface ProjectSelectorProps {
  projects: readonly EnrichedProject[];
  activeProject: EnrichedProject | undefined;
  activeTargetId: string | undefined;
  onSelect: (projectId: string, targetId?: string) => void;
}

/** The project, and of several targets the one, that the window works on. */
export function ProjectSelector({ projects, activeProject, activeTargetId, onSelect }: ProjectSelectorProps) {
  // True after a pointer press, false after a key press. It is a ref because handlers alone read
  // it and a change needs no render.
  const isPressed = useRef(false);
  const focusedBefore = useRef<EventTarget>(null);
  // Must equal the value of a rendered option. A project with one target has an option without a
  // target id, so its active target is left out here as well.
  const value = activeProject
    ? projectContextValue(activeProject.id, hasTargets(activeProject) ? activeTargetId : undefined)
    : '';
  return (
    <span className="project-selector" {...tooltip(describe(activeProject, activeTargetId))}>
      <select
        aria-label={t('navigation.projectContext')}
        data-tour-target="project-target-selector"
        disabled={projects.length === 0}
        value={value}
        onFocus={({ currentTarget, relatedTarget }) => {
          // Focus that comes from inside the select is not recorded, as it would replace the
          // element to return to. Focus from nowhere stores null, and leave then just blurs.
          if (!currentTarget.contains(relatedTarget)) focusedBefore.current = relatedTarget;
        }}
        onPointerDown={() => {
          isPressed.current = true;
        }}
        onKeyDown={() => {
          // Someone choosing by keyboard keeps the focus on the select and can go on from there.
          isPressed.current = false;
        }}
        onChange={(event) => {
          const select = event.target;
          // An option without data-target-id yields an undefined targetId; the placeholder has no
          // project id either, so onSelect is not called for it.
          const { projectId, targetId } = select.selectedOptions[0]?.dataset ?? {};
          // After a choice with the pointer the next letters are meant for a terminal. The list, as it closes, gives
          // the focus to its choice first.
          if (isPressed.current) setTimeout(() => leave(select, focusedBefore.current));
          if (projectId) onSelect(projectId, targetId);
        }}
      >
        {projects.length === 0 && <option value="">{say('No projects registered')}</option>}
        {projects.map((project) =>
          hasTargets(project) ? (
            <optgroup key={project.id} label={project.name}>
              {project.targets.map((target) => (
                <option
                  key={target.id}
                  value={projectContextValue(project.id, target.id)}
                  data-project-id={project.id}
                  data-target-id={target.id}
                >
                  {project.name} / {target.id}
                </option>
              ))}
            </optgroup>
          ) : (
            <option key={project.id} value={projectContextValue(project.id)} data-project-id={project.id}>
              {project.name}
            </option>
          ),
        )}
      </select>
      <ChevronDown aria-hidden="true" />
    </span>
  );
}

function leave(select: HTMLElement, focusedBefore: EventTarget | null): void {
  select.blur();
  // What is out of sight has made room for another project's terminals; one of them takes the keyboard.
  if (focusedBefore instanceof HTMLElement && !focusedBefore.closest('[aria-hidden="true"]')) {
    focusedBefore.focus();
  }
}

/**
 * Quoting keeps the two ids apart whatever characters they hold: ("p1", "t2") gives ["p1","t2"],
 * and "p1" alone gives ["p1",null].
 */
const projectContextValue = (projectId: string, targetId?: string) =>
  JSON.stringify([projectId, targetId ?? null]);

/**
 * A sole target offers no choice, so such a project is listed and described by its name alone.
 */
const hasTargets = (project: EnrichedProject) => project.targets.length > 1;

function describe(project: EnrichedProject | undefined, targetId: string | undefined): string {
  if (!project) return t('navigation.projectContext');
  // Is false for a project with a single target and undefined for an unknown id; both fall back to
  // the name.
  const target = hasTargets(project) && project.targets.find((candidate) => candidate.id === targetId);
  if (!target) return project.name;
  return `${project.name} / ${target.id} (${target.lang.toUpperCase()}) — ${target.cwd}`;
}
