/*
 * Describes the four tabs of the board's dock: label, icon, tooltip and a small live tag. The tags
 * are components of their own that read the store's atoms, so a change in the apps, the twin, the
 * crash report or the simulator draft renders the tag again without a new call of tabFaces.
 */
import { useAtomValue } from 'jotai';
import { Activity, Bug, Rocket, Scan } from 'lucide-react';
import { say } from '../../../shared/language';
import type { DockTab } from '../../../shared/workspace';
import { Tag } from '../../../ui';
import { dockProjectAtom } from '../cells';
import type { DockTabFace } from '../frame/DockFrame';
import { guiSimulatorDraftByTargetAtom } from '../handoff/drafts';
import { UNKNOWN } from './blocks';
import { factsOf } from './io/twinFacts';
import { diagReportAtom, inventoryDataAtom, managedAppsAtom, twinDataAtom } from './state/cells';

/** The labels are the same in every language. */
export const tabFaces = (): Record<DockTab, DockTabFace> => ({
  deploy: {
    label: 'deploy.apps',
    icon: <Rocket />,
    tag: <RunningTag />,
    tooltip: say(
      'Build & Deploy Active Project, Control Running Target Apps, and Inspect stdout/SHA-256 Receipts',
    ),
  },
  output: {
    label: 'board.io_twin',
    icon: <Activity />,
    tag: <TwinTag />,
    tooltip: say(
      'Live Hardware I/O Stimulus (LEDs, S7/S8 Buttons), MCU+ Co-Processors, and X27 Pinout Reference',
    ),
  },
  debug: {
    label: 'diagnose.logs',
    icon: <Bug />,
    tag: <CrashTag />,
    tooltip: say('On-Target GDB Crash Stack Trace, strace Syscalls, Kernel dmesg Tail & 1-Click Agent Fix'),
  },
  preview: {
    label: 'gui.simulator',
    icon: <Scan />,
    tag: <DraftTag />,
    tooltip: say(
      'GUI Simulation Preview · Click any UI component, attach a message & screenshot, and send to AI Agent',
    ),
  },
});

function RunningTag() {
  const apps = useAtomValue(managedAppsAtom);
  const running = apps.filter((app) => app.running).length;
  // Without inventory categories the counts are replaced by the unknown mark, as 0/0 would claim
  // that no apps exist. With them, one running app out of three reads 1/3.
  const counts = useAtomValue(inventoryDataAtom)?.categories ? `${running}/${apps.length}` : UNKNOWN;
  return <Tag tone={running > 0 ? 'ok' : 'idle'}>{`${counts}${say(' RUN')}`}</Tag>;
}

function TwinTag() {
  const { count, leds, events } = factsOf(useAtomValue(twinDataAtom));
  return <Tag>{`${count(leds.filter(({ active }) => active))} LED · ${count(events)} ${say('EVT')}`}</Tag>;
}

function CrashTag() {
  const report = useAtomValue(diagReportAtom);
  // A crash without a named signal still gets the red tag, with a general word in its place.
  return report?.crashed ? <Tag tone="err">{report.signal || say('CRASH')}</Tag> : <Tag>GDB/DMESG</Tag>;
}

function DraftTag() {
  // Drafts are kept per project and target, so a key that has none yet gives undefined and falls
  // through to the plain tag.
  const draft = useAtomValue(guiSimulatorDraftByTargetAtom)[useAtomValue(dockProjectAtom).key];
  // The error is tested first: a draft that has both an error and a selection shows the error.
  if (draft?.uiError) return <Tag tone="err">{say('UI ERR')}</Tag>;
  return draft?.selection ? <Tag tone="accent">{say('SELECTED')}</Tag> : <Tag>{say('INSPECT')}</Tag>;
}
