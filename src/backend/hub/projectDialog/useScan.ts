import { useState } from 'react';
import { t } from '../../../shared/language';
import type { Inspection } from '../page/answers';
import { useHub } from '../page/HubPage';
import { type ProjectForm, withInspection } from './projectForm';

export interface Scan {
  isScanning: boolean;
  /** What the last scan has found. */
  found: Inspection | undefined;
  /** Looks into a folder and fills the form with what is there. */
  run(path: string, rescanTargets?: boolean): Promise<void>;
}

export function useScan(
  { profile, skipDocs, skipSkill }: ProjectForm,
  fill: (change: (form: ProjectForm) => ProjectForm) => void,
  setError: (error: string | undefined) => void,
): Scan {
  const { backend } = useHub();
  const [isScanning, setScanning] = useState(false);
  const [found, setFound] = useState<Inspection>();
  const run = async (path: string, rescanTargets = false) => {
    setError(undefined);
    if (!path.trim()) {
      setError(t('ui.0a7b0c1e8b14'));
      return;
    }
    setScanning(true);
    const answer = await backend('POST /api/projects/inspect', {
      path: path.trim(),
      target_profile: profile,
      rescan_targets: rescanTargets,
      skip_docs: skipDocs,
      skip_skill: skipSkill,
    });
    setScanning(false);
    setFound(answer.ok ? answer : undefined);
    if (answer.ok) fill((form) => withInspection(form, answer));
    else setError(answer.error);
  };
  return { isScanning, found, run };
}
