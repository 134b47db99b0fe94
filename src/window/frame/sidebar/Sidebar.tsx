/*
 * Lays out the sidebar from top to bottom: the hub button, the heading of the tree, the project
 * tree and the quick actions. The parts share no props except SessionPlace, which is passed down
 * through the tree to the cards; everything else they read from atoms themselves. The tree shows a
 * note during the start, then either a hint to add a project or one group for each project.
 */
import { useAtomValue } from 'jotai';
import { FolderGit2, Plus } from 'lucide-react';
import { say } from '../../../shared/language';
import { Button, classNames, Parts } from '../../../ui';
import { workbenchViewAtom } from '../../state/cells';
import { projectTerminalGroupsAtom } from '../../state/sessions/sessionLists';
import { isStartingAtom } from '../../state/workspace/boot';
import { useFrameActions } from '../actions';
import { StartingNote } from '../StartingNote';
import { ProjectGroup } from './ProjectGroup';
import { QuickActions } from './QuickActions';
import type { SessionPlace } from './SessionCard';
import './Sidebar.css';
import { TreeHeader } from './TreeHeader';

/** Projects, their terminals, and the quick actions. */
export function Sidebar({ SessionPlace }: { SessionPlace: SessionPlace }) {
  return (
    <aside className="sidebar" data-tour-target="sidebar">
      <Parts>
        <HubButton />
        <TreeHeader />
        <ProjectTree SessionPlace={SessionPlace} />
        <QuickActions />
      </Parts>
    </aside>
  );
}

function HubButton() {
  const { onOpenProjectHub } = useFrameActions();
  // Both the highlight and aria-current follow the view, not the last press, so they are also
  // right when the hub is opened from elsewhere.
  const isCurrent = useAtomValue(workbenchViewAtom) === 'projects-hub';
  return (
    <button
      type="button"
      className={classNames('sidebar-hub', isCurrent && 'active')}
      aria-current={isCurrent ? 'page' : undefined}
      data-tour-target="projects-hub-btn"
      onClick={() => onOpenProjectHub()}
    >
      <FolderGit2 />
      {say('Project Hub')}
    </button>
  );
}

function ProjectTree({ SessionPlace }: { SessionPlace: SessionPlace }) {
  // The empty state calls this with true from its New / Import button, whereas HubButton calls it
  // without an argument.
  const { onOpenProjectHub } = useFrameActions();
  const groups = useAtomValue(projectTerminalGroupsAtom);
  // Checked before the groups are drawn, so that a list still empty during the start does not read
  // as "No projects registered". The hook itself runs on every render; only the result decides the
  // branch, and no further hook may follow it.
  if (useAtomValue(isStartingAtom)) {
    return (
      <div className="sidebar-list" data-tour-target="sidebar-projects-list">
        <StartingNote />
      </div>
    );
  }
  // The wrapper has the same class and tour target as in the starting branch, so the tour finds
  // its target in either state.
  return (
    <div className="sidebar-list" data-tour-target="sidebar-projects-list">
      {groups.length === 0 && (
        <div className="sidebar-empty">
          <h3>{say('No projects registered')}</h3>
          <p>
            {say(
              'Create or import a project in Project Hub first. Both the sidebar and Project Hub share the same project list.',
            )}
          </p>
          <Button size="small" icon={<Plus />} onClick={() => onOpenProjectHub(true)}>
            {say('New / Import Project…')}
          </Button>
        </div>
      )}
      {groups.map((group) => (
        <ProjectGroup
          key={group.project.id}
          project={group.project}
          sessions={group.sessions}
          SessionPlace={SessionPlace}
        />
      ))}
    </div>
  );
}
