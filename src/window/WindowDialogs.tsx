/*
 * Gathers the window's dialogs and hands each the parts of the workbench it works with. Four of
 * them are driven by atoms read here: a value in the atom mounts the dialog, and its onClose puts
 * back null or false, which unmounts it. The others are rendered without a condition and get no
 * open flag, so whether they show anything is decided inside them.
 */
import { useAtom } from 'jotai';
import { Parts } from '../ui';
import { LaterAutopilot } from './autopilot/LaterAutopilot';
import { isAboutOpenAtom } from './frame/cells';
import { ProjectSettingsDialog } from './frame/ProjectSettingsDialog';
import { QuestionDialog } from './frame/QuestionDialog';
import { LaterHighlight } from './guide/commands/LaterHighlight';
import { LaterHints } from './guide/hints/LaterHints';
import { LaterTours } from './guide/tours/LaterTours';
import { AboutModal } from './identity/AboutModal';
import { LaterSetup } from './onboarding/LaterSetup';
import { QuickActionsDialog } from './quickActions/QuickActionsDialog';
import { LaterResultDialog } from './results/LaterResultDialog';
import { NewSessionModal } from './sessions/NewSessionModal';
import { localSettingsProjectAtom } from './state/projects/projectChanges';
import { questionAtom } from './state/question';
import { newSessionPresetAtom } from './state/sessions/newSession';
import type { Workbench } from './workbench';
import { WorktreeDialogs } from './worktrees/WorktreeDialogs';

/** The window's dialogs, each present only while it is open. */
export function WindowDialogs({ workbench }: { workbench: Workbench }) {
  const { window, hub, sessions, worktrees, projectChanges, quickActionsEditing } = workbench;
  // The preset is both the sign that the dialog is open and the data it starts from. Closing
  // unmounts the modal, so its component state begins anew next time.
  const [newSession, setNewSession] = useAtom(newSessionPresetAtom);
  // Holds the project itself and not a mere flag, so that onSave can pass the same project on to
  // rename. Saving leaves the atom as it is; onClose clears it.
  const [renamed, setRenamed] = useAtom(localSettingsProjectAtom);
  const [isAboutOpen, setAboutOpen] = useAtom(isAboutOpenAtom);
  // There is room for one question. Another one set while the dialog is open reaches the same
  // mounted dialog as a new prop, since the element has no key.
  const [question, setQuestion] = useAtom(questionAtom);
  return (
    <Parts>
      {renamed && (
        <ProjectSettingsDialog
          project={renamed}
          onSave={(name, description) => projectChanges.rename(renamed, name, description)}
          onClose={() => setRenamed(null)}
        />
      )}
      <WorktreeDialogs core={window.core} sessions={sessions} worktrees={worktrees} />
      {newSession && (
        <NewSessionModal
          preset={newSession}
          core={window.core}
          hub={hub}
          sessions={sessions}
          worktrees={worktrees}
          onClose={() => setNewSession(null)}
        />
      )}
      <LaterResultDialog window={window} sessions={sessions} />
      <LaterAutopilot window={window} />
      {isAboutOpen && <AboutModal onClose={() => setAboutOpen(false)} />}
      <LaterSetup window={window} />
      <LaterTours window={window} hub={hub} />
      <LaterHints window={window} hub={hub} />
      <LaterHighlight window={window} hub={hub} />
      <QuickActionsDialog editing={quickActionsEditing} />
      {question && <QuestionDialog question={question} onClose={() => setQuestion(null)} />}
    </Parts>
  );
}
