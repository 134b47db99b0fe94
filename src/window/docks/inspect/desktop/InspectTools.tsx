/*
 * Supplies the tool row and the controls that the live, native and web views have in common.
 * `InspectTools` puts what a view adds between the start or stop button and the Clear button. The
 * components keep no state: they read the atoms of the `DesktopInspect` they are given and pass
 * clicks on to its methods.
 */
import { useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import { say, t } from '../../../../shared/language';
import { Button, SegmentedSwitch } from '../../../../ui';
import { Toolbar } from '../parts/Toolbar';
import type { DesktopInspect } from './desktopInspect';

interface InspectToolsProps {
  tab: DesktopInspect;
  /** The words of the button that starts or stops the program. */
  appLabel: string;
  /**
   * Joined with a dot between the two, so `['Web', 'src/main.tsx']` reads `Web · src/main.tsx`.
   */
  badge: [kind: string, subject: string];
  children: ReactNode;
}

/** The tool row around what one kind of program adds to it. */
export function InspectTools({ tab, appLabel, badge, children }: InspectToolsProps) {
  const isBusy = useAtomValue(tab.isBusyAtom);
  // True for a native capture alone too, so Clear can drop a picture that has no note or
  // selection.
  const hasContent = useAtomValue(tab.hasContentAtom);
  return (
    <Toolbar
      label={say('Desktop UI preview, window inspector, and screenshot handoff')}
      badge={badge.join(' · ')}
    >
      <Button size="small" busy={isBusy} onClick={() => tab.toggleApp()}>
        {appLabel}
      </Button>
      {children}
      <Button size="small" look="plain" disabled={!hasContent} onClick={() => tab.clear()}>
        {t('desktop.inspect.clearSelection')}
      </Button>
    </Toolbar>
  );
}

interface ToolProps {
  tab: DesktopInspect;
  disabled?: boolean;
}

/**
 * The switch shows the tab's own `inspectMode`, not the last click, so it moves once the view
 * state has changed.
 */
export function PickingSwitch({ tab, disabled }: ToolProps) {
  const { inspectMode } = useAtomValue(tab.viewAtom);
  return (
    <SegmentedSwitch
      small
      label={say('Interaction mode')}
      segments={[
        { value: 'interact', label: t('desktop.inspect.interact'), disabled },
        { value: 'select', label: t('desktop.inspect.selectElement'), disabled },
      ]}
      value={inspectMode ? 'select' : 'interact'}
      onChange={(mode) => tab.setPicking(mode === 'select')}
    />
  );
}

/**
 * The web view passes no `disabled`, which keeps the button usable there at any time.
 */
export function ReloadButton({ tab, disabled }: ToolProps) {
  return (
    <Button size="small" look="plain" disabled={disabled} onClick={() => tab.reload()}>
      {t('desktop.inspect.reload')}
    </Button>
  );
}

/** The app button once more, in a notice. */
export function StageAppButton({ tab, children }: { tab: DesktopInspect; children: string }) {
  // Shares `isBusyAtom` with the button in the tool row, so neither can start a second action
  // while one is under way.
  return (
    <Button disabled={useAtomValue(tab.isBusyAtom)} onClick={() => tab.toggleApp()}>
      {children}
    </Button>
  );
}

/**
 * `undefined`, as before the first answer about the program, counts as not running and gives the
 * launch label.
 */
export const appLabelOf = (isRunning: boolean | undefined) =>
  isRunning ? t('desktop.inspect.stopApp') : t('desktop.inspect.launchApp');
