import { useAtomValue } from 'jotai';
import { CatalogDialog } from '../catalog/CatalogDialog';
import { dialogAtom } from '../page/state';
import { ProjectDialog } from '../projectDialog/ProjectDialog';
import { DeleteProjectDialog } from '../projects/DeleteProjectDialog';
import { LoadModulesDialog } from '../projects/LoadModulesDialog';
import { RunReportDialog } from '../projects/RunReportDialog';
import { StudioSettingsDialog } from './StudioSettingsDialog';

export function HubDialogs() {
  const dialog = useAtomValue(dialogAtom);
  switch (dialog?.kind) {
    case 'project':
      return <ProjectDialog dialog={dialog} />;
    case 'modules':
      return <LoadModulesDialog project={dialog.project} />;
    case 'delete':
      return <DeleteProjectDialog project={dialog.project} />;
    case 'runReport':
      return dialog.project.run_report && <RunReportDialog report={dialog.project.run_report} />;
    case 'settings':
      return <StudioSettingsDialog />;
    case 'catalog':
      return <CatalogDialog />;
    case undefined:
      return null;
  }
}
