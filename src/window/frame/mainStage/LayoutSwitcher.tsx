import { useAtomValue } from 'jotai';
import { Columns2, Columns3, Grid2x2, List } from 'lucide-react';
import { t } from '../../../shared/language';
import type { LayoutMode } from '../../../shared/workspace';
import { type Segment, SegmentedSwitch } from '../../../ui';
import { layoutModeAtom } from '../../state/cells';
import { useFrameActions } from '../actions';

export function LayoutSwitcher() {
  const { handleChangeLayoutMode } = useFrameActions();
  return (
    <SegmentedSwitch
      label={t('navigation.terminalLayout')}
      segments={LAYOUTS}
      value={useAtomValue(layoutModeAtom)}
      onChange={handleChangeLayoutMode}
      small
      iconsOnly
      tourTarget="layout-switcher"
    />
  );
}

const LAYOUTS: readonly Segment<LayoutMode>[] = [
  { value: 'tabs', icon: <List />, label: t('ui.5ccd6533ea46') },
  { value: 'split-2', icon: <Columns2 />, label: t('ui.8ef8d57fbddd') },
  { value: 'split-3', icon: <Columns3 />, label: t('ui.060e38862893') },
  { value: 'grid-4', icon: <Grid2x2 />, label: t('ui.3111e781e565') },
];
