/*
 * Offers the two views as tabs, beside buttons that open the project dialog for an import or for a
 * new project. The active tab follows `viewAtom`, and a selection goes to the hub instead of being
 * kept here.
 */
import { useAtomValue } from 'jotai';
import { Plus } from 'lucide-react';
import { t } from '../../../shared/language';
import { Button, Tabs } from '../../../ui';
import { useHub } from '../page/HubPage';
import { viewAtom } from '../page/state';

export function ViewTabs() {
  const hub = useHub();
  // Also decides the panel id: 'setup' gives `viewBoardSetup`, anything else `viewProjects`. These
  // must match the ids of the panels, or the tabs point at nothing.
  const view = useAtomValue(viewAtom);
  return (
    <div className="view-tabs">
      <Tabs
        inDialog
        label={t('navigation.views')}
        tabs={[
          { id: 'projects', label: t('ui.34bd959edcbb'), elementId: 'tabProjects' },
          { id: 'setup', label: t('ui.4d4ef1e78b7e'), elementId: 'tabBoardSetup' },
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
          {t('ui.22da3eddb55b')}
        </Button>
        <Button
          id="btnOpenAddProject"
          size="small"
          look="plain"
          icon={<Plus />}
          onClick={() => hub.openDialog({ kind: 'project', mode: 'new' })}
        >
          {t('ui.6f8d17646237')}
        </Button>
      </div>
    </div>
  );
}
