/*
 * Draws the tabs for the page's two views and, beside them, the buttons that import or create a
 * project. The active tab follows `viewAtom`, and a selection goes through the hub. Both buttons
 * open the same kind of dialog and differ only in its `mode`.
 */
import { useAtomValue } from 'jotai';
import { Plus } from 'lucide-react';
import { say, t } from '../../shared/language';
import { Button, Tabs } from '../../ui';
import { useHub } from '../page/hubPage';
import { viewAtom } from '../page/state';

export function ViewTabs() {
  const hub = useHub();
  // Also picks the `panelId`: 'setup' gives 'viewBoardSetup', anything else 'viewProjects'. These
  // must match the element ids of the views for the tabs to point at their panel.
  const view = useAtomValue(viewAtom);
  return (
    <div className="view-tabs">
      <Tabs
        inDialog
        label={t('navigation.views')}
        tabs={[
          { id: 'projects', label: say('projects.hub (Project Hub)'), elementId: 'tabProjects' },
          { id: 'setup', label: say('board_setup.doctor (Wiring and Recovery)'), elementId: 'tabBoardSetup' },
        ]}
        active={view}
        panelId={view === 'setup' ? 'viewBoardSetup' : 'viewProjects'}
        onSelect={(next) => hub.switchView(next)}
      />
      <div className="view-tabs-tools">
        <Button
          id="btnOpenImportProject"
          size="small"
          look="plain"
          onClick={() => hub.openDialog({ kind: 'project', mode: 'import' })}
        >
          {say('Import Existing Project')}
        </Button>
        <Button
          id="btnOpenAddProject"
          size="small"
          look="plain"
          icon={<Plus />}
          onClick={() => hub.openDialog({ kind: 'project', mode: 'new' })}
        >
          {say('New Project')}
        </Button>
      </div>
    </div>
  );
}
