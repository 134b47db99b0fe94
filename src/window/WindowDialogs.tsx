import { useAtom } from 'jotai';
import { ProjectSettingsDialog } from './frame/ProjectSettingsDialog';
import { QuickActionsDialog } from './quickActions/QuickActionsDialog';
import { localSettingsProjectAtom } from './state/projectChanges';
import type { Workbench } from './workbench';

/** The window's dialogs, each present only while it is open. */
export function WindowDialogs({ workbench }: { workbench: Workbench }) {
  const [renamed, setRenamed] = useAtom(localSettingsProjectAtom);
  return (
    <>
      {renamed && (
        <ProjectSettingsDialog
          project={renamed}
          onSave={(name, description) => workbench.projectChanges.rename(renamed, name, description)}
          onClose={() => setRenamed(null)}
        />
      )}
      <QuickActionsDialog editing={workbench.quickActionsEditing} />
    </>
  );
}
