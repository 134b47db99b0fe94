/*
 * Shows a still picture of a desktop window, taken on request. The tools list the windows and
 * screens and let the user choose one, and both tools and stage offer the capture. `tab.native`
 * holds the sources, the choice, the picture and the error, while `tab.program` tells whether the
 * project's program runs.
 */
import { useAtomValue } from 'jotai';
import { Camera, RefreshCw } from 'lucide-react';
import { say, t } from '../../../../shared/language';
import { Button, type ButtonProps, Choice, IconButton } from '../../../../ui';
import { usePoll } from '../../polling';
import { Stage, StageNotice, withCommand } from '../parts/Stage';
import type { DesktopInspect } from './desktopInspect';
import { RUNNER_POLL_MS } from './hostProgram';
import { appLabelOf, InspectTools, StageAppButton } from './InspectTools';
import { describeShot } from './nativeCapture';

export function NativeTools({ tab }: { tab: DesktopInspect }) {
  const { native } = tab;
  const { running } = useAtomValue(tab.program.viewAtom);
  // An empty `sourceId` selects the first option, which leaves the match to the program. Screens
  // get a prefix that sets them apart from windows.
  const { sources, sourceId } = useAtomValue(native.viewAtom);
  // A start or an end of the program changes which windows exist, so `running` has the list asked
  // for again. The refresh button serves for windows that come and go at other times.
  usePoll(() => native.listSources(), { isOn: true, restartOn: [running] });
  return (
    <InspectTools
      tab={tab}
      appLabel={appLabelOf(running)}
      badge={[t('desktop.inspect.nativeModeBadge'), tab.project.projectLang]}
    >
      <Choice aria-label={say('Window to capture')} value={sourceId} onChange={(id) => native.choose(id)}>
        <option value="">{t('desktop.inspect.autoMatchWindow')}</option>
        {sources.map(({ id, name, kind }) => (
          <option key={id} value={id}>
            {kind === 'screen' ? say('[Screen] ') + name : name}
          </option>
        ))}
      </Choice>
      <IconButton
        label={t('desktop.inspect.refreshWindows')}
        icon={<RefreshCw />}
        onClick={() => native.listSources()}
      />
      <CaptureButton tab={tab} size="small" />
    </InspectTools>
  );
}

export function NativeStage({ tab }: { tab: DesktopInspect }) {
  const { running, command, log } = useAtomValue(tab.program.viewAtom);
  const { error } = useAtomValue(tab.native.viewAtom);
  const shot = useAtomValue(tab.native.shotAtom);
  // Has to stand above the early return, as a hook must run at each render. It also goes on behind
  // a picture, since the label in the tool row depends on `running`.
  usePoll(() => tab.program.poll.tick(), { isOn: true, periodMs: RUNNER_POLL_MS });
  // A picture takes the whole stage, whether the program still runs or not. The notice comes back
  // when `shotAtom` is empty again.
  if (shot) {
    return (
      <Stage title={describeShot(shot)}>
        <img src={`data:image/png;base64,${shot.dataBase64}`} alt={shot.sourceTitle} />
      </Stage>
    );
  }
  // The log appears only while nothing runs, where it can explain a failed start. The start button
  // is left out during a run, as the tool row has the one that stops.
  return (
    <Stage>
      <StageNotice
        heading={t('desktop.inspect.nativeEmptyTitle')}
        text={t('desktop.inspect.nativeEmptyHelp')}
        errors={[error]}
        log={running ? undefined : log}
      >
        {!running && <StageAppButton tab={tab}>{withCommand(appLabelOf(false), command)}</StageAppButton>}
        <CaptureButton tab={tab} />
      </StageNotice>
    </Stage>
  );
}

/**
 * `take` may reject, and the empty `catch` keeps that from becoming an unhandled rejection. The
 * stage reads its error text from the native view instead.
 */
function CaptureButton({ tab: { native }, size }: { tab: DesktopInspect; size?: ButtonProps['size'] }) {
  const { isCapturing } = useAtomValue(native.viewAtom);
  return (
    <Button size={size} icon={<Camera />} busy={isCapturing} onClick={() => native.take().catch(() => {})}>
      {isCapturing ? t('desktop.inspect.capturing') : t('desktop.inspect.captureWindow')}
    </Button>
  );
}
