/*
 * Shows the captured failure on one side and the program's log on the other, with buttons to
 * diagnose, refresh, clear and hand the matter to the agent. It keeps no state itself: everything
 * is read from the atoms of the HostPanels it is given, and each button calls back into that
 * object, whose changes then come round through the atoms.
 */
import { useAtomValue } from 'jotai';
import { Bug, RefreshCw, Send } from 'lucide-react';
import { t } from '../../../shared/language';
import { Button, Tag, tooltip } from '../../../ui';
import { Columns, Sheet, SheetNote, SheetPart, StackFrames, ToolRow } from '../frame/blocks';
import { LogView } from '../frame/LogView';
import { type CapturedFailure, failureOf } from './failure';
import type { HostPanels } from './hostPanels';
import { appLogPath } from './lines';

/** The target's last failure, beside what its program has written. */
export function LogsTab({ panels }: { panels: HostPanels }) {
  const { runnerState, debugContext, hasCapturedError } = useAtomValue(panels.knownAtom);
  const { isDiagnosing } = useAtomValue(panels.activityAtom);
  const failure = failureOf(debugContext, runnerState);
  const log = runnerState?.log_tail ?? '';
  // A log alone is enough for this button, so a program that misbehaves without a captured error
  // can still be handed over. With neither, the value is false and the row has no end part.
  const send = (hasCapturedError || log !== '') && (
    <Button size="small" look="primary" icon={<Send />} onClick={() => panels.sendFailure()}>
      {t('desktop.logs.sendToAgent')}
    </Button>
  );
  // The live log goes first. When it is empty, the log view falls back to the output captured with
  // the failure, which is the log tail in the context or else its stderr.
  return (
    <>
      <ToolRow end={send}>
        <Button size="small" icon={<Bug />} busy={isDiagnosing} onClick={() => panels.diagnose()}>
          {isDiagnosing ? t('desktop.logs.diagnosing') : t('desktop.logs.diagnose')}
        </Button>
        <Button size="small" look="plain" icon={<RefreshCw />} onClick={() => panels.refresh()}>
          {t('desktop.logs.refresh')}
        </Button>
        <Button size="small" look="plain" onClick={() => panels.clearLogs()}>
          {t('desktop.logs.clear')}
        </Button>
      </ToolRow>
      <Columns>
        <Sheet title={t('desktop.logs.contextTitle')} tools={failure && ageTag(failure)}>
          {failure ? (
            <FailureParts failure={failure} />
          ) : (
            <SheetNote>{t('desktop.logs.noContext')}</SheetNote>
          )}
        </Sheet>
        <Sheet
          title={t('desktop.logs.streamTitle')}
          note={<LogPath path={appLogPath(panels.project.targetId)} />}
        >
          <LogView text={log || (failure?.output ?? '')} empty={t('desktop.logs.noStream')} />
        </Sheet>
      </Columns>
    </>
  );
}

/** Where the room is short it keeps its end. */
function LogPath({ path }: { path: string }) {
  // The bdi element isolates the path from the text direction around it, so its slashes and names
  // keep their order.
  return (
    <code className="host-path" {...tooltip(path)}>
      <bdi>{path}</bdi>
    </code>
  );
}

/**
 * Stale is tested before past, so a failure that is both gets the stale badge. One that is only
 * past gets no badge, because it is neither fresh nor in doubt.
 */
function ageTag({ isStale, isPast }: CapturedFailure) {
  if (isStale) return <Tag tone="ask">{t('desktop.logs.staleBadge')}</Tag>;
  return !isPast && <Tag>{t('desktop.logs.freshBadge')}</Tag>;
}

function FailureParts({ failure }: { failure: CapturedFailure }) {
  // Texts missing from the context arrive here as falsy values and drop out, and an empty stage
  // reads RUNTIME. The exit code is compared with undefined instead, so that a code of 0 is still
  // shown.
  const { stage, signal, exitCode, command, error, stackFrames } = failure;
  return (
    <>
      <SheetPart className="host-card">
        <div className="host-row">
          <b>{stage.toUpperCase() || 'RUNTIME'}</b>
          {signal && <Tag tone="err">{signal}</Tag>}
          {exitCode !== undefined && <span>{t('desktop.run.exitCodeLabel', { code: exitCode })}</span>}
        </div>
        {command && <code>{command}</code>}
        {error && <pre className="host-error">{error}</pre>}
      </SheetPart>
      {stackFrames.length > 0 && (
        <SheetPart title={t('desktop.logs.stackFrames')}>
          <StackFrames frames={stackFrames} />
        </SheetPart>
      )}
    </>
  );
}
