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
import { NOTHING, recommendedSelection, requestFor, retainSelection } from './selection';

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
  const isExecuting = useRef(false);

  const inspect = useCallback(async () => {
    if (isExecuting.current) return;
    const own = ++turn.current;
    setActivity('loading');
    setResult(undefined);
    setProgress(undefined);
    const found = projectPath
      ? await core
          .inspectCleanGit(projectPath, true, (report) => own === turn.current && setProgress(report))
          .catch((error: unknown) => failedInspection(projectPath, errorText(error)))
      : failedInspection('', t('gitClean.noPath'));
    if (own !== turn.current) return;
    setInspection(found);
    setSelection(recommendedSelection(found));
    setActivity(undefined);
  }, [core, projectPath]);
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
      setInspection(answer.updatedInspection);
      setSelection(retainSelection(answer.updatedInspection, selection, inspection));
    }
    isExecuting.current = false;
    setActivity(undefined);
  };

  return { activity, inspection, selection, setSelection, progress, result, inspect, execute };
}
