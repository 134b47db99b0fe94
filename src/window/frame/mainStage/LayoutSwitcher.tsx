/*
 * Lets the user choose how the terminals are arranged: the switch shows the mode in
 * `layoutModeAtom` and passes a choice to the frame's action, without setting the atom itself.
 */
import { useAtomValue } from 'jotai';
import { Columns2, Columns3, Grid2x2, List } from 'lucide-react';
import { say, t } from '../../../shared/language';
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

/**
 * The labels are looked up once, when this module is loaded, so the language has to be open before
 * it is imported.
 */
const LAYOUTS: readonly Segment<LayoutMode>[] = [
  { value: 'tabs', icon: <List />, label: say('Single Tab View') },
  { value: 'split-2', icon: <Columns2 />, label: say('2-Pane Resizable Split') },
  { value: 'split-3', icon: <Columns3 />, label: say('3-Pane Resizable Split (AGY + Claude + Codex)') },
  { value: 'grid-4', icon: <Grid2x2 />, label: say('2x2 4-Agent Grid') },
];
