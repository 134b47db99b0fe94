/*
 * Shows the title and swaps it for a RenameField while isRenaming is set; a double click or the
 * pencil sets it, and the field's onClose clears it. Presses in the field and on the pencil stop
 * here, because the pane's own handler selects the session and may move the keyboard to the
 * terminal.
 */
import { Pencil } from 'lucide-react';
import { useState } from 'react';
import { say } from '../../../shared/language';
import type { WorkspaceSession } from '../../../shared/workspace';
import { IconButton, tooltip } from '../../../ui';
import { useFrameActions } from '../../frame/actions';
import { RenameField } from '../../frame/sidebar/RenameField';

/** The session's name; a double press changes it. */
export function PaneName({ session: { id, title } }: { session: WorkspaceSession }) {
  const { handleRenameSession } = useFrameActions();
  // Belongs to this pane alone: a pane that goes away drops an unfinished rename.
  const [isRenaming, setRenaming] = useState(false);
  if (isRenaming) {
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps presses from the pane
      <div className="pane-name pane-name--renaming" onMouseDown={(event) => event.stopPropagation()}>
        <RenameField
          title={title}
          onCommit={(name) => handleRenameSession(id, name)}
          onClose={() => setRenaming(false)}
        />
      </div>
    );
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button inside is for the keyboard
    <div className="pane-name" onDoubleClick={() => setRenaming(true)}>
      <span {...tooltip(say('{p0} (Double-click to rename)', { p0: title }))}>{title}</span>
      <IconButton
        size="row"
        label={say('Rename terminal')}
        icon={<Pencil />}
        onMouseDown={(event) => event.stopPropagation()}
        onClick={() => setRenaming(true)}
      />
    </div>
  );
}
