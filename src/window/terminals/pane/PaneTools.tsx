/*
 * Builds one list of tools for the session and draws it twice, as a row of icon buttons and as the
 * items of a menu, so both offer the same actions in the same order. Closing goes through the
 * actions of the frame, starting and restarting through the terminal services.
 */
import { Ellipsis, Play, RotateCw, Search, Sparkles, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { agentProfileOf } from '../../../shared/agents/profiles';
import { say, t } from '../../../shared/language';
import type { WorkspaceSession } from '../../../shared/workspace';
import { IconButton, MenuButton, MenuItem } from '../../../ui';
import { useFrameActions } from '../../frame/actions';
import { useTerminalServices } from '../services';

interface PaneToolsProps {
  session: WorkspaceSession;
  onSearch: () => void;
}

interface Tool {
  /**
   * Also the React key in both drawings, so no two tools may share a label.
   */
  label: string;
  icon: ReactNode;
  /**
   * The icon buttons skip it from the second click of a quick series on: detail is 1 for the first
   * click, 2 for the next, and 0 from the keyboard, which still runs it. The menu calls it
   * directly.
   */
  run: () => void;
}

/** What can be done with the terminal. A pane without room for it all folds it into one menu. */
export function PaneTools({ session, onSearch }: PaneToolsProps) {
  const { id, agentType } = session;
  const { handleCloseSession } = useFrameActions();
  const { sessions } = useTerminalServices();
  const profile = agentProfileOf(agentType);
  const tools: Tool[] = [
    { label: say('Search in terminal (xterm search)'), icon: <Search />, run: onSearch },
    {
      label: say('Run {p0} command in terminal', { p0: profile.command || 'agent' }),
      icon: <Play />,
      // A shell has no agent of its own, so it gets 'claude'; other sessions launch their own
      // type.
      run: () => void sessions.handleLaunchAgentInSession(id, agentType === 'shell' ? 'claude' : agentType),
    },
    {
      label: say('Restart terminal & agent'),
      icon: <RotateCw />,
      run: () => void sessions.handleRestartSession(id, false),
    },
  ];
  // Offered only where the profile has arguments for resuming. It is pushed before the closing
  // tool, which thus stays last.
  if (profile.resumeArgs.length > 0) {
    tools.push({
      label: say('Restart {p0} with --continue', { p0: profile.name }),
      icon: <Sparkles />,
      run: () => void sessions.handleRestartSession(id, true),
    });
  }
  tools.push({ label: say('Close terminal session'), icon: <Trash2 />, run: () => handleCloseSession(id) });
  return (
    <div className="pane-tools">
      {tools.map(({ label, icon, run }) => (
        <IconButton
          key={label}
          label={label}
          icon={icon}
          // By the second press of a double one another pane may stand under the pointer.
          onClick={({ detail }) => detail < 2 && run()}
        />
      ))}
      <MenuButton className="pane-more" label={t('handover.actions')} icon={<Ellipsis />} align="end">
        {tools.map(({ label, icon, run }) => (
          <MenuItem key={label} icon={icon} onSelect={run}>
            {label}
          </MenuItem>
        ))}
      </MenuButton>
    </div>
  );
}
