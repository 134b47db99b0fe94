import { useEffect, useState } from 'react';
import type { Inspection } from '../../shared/answers/projects';
import { say } from '../../shared/language';
import { useHub } from '../page/hubPage';
import { type ProjectForm, withInspection } from './projectForm';

export interface Scan {
  isScanning: boolean;
  /** What has been found in the folder that the form names. */
  found: Inspection | undefined;
  /** Looks into a folder and fills the form with what is there. Answers why that failed, or nothing. */
  run(path: string, rescanTargets?: boolean): Promise<string | undefined>;
}

export function useScan(form: ProjectForm, fill: (change: (form: ProjectForm) => ProjectForm) => void): Scan {
  const { backend } = useHub();
  const [isScanning, setScanning] = useState(false);
  const [found, setFound] = useState<Inspection>();
  const { profile, skipDocs, skipSkill } = form;
  const inspect = (path: string, rescanTargets: boolean) =>
    backend('POST /api/projects/inspect', {
      path,
      target_profile: profile,
      rescan_targets: rescanTargets,
      skip_docs: skipDocs,
      skip_skill: skipSkill,
    });

  // What is left out changes the list of files to be written, and nothing that the user has typed since.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only these two ask anew
  useEffect(() => {
    if (!found) return;
    let isCurrent = true;
    void inspect(found.path, false).then((answer) => {
      if (isCurrent && answer.ok) setFound(answer);
    });
    return () => {
      isCurrent = false;
    };
  }, [skipDocs, skipSkill]);

  const run = async (path: string, rescanTargets = false) => {
    if (!path.trim()) return say('Enter or browse to an existing project directory first.');
    setScanning(true);
    const answer = await inspect(path.trim(), rescanTargets);
    setScanning(false);
    setFound(answer.ok ? answer : undefined);
    if (!answer.ok) return answer.error;
    fill((current) => withInspection(current, answer));
    return undefined;
  };
  return { isScanning, found: found?.path === form.path.trim() ? found : undefined, run };
}
