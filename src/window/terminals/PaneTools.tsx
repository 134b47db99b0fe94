/*
 * Draws the actions of a terminal pane from one list, once as a row of icon buttons and once as
 * entries of a menu, so both offer the same things in the same order. Search goes to the pane
 * through onSearch, closing to the frame's actions, and launching and restarting to the terminal
 * services.
 */
import { Ellipsis, Play, RotateCw, Search, Sparkles, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { agentProfileOf } from '../../shared/agents/profiles';
import { t } from '../../shared/language';
import type { WorkspaceSession } from '../../shared/workspace';
import { IconButton, MenuButton, MenuItem } from '../../ui';
import { useFrameActions } from '../frame/actions';
import { useTerminalServices } from './services';

interface PaneToolsProps {
  session: WorkspaceSession;
  onSearch: () => void;
}

interface Tool {
  label: string;
  icon: ReactNode;
  run: () => void;
}

/** What can be done with the terminal. A pane without room for it all folds it into one menu. */
export function PaneTools({ session, onSearch }: PaneToolsProps) {
  const { id, agentType } = session;
  const { handleCloseSession } = useFrameActions();
  const { sessions } = useTerminalServices();
  const profile = agentProfileOf(agentType);
  // The labels also serve as React keys below, so no two tools may share one.
  const tools: Tool[] = [
    { label: t('ui.1828c6430a3c'), icon: <Search />, run: onSearch },
    {
      label: t('ui.eeb54b76cf54', { p0: profile.command || 'agent' }),
      icon: <Play />,
      // A plain shell names no agent to launch, so claude is started there.
      run: () => void sessions.handleLaunchAgentInSession(id, agentType === 'shell' ? 'claude' : agentType),
    },
    {
      label: t('ui.2fa7e5a489d0'),
      icon: <RotateCw />,
      run: () => void sessions.handleRestartSession(id, false),
    },
  ];
  // Offered only where the agent's profile has arguments for resuming. It differs from the restart
  // above in the flag alone.
  if (profile.resumeArgs.length > 0) {
    tools.push({
      label: t('ui.ae4037fdcfed', { p0: profile.name }),
      icon: <Sparkles />,
      run: () => void sessions.handleRestartSession(id, true),
    });
  }
  // Added after the optional tool, so that closing stays last in both forms.
  tools.push({ label: t('ui.613488436c92'), icon: <Trash2 />, run: () => handleCloseSession(id) });
  return (
    <div className="pane-tools">
      {tools.map(({ label, icon, run }) => (
        <IconButton key={label} label={label} icon={icon} onClick={run} />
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
