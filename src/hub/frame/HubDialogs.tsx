/*
 * Draws the dialog that `dialogAtom` holds, or an empty layer when it holds none. As the atom has
 * one value, one dialog is open at a time, and setting another replaces it. The `kind` picks the
 * component and narrows the type, which gives each case its own fields.
 */
import { useAtomValue } from 'jotai';
import { Part } from '../../ui';
import { CatalogDialog } from '../catalog/CatalogDialog';
import { dialogAtom, type OpenDialog } from '../page/state';
import { ProjectDialog } from '../projectDialog/ProjectDialog';
import { DeleteProjectDialog } from '../projects/DeleteProjectDialog';
import { LoadModulesDialog } from '../projects/LoadModulesDialog';
import { RunReportDialog } from '../projects/RunReportDialog';
import { StudioSettingsDialog } from './StudioSettingsDialog';

export function HubDialogs() {
  const dialog = useAtomValue(dialogAtom);
  return (
    <div className="ui-layers">
      <Part>{dialog && contentOf(dialog)}</Part>
    </div>
  );
}

function contentOf(dialog: OpenDialog) {
  switch (dialog.kind) {
    case 'project':
      return <ProjectDialog dialog={dialog} />;
    case 'modules':
      return <LoadModulesDialog project={dialog.project} />;
    case 'delete':
      return <DeleteProjectDialog project={dialog.project} />;
    case 'runReport':
      // A project without a report draws nothing, though the atom still holds the dialog.
      return dialog.project.run_report && <RunReportDialog report={dialog.project.run_report} />;
    case 'settings':
      return <StudioSettingsDialog />;
    case 'catalog':
      return <CatalogDialog />;
  }
}
