import { useAtom, useAtomValue } from 'jotai';
import { lazy, Suspense } from 'react';
import type { CodingArea } from '../../shared/contract/codingArea';
import { activeProjectAtom } from '../state/projects/projects';
import type { Sessions } from '../state/sessions/sessions';
import { defaultCwdAtom } from '../state/workspace/boot';
import { isCleanGitModalOpenAtom, newFeatureProjectAtom } from './dialogs';
import type { WorktreeWatch } from './worktreeWatch';

const CleanGitModal = lazy(async () => ({
  default: (await import('./cleanGit/CleanGitModal')).CleanGitModal,
}));
const NewFeatureModal = lazy(async () => ({
  default: (await import('./newFeature/NewFeatureModal')).NewFeatureModal,
}));

interface WorktreeDialogsProps {
  core: CodingArea;
  sessions: Pick<Sessions, 'handleCreateSession'>;
  worktrees: Pick<WorktreeWatch, 'refresh'>;
}

/** The two ends of a worktree's life: a new feature, and the clean-up. */
export function WorktreeDialogs({ core, sessions, worktrees }: WorktreeDialogsProps) {
  const [isCleanGitOpen, setCleanGitOpen] = useAtom(isCleanGitModalOpenAtom);
  const [featureProject, setFeatureProject] = useAtom(newFeatureProjectAtom);
  const project = useAtomValue(activeProjectAtom);
  const defaultCwd = useAtomValue(defaultCwdAtom);
  return (
    <Suspense>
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
          core={core}
          project={featureProject}
          onWorktreeCreated={() => worktrees.refresh()}
          onCreate={(session) => sessions.handleCreateSession(session)}
          onClose={() => setFeatureProject(null)}
        />
      )}
    </Suspense>
  );
}
