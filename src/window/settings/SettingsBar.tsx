/*
 * Draws the header of the settings screen: the file's path, the switch between form and raw text,
 * and the buttons. It keeps no state of its own. The mode comes from the parent and changes go
 * back through `onModeChange`; opening and resetting the file go to `editing`, while starting a
 * session and leaving the screen go to the frame's actions.
 */
import { useAtomValue } from 'jotai';
import { ExternalLink, FileJson, SlidersHorizontal, SquareTerminal, X } from 'lucide-react';
import { say } from '../../shared/language';
import { Button, SegmentedSwitch, tooltip } from '../../ui';
import { useFrameActions } from '../frame/actions';
import { PanelGuideButton } from '../frame/PanelGuideButton';
import { settingsSnapshotAtom } from '../state/settings';
import type { SettingsEditing } from './editing';

/**
 * These are also the values of the switch's segments, so the switch can hand its value straight to
 * `onModeChange`.
 */
export type EditorMode = 'ui' | 'json';

interface SettingsBarProps {
  /**
   * The reset button calls `handleResetPath` without a path, which its tooltip presents as
   * resetting all settings.
   */
  editing: SettingsEditing;
  mode: EditorMode;
  onModeChange: (mode: EditorMode) => void;
}

export function SettingsBar({ editing, mode, onModeChange }: SettingsBarProps) {
  const { openNewSession, onOpenWorkspace } = useFrameActions();
  // `||` covers both a snapshot that is not there yet and one with an empty path. The fallback is
  // only shown, in the header and its tooltip; no button passes it on.
  const path =
    useAtomValue(settingsSnapshotAtom)?.path || '~/Library/Application Support/brenvik/settings.json';
  // Serves twice, as the heading and as the label of the mode switch.
  const title = say('Settings (Vav Schema-Driven UI)');
  return (
    <header className="settings-bar">
      <div className="settings-bar-title">
        <SlidersHorizontal size={16} />
        <h1>{title}</h1>
        <FileJson size={14} />
        <code {...tooltip(path)}>
          <bdi>{path}</bdi>
        </code>
      </div>
      <div className="settings-bar-tools">
        <SegmentedSwitch
          label={title}
          tourTarget="settings-mode-toggle"
          segments={[
            { value: 'ui', label: say('Schema UI') },
            { value: 'json', label: say('{ } settings.json') },
          ]}
          value={mode}
          onChange={onModeChange}
        />
        <Button
          look="plain"
          size="small"
          icon={<ExternalLink />}
          tooltip={say('Open settings.json in external editor')}
          onClick={() => editing.openExternalJson()}
        >
          {say('Open File')}
        </Button>
        <Button
          look="plain"
          size="small"
          tooltip={say('Reset all settings in settings.json to defaults')}
          onClick={() => editing.handleResetPath()}
        >
          {say('Reset Defaults')}
        </Button>
        <Button
          look="plain"
          size="small"
          icon={<SquareTerminal />}
          tooltip={say('Spawn a Pi Agent terminal with current settings.json configuration')}
          onClick={() => openNewSession('pi')}
        >
          {say('Launch Pi Agent')}
        </Button>
        <PanelGuideButton panelId="settings" testId="panel-guide-settings" />
        <Button
          size="small"
          icon={<X />}
          tooltip={say('Return to Coding Workspace (Esc)')}
          onClick={onOpenWorkspace}
        >
          {say('Close')}
        </Button>
      </div>
    </header>
  );
}
