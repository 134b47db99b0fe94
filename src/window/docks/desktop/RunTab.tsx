/*
 * Holds the controls for the program and its checks above two sheets, one with the process facts
 * and one with output. The controls call HostPanels, which records actions under way in its atoms;
 * the buttons read those counts back to lock themselves. The output sheet switches between the
 * program's log and the last check's output, and a refused action is shown above both sheets.
 */
import { useAtomValue } from 'jotai';
import { Play, RotateCw, Send } from 'lucide-react';
import type { HostRun, HostTaskKind, HostTaskReceipt } from '../../../shared/answers/host';
import { say, t } from '../../../shared/language';
import { Button, SegmentedSwitch, TextField } from '../../../ui';
import { Columns, PanelError, Sheet, ToolRow } from '../frame/blocks';
import { LogView } from '../frame/LogView';
import type { HostPanels, ProcessAction } from './hostPanels';
import { ProcessSheet } from './ProcessSheet';

interface TabProps {
  panels: HostPanels;
}

/** Starts and stops the target's program, runs its checks, and shows their output. */
export function RunTab({ panels }: TabProps) {
  const { runnerState, hasCapturedError, actionError } = useAtomValue(panels.knownAtom);
  const { outputView } = useAtomValue(panels.activityAtom);
  // Any one of these offers the button to send the failure. The comparison with false matters, as
  // a runner without a last check gives undefined, which is no failure.
  const hasFailure =
    runnerState?.status === 'error' ||
    actionError !== '' ||
    runnerState?.last_task?.ok === false ||
    hasCapturedError;
  const showsAppLog = outputView === 'app-log';
  const toolsAtEnd = (
    <>
      {hasFailure && (
        <Button size="small" look="primary" icon={<Send />} onClick={() => panels.sendFailure()}>
          {t('desktop.run.sendFailure')}
        </Button>
      )}
      <SegmentedSwitch
        small
        label={say('Shown output')}
        value={outputView}
        onChange={panels.showOutput}
        segments={[
          { value: 'app-log', label: t('desktop.run.showProcessLog') },
          { value: 'last-check', label: t('desktop.run.showTaskLog') },
        ]}
      />
    </>
  );
  // The view is keyed by the chosen output, so switching mounts a new one and nothing it remembers
  // about one text is applied to the other.
  return (
    <>
      <ToolRow end={toolsAtEnd}>
        <ProcessTools panels={panels} />
        <CheckTools panels={panels} />
        <Button size="small" look="plain" onClick={() => panels.clearLogs()}>
          {t('desktop.run.clearLogs')}
        </Button>
      </ToolRow>
      {actionError && <PanelError>{actionError}</PanelError>}
      <Columns>
        <ProcessSheet panels={panels} />
        <Sheet title={showsAppLog ? t('desktop.run.outputTitle') : t('desktop.run.taskOutputTitle')}>
          <LogView
            key={outputView}
            text={showsAppLog ? (runnerState?.log_tail ?? '') : outputOf(runnerState?.last_task)}
            empty={showsAppLog ? noOutput(runnerState) : t('desktop.run.noLogYet')}
          />
        </Sheet>
      </Columns>
    </>
  );
}

function ProcessTools({ panels }: TabProps) {
  const { runnerState, customRunCmd, processActions } = useAtomValue(panels.knownAtom);
  // A count and not a flag, so the buttons stay locked until the last of several overlapping
  // actions has ended.
  const isBusy = processActions > 0;
  // The properties shared by start, stop and restart. The action's name is also put on the element
  // as a data attribute, so a button can be found by what it does and not by its translated label.
  const press = (action: ProcessAction) => ({
    size: 'small' as const,
    disabled: isBusy,
    'data-target-action': action,
    onClick: () => panels.runProcessAction(action),
  });
  // editCommand gets each change of the field as it is typed, spaces included. The field shows the
  // running command until the user edits it.
  return (
    <>
      {runnerState?.running ? (
        <>
          <Button {...press('stop')}>{t('desktop.run.stop')}</Button>
          <Button {...press('restart')} icon={<RotateCw />} busy={isBusy}>
            {t('desktop.run.restart')}
          </Button>
        </>
      ) : (
        <Button {...press('start')} icon={<Play />} busy={isBusy}>
          {t('desktop.run.start')}
        </Button>
      )}
      <TextField
        code
        spellCheck={false}
        aria-label={t('desktop.run.commandPlaceholder')}
        placeholder={t('desktop.run.commandPlaceholder')}
        value={customRunCmd}
        onChange={panels.editCommand}
        onKeyDown={({ key, nativeEvent }) => {
          // Enter does the same as the start or restart button. It needs its own busy test, since
          // a disabled button does not stop the key, and the Enter that confirms an input method's
          // composition must not start anything.
          if (key === 'Enter' && !nativeEvent.isComposing && !isBusy) void panels.startOrRestart();
        }}
      />
    </>
  );
}

function CheckTools({ panels }: TabProps) {
  const { runnerState, check } = useAtomValue(panels.knownAtom);
  const commands = runnerState?.commands;
  // One check at a time: any check under way disables all three buttons, while only the one whose
  // kind matches shows as busy. The tooltip explains a button that is disabled for want of a
  // command.
  const press = (kind: HostTaskKind, isPossible: boolean) => ({
    size: 'small' as const,
    look: 'plain' as const,
    disabled: check !== null || !isPossible,
    busy: check === kind,
    tooltip: isPossible ? undefined : say('No command for this check was found in the project.'),
    onClick: () => panels.runCheck(kind),
  });
  // Build is offered without a known command. A type check is possible when there is a build
  // command alone, but tests need a command of their own. Before the first runner state both of
  // these are disabled.
  return (
    <>
      <Button {...press('build', true)} data-target-action="build">
        {t('desktop.run.build')}
      </Button>
      <Button {...press('typecheck', Boolean(commands?.typecheck || commands?.build))}>
        {t('desktop.run.typecheck')}
      </Button>
      <Button {...press('test', Boolean(commands?.test))}>{t('desktop.run.runTests')}</Button>
    </>
  );
}

/**
 * An empty log means different things: still silent while running, finished without a word once
 * exited, and otherwise simply no run to show.
 */
function noOutput(run: HostRun | null): string {
  if (run?.running) return say('The program has printed nothing so far.');
  return run?.status === 'exited' ? say('The program ended without any output.') : t('desktop.run.noLogYet');
}

/**
 * Empty streams are dropped before joining, so stderr alone has no blank line above it. A check
 * that printed nothing still shows its result, for example 'make test → exit 0'.
 */
function outputOf(check: HostTaskReceipt | null | undefined): string {
  if (!check) return '';
  return (
    [check.stdout, check.stderr].filter(Boolean).join('\n') || `${check.command} → exit ${check.exit_code}`
  );
}
