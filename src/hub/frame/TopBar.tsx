/*
 * Draws the bar at the top of the page: the place and version, the switch between views, the
 * board's state and the buttons for catalog and settings. It keeps no state of its own. What is
 * selected comes from `viewAtom`, and each click goes to the hub, which switches the view, opens
 * the workspace or opens a dialog.
 */
import { useAtomValue } from 'jotai';
import { Download, LayoutGrid, Settings, SquareTerminal, Stethoscope } from 'lucide-react';
import { APP_VERSION_INFO } from '../../shared/appInfo';
import { say, t } from '../../shared/language';
import { Button, SegmentedSwitch, Tag } from '../../ui';
import { useHub } from '../page/hubPage';
import { viewAtom } from '../page/state';
import { BoardPill } from './BoardPill';
import './TopBar.css';

export function TopBar() {
  const hub = useHub();
  // Feeds both the breadcrumb and the selected segment, so the two cannot disagree. The breadcrumb
  // tests for 'setup' alone; any other view reads as 'projects.hub'.
  const view = useAtomValue(viewAtom);
  // The 'coding' segment is an action rather than a view of this page: choosing it calls
  // `openWorkspace`, while the other two values go to `switchView`. A new segment is passed to
  // `switchView` unless `onChange` learns of it. The tool buttons repeat their word as
  // `aria-label`, so they keep a name even where the word is not displayed.
  return (
    <nav className="top-bar" aria-label={say('Studio Navigation')}>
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
            label: say('Projects Hub'),
            icon: <LayoutGrid />,
            elementId: 'topModeProjects',
          },
          {
            value: 'coding',
            label: t('navigation.workspace'),
            icon: <SquareTerminal />,
            tooltip: say('Coding Workspace (Terminals / Debug / Output / Deploy)'),
            elementId: 'topModeCoding',
          },
          {
            value: 'setup',
            label: say('Hardware Doctor'),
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
          aria-label={say('Catalog / Downloads')}
          tooltip={say(
            'Download hardware profiles, board documentation, project resources, and AI skills / tools',
          )}
          onClick={() => hub.openDialog({ kind: 'catalog' })}
        >
          <span className="top-bar-word">{say('Catalog / Downloads')}</span>
        </Button>
        <Button
          id="btnOpenSettings"
          size="small"
          look="plain"
          icon={<Settings />}
          aria-label={say('Settings')}
          tooltip={say(
            'Configure the default project directory, programming language, and target connection',
          )}
          onClick={() => hub.openDialog({ kind: 'settings' })}
        >
          <span className="top-bar-word">{say('Settings')}</span>
        </Button>
      </div>
    </nav>
  );
}
