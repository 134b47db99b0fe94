import { useState } from 'react';
import { t } from '../../../shared/language';
import type { Inspection } from '../page/answers';
import { useHub } from '../page/HubPage';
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
  const run = async (path: string, rescanTargets = false) => {
    if (!path.trim()) return t('ui.0a7b0c1e8b14');
    setScanning(true);
    const answer = await backend('POST /api/projects/inspect', {
      path: path.trim(),
      target_profile: form.profile,
      rescan_targets: rescanTargets,
      skip_docs: form.skipDocs,
      skip_skill: form.skipSkill,
    });
    setScanning(false);
    setFound(answer.ok ? answer : undefined);
    if (!answer.ok) return answer.error;
    fill((current) => withInspection(current, answer));
    return undefined;
  };
  return { isScanning, found: found?.path === form.path.trim() ? found : undefined, run };
}
