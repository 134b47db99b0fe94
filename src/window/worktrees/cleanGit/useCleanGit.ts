/*
 * Holds the state of the clean-up dialog and moves it from a scan to a clean-up and on to the
 * ticks that remain. The first scan starts on mounting, and inspect can start another. Each scan,
 * also the one that comes back with a clean-up, passes through withProjects before it is stored,
 * so the ticks are derived from rows already marked. A call that rejects becomes a failed
 * inspection or a failed result instead of an unhandled error.
 */
import { useStore } from 'jotai';
import { useCallback, useEffect, useRef, useState } from 'react';
import type { CodingArea } from '../../../shared/contract/codingArea';
import { errorText } from '../../../shared/errorText';
import {
  type CleanGitInspection,
  type CleanGitProgress,
  type CleanGitResult,
  failedCleanup,
  failedInspection,
} from '../../../shared/git/cleanGit';
import { t } from '../../../shared/language';
import { allProjectsAtom } from '../../state/projects/projects';
import { NOTHING, recommendedSelection, requestFor, retainSelection, withProjects } from './selection';

export type CleanGitCore = Pick<CodingArea, 'inspectCleanGit' | 'executeCleanGit'>;

/** Scans the project's repository, and keeps what was found, what is ticked and what the clean-up did. */
export function useCleanGit(core: CleanGitCore, projectPath: string) {
  const [activity, setActivity] = useState<'loading' | 'executing' | undefined>('loading');
  const [inspection, setInspection] = useState<CleanGitInspection>();
  const [selection, setSelection] = useState(NOTHING);
  const [progress, setProgress] = useState<CleanGitProgress>();
  const [result, setResult] = useState<CleanGitResult>();
  /** Only the latest scan counts. */
  const turn = useRef(0);
  // A ref changes at once, while `activity` keeps its value until the next render, so this also
  // stops a second call made before that.
  const isExecuting = useRef(false);
  const store = useStore();

  const inspect = useCallback(async () => {
    if (isExecuting.current) return;
    // A newer scan raises the number, after which the reports and the result of an older one are
    // ignored.
    const own = ++turn.current;
    setActivity('loading');
    setResult(undefined);
    setProgress(undefined);
    // Without a path the core is not asked, and the failed inspection carries the reason.
    const scan = projectPath
      ? await core
          .inspectCleanGit(projectPath, true, (report) => own === turn.current && setProgress(report))
          .catch((error: unknown) => failedInspection(projectPath, errorText(error)))
      : failedInspection('', t('gitClean.noPath'));
    if (own !== turn.current) return;
    const found = withProjects(scan, store.get(allProjectsAtom));
    setInspection(found);
    setSelection(recommendedSelection(found));
    setActivity(undefined);
  }, [core, projectPath, store]);
  useEffect(() => void inspect(), [inspect]);

  const execute = async () => {
    if (!inspection || activity || isExecuting.current) return;
    isExecuting.current = true;
    setActivity('executing');
    setProgress(undefined);
    const answer = await core
      .executeCleanGit(requestFor(inspection, selection), setProgress)
      .catch((error: unknown) => failedCleanup(errorText(error)));
    setResult(answer);
    if (answer.updatedInspection) {
      const left = withProjects(answer.updatedInspection, store.get(allProjectsAtom));
      setInspection(left);
      // `inspection` is still the scan from before the clean-up here, since setInspection takes
      // effect with the next render. retainSelection needs that one to compare the heads.
      setSelection(retainSelection(left, selection, inspection));
    }
    isExecuting.current = false;
    setActivity(undefined);
  };

  return { activity, inspection, selection, setSelection, progress, result, inspect, execute };
}
