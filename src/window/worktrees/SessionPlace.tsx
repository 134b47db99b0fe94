/*
 * Looks up the worktree that a session's folder belongs to and shows its branch, its folder or
 * both, as the caller's flags ask.
 */
import { useAtomValue } from 'jotai';
import { tooltip } from '../../ui';
import type { SessionPlace as SessionPlaceSlot } from '../frame/sidebar/SessionCard';
import { CwdPath } from './CwdPath';
import { placeText } from './factTexts';
import './places.css';
import { WorktreeChip } from './WorktreeChip';
import { worktreeOfFolder, worktreeOverviewsAtom } from './worktreeWatch';

/** Where a session works, as its row in the sidebar says it. */
export const SessionPlace: SessionPlaceSlot = ({ session, projectPath, branch, folder }) => {
  const { cwd } = session;
  // Without a known worktree the branch chip is left out, while the folder and the tooltip still
  // work from `cwd` alone.
  const worktree = worktreeOfFolder(useAtomValue(worktreeOverviewsAtom), projectPath, cwd);
  return (
    <span className="session-place" {...tooltip(placeText(worktree?.facts, cwd))}>
      {branch && worktree && <WorktreeChip {...worktree} cwd={cwd} compact />}
      {folder && <CwdPath cwd={cwd} projectPath={projectPath} testId="session-card-cwd" />}
    </span>
  );
};
