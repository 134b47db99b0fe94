/*
 * Draws the clean-up and new-feature dialogs when their atoms say so, so that any part of the
 * window can open them by setting an atom. Closing a dialog resets its atom, and a clean-up or a
 * new worktree has the worktree watch refresh.
 */
import { useAtom, useAtomValue } from 'jotai';
import type { CodingArea } from '../../shared/contract/codingArea';
import { later } from '../frame/later';
import { activeProjectAtom } from '../state/projects/projects';
import type { Sessions } from '../state/sessions/sessions';
import { defaultCwdAtom } from '../state/workspace/boot';
import { isCleanGitModalOpenAtom, newFeatureProjectAtom } from './dialogs';
import type { WorktreeWatch } from './worktreeWatch';

/**
 * The import sits inside the function, so a dialog's code is not loaded along with this module.
 */
const CleanGitModal = later(async () => (await import('./cleanGit/CleanGitModal')).CleanGitModal);
const NewFeatureModal = later(async () => (await import('./newFeature/NewFeatureModal')).NewFeatureModal);

interface WorktreeDialogsProps {
  core: CodingArea;
  sessions: Pick<Sessions, 'handleCreateSession'>;
  worktrees: Pick<WorktreeWatch, 'refresh'>;
}

/** The two ends of a worktree's life: a new feature, and the clean-up. */
export function WorktreeDialogs({ core, sessions, worktrees }: WorktreeDialogsProps) {
  const [isCleanGitOpen, setCleanGitOpen] = useAtom(isCleanGitModalOpenAtom);
  // The atom holds the project itself, and null means closed. Its id is also the dialog's key, so
  // another project gets a fresh dialog without the former one's state.
  const [featureProject, setFeatureProject] = useAtom(newFeatureProjectAtom);
  const project = useAtomValue(activeProjectAtom);
  const defaultCwd = useAtomValue(defaultCwdAtom);
  return (
    <>
      {isCleanGitOpen && (
        <CleanGitModal
          core={core}
          projectName={project?.name ?? ''}
          projectPath={project ? project.path : defaultCwd || '/'}
          onCleaned={() => worktrees.refresh()}
          onClose={() => setCleanGitOpen(false)}
        />
      )}
      {featureProject && (
        <NewFeatureModal
          key={featureProject.id}
          core={core}
          project={featureProject}
          onWorktreeCreated={() => worktrees.refresh()}
          onCreate={(session) => sessions.handleCreateSession(session)}
          onClose={() => setFeatureProject(null)}
        />
      )}
    </>
  );
}
