/*
 * Draws the bar across the top, with the place and version, the switch between views, the board
 * pill and the buttons for the catalog and settings dialogs. The view comes from `viewAtom`, and
 * the bar keeps no copy of it: a click goes to the hub, and the marked segment changes once the
 * atom does.
 */
import { useAtomValue } from 'jotai';
import { Download, LayoutGrid, Settings, SquareTerminal, Stethoscope } from 'lucide-react';
import { APP_VERSION_INFO } from '../../../shared/appInfo';
import { t } from '../../../shared/language';
import { Button, SegmentedSwitch, Tag } from '../../../ui';
import { useHub } from '../page/HubPage';
import { viewAtom } from '../page/state';
import { BoardPill } from './BoardPill';
import './TopBar.css';

/**
 * The 'coding' segment is special: it goes to `openWorkspace`, while the other two are handed to
 * `switchView`. A new segment needs a view that `switchView` accepts, or a case of its own in
 * `onChange`. Both buttons repeat their word as `aria-label`, so they keep a name even where the
 * word is not displayed.
 */
export function TopBar() {
  const hub = useHub();
  // Only 'setup' has its own breadcrumb; any other value reads as the projects hub.
  const view = useAtomValue(viewAtom);
  return (
    <nav className="top-bar" aria-label={t('ui.cd19607da167')}>
      <div className="top-bar-place">
        <strong>Pelm</strong>
        <code id="vavBreadcrumb">{view === 'setup' ? 'board_setup.doctor' : 'projects.hub'}</code>
        <Tag className="top-bar-version">{APP_VERSION_INFO.displayVersion}</Tag>
      </div>
      <SegmentedSwitch
        label={t('navigation.views')}
        segments={[
          {
            value: 'projects',
            label: t('ui.ec6754f16848'),
            icon: <LayoutGrid />,
            elementId: 'topModeProjects',
          },
          {
            value: 'coding',
            label: t('navigation.workspace'),
            icon: <SquareTerminal />,
            tooltip: t('ui.e72759dbc461'),
            elementId: 'topModeCoding',
          },
          {
            value: 'setup',
            label: t('ui.37242164aacb'),
            icon: <Stethoscope />,
            elementId: 'topModeDoctor',
          },
        ]}
        value={view}
        onChange={(next) => (next === 'coding' ? hub.openWorkspace() : hub.switchView(next))}
      />
      <div className="top-bar-tools">
        <BoardPill />
        <Button
          id="btnOpenDownloads"
          size="small"
          look="plain"
          icon={<Download />}
          aria-label={t('ui.78f24a2012cf')}
          tooltip={t('ui.9c178ec24a89')}
          onClick={() => hub.openDialog({ kind: 'catalog' })}
        >
          <span className="top-bar-word">{t('ui.78f24a2012cf')}</span>
        </Button>
        <Button
          id="btnOpenSettings"
          size="small"
          look="plain"
          icon={<Settings />}
          aria-label={t('ui.74a883a037bc')}
          tooltip={t('ui.8ce21491fdd3')}
          onClick={() => hub.openDialog({ kind: 'settings' })}
        >
          <span className="top-bar-word">{t('ui.74a883a037bc')}</span>
        </Button>
      </div>
    </nav>
  );
}
