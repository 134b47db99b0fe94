/*
 * Draws the dock of a desktop window around one HostPanels object, which holds the actions and the
 * atoms that the tabs read. The component keeps that object in step with the dock's project, polls
 * it for runner state and logs while the dock is visible and the backend is ready, and passes it
 * to the open tab. The tab tags are worked out here from the same state, so they stay current for
 * tabs that are closed.
 */
import { useAtomValue } from 'jotai';
import { FileText, Play, Scan } from 'lucide-react';
import { useMemo } from 'react';
import type { HostRunnerState } from '../../../shared/answers/host';
import { say, t } from '../../../shared/language';
import { Tag } from '../../../ui';
import type { DesktopInspectKind } from '../../frame/docks/dockTabs';
import { backendReadyAtom, backendUrlAtom } from '../../state/projects/backendClient';
import { dockProjectAtom, inspectKindAtom } from '../cells';
import { useDeployRequest } from '../deployRequest';
import { DockFrame, type DockProps } from '../frame/DockFrame';
import { useZone } from '../frame/useZone';
import { DesktopInspectPanel } from '../inspect/desktop/DesktopInspectPanel';
import { usePoll } from '../polling';
import './desktop.css';
import { type CapturedFailure, failureOf } from './failure';
import { HostPanels } from './hostPanels';
import { LogsTab } from './LogsTab';
import { RunTab } from './RunTab';

/**
 * The shorter period holds while the program runs or a check is under way, when output and state
 * change quickly.
 */
const BUSY_POLL_MS = 1200;
const IDLE_POLL_MS = 2500;

const INSPECT_TAGS: Record<DesktopInspectKind, string> = {
  'electron-cdp': 'CDP',
  'web-preview': 'WEB',
  'native-window': 'WINDOW',
  none: '',
};

/** The dock of a desktop window: runs the active target on this computer, and shows what became of it. */
export function DesktopCodingPanels({ window, zone }: DockProps) {
  const project = useAtomValue(dockProjectAtom);
  // dockProjectAtom returns the same record until its content differs, so the object is replaced
  // for a real change of project or target and not for each render.
  const panels = useMemo(() => new HostPanels(window, project), [window, project]);
  const { runnerState, debugContext, check, processActions } = useAtomValue(panels.knownAtom);
  const { statusMessage } = useAtomValue(panels.activityAtom);
  const { activeTab, isVisible } = useZone(zone);
  const inspectKind = useAtomValue(inspectKindAtom);

  const isOn = useAtomValue(backendReadyAtom) && isVisible;
  // startOrRestart is passed as a bare function, so it has to work without its object in front of
  // it.
  useDeployRequest(zone, panels.startOrRestart);
  // The tag of the logs tab names the last failure, whichever tab is open.
  usePoll(() => panels.logs.tick(), {
    isOn,
    restartOn: [runnerState?.status, runnerState?.started_at, project.key],
  });
  // The runner state is asked for whichever tab is open, since the tags and the poll period depend
  // on it. The logs join in only on the tab that shows them.
  usePoll(
    () => {
      panels.state.tick();
      if (activeTab === 'debug') panels.logs.tick();
    },
    {
      isOn,
      periodMs: runnerState?.running || check ? BUSY_POLL_MS : IDLE_POLL_MS,
      restartOn: [activeTab, check, project.key, useAtomValue(backendUrlAtom)],
    },
  );

  const tabs = {
    deploy: {
      label: t('desktop.tab.run'),
      tooltip: t('desktop.tab.runTitle'),
      icon: <Play />,
      tag: <RunTag runner={runnerState} isBusy={processActions > 0} />,
    },
    debug: {
      label: t('desktop.tab.logs'),
      tooltip: t('desktop.tab.logsTitle'),
      icon: <FileText />,
      tag: <LogsTag failure={failureOf(debugContext, runnerState)} />,
    },
    preview: {
      label: t('desktop.tab.inspect'),
      tooltip: t('desktop.tab.inspectTitle'),
      icon: <Scan />,
      tag: <Tag>{INSPECT_TAGS[inspectKind]}</Tag>,
    },
  };
  // The project key on the run and logs tabs mounts them afresh for another project, so no local
  // state of their controls is carried over.
  return (
    <DockFrame
      zone={zone}
      tabs={tabs}
      tabIdInfix="-desktop-tab-"
      status={statusMessage}
      projectLabel={project.targetId ?? project.projectName}
    >
      {activeTab === 'deploy' && <RunTab key={project.key} panels={panels} />}
      {activeTab === 'debug' && <LogsTab key={project.key} panels={panels} />}
      {activeTab === 'preview' && isVisible && (
        <DesktopInspectPanel window={window} announce={panels.announce} />
      )}
    </DockFrame>
  );
}

/**
 * The order decides: a program last known as running keeps that tag during a restart, and a start
 * under way hides the error of the run before it.
 */
function RunTag({ runner, isBusy }: { runner: HostRunnerState | null; isBusy: boolean }) {
  if (runner?.running) return <Tag tone="ok">{t('desktop.status.running')}</Tag>;
  if (isBusy) return <Tag>{say('STARTING')}</Tag>;
  if (runner?.status === 'error') return <Tag tone="err">{t('desktop.status.error')}</Tag>;
  return <Tag>{t('desktop.status.idle')}</Tag>;
}

function LogsTag({ failure }: { failure: CapturedFailure | undefined }) {
  // A failure needs a crash or an error text to be tagged. A context with nothing but an exit code
  // gives no tag, nor does one whose command has done well since.
  if (!failure || failure.isPast || !(failure.crashed || failure.error)) return null;
  return <Tag tone="err">{failure.signal || t('desktop.status.error')}</Tag>;
}
