import { useAtom } from 'jotai';
import { ProjectSettingsDialog } from './frame/ProjectSettingsDialog';
import { QuickActionsDialog } from './quickActions/QuickActionsDialog';
import { NewSessionDialog } from './sessions/NewSessionDialog';
import { newSessionAtom } from './state/newSession';
import { localSettingsProjectAtom } from './state/projectChanges';
import type { Workbench } from './workbench';

/** The window's dialogs, each present only while it is open. */
export function WindowDialogs({ workbench }: { workbench: Workbench }) {
  const [renamed, setRenamed] = useAtom(localSettingsProjectAtom);
  const [newSession, setNewSession] = useAtom(newSessionAtom);
  const { hub, sessions, worktrees } = workbench;
  return (
    <>
      {renamed && (
        <ProjectSettingsDialog
          project={renamed}
          onSave={(name, description) => workbench.projectChanges.rename(renamed, name, description)}
          onClose={() => setRenamed(null)}
        />
      )}
      {newSession && (
        <NewSessionDialog
          preset={newSession}
          core={workbench.window.core}
          {...{ hub, sessions, worktrees }}
          onClose={() => setNewSession(null)}
        />
      )}
      <QuickActionsDialog editing={workbench.quickActionsEditing} />
    </>
  );
}
