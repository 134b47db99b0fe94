/*
 * Shows the page of a web project, either from its running server in an iframe or as the built
 * entry in a `PreviewFrame`. `tab.webPagesAtom` decides between them from the server's address,
 * the metadata and the user's preference. The tools change that preference, and the stage keeps
 * metadata and program state fresh. With neither page there is a notice that offers to start the
 * server.
 */
import { useAtom, useAtomValue } from 'jotai';
import { say, t } from '../../../../shared/language';
import { SegmentedSwitch } from '../../../../ui';
import { usePoll } from '../../polling';
import { PreviewFrame } from '../parts/PreviewFrame';
import { Stage, StageNotice, withCommand } from '../parts/Stage';
import type { DesktopInspect } from './desktopInspect';
import { RUNNER_POLL_MS } from './hostProgram';
import { InspectTools, PickingSwitch, ReloadButton, StageAppButton } from './InspectTools';

/**
 * Picking is offered for the static page alone, since only `PreviewFrame` hands selections back to
 * the tab.
 */
export function WebTools({ tab }: { tab: DesktopInspect }) {
  const { previewMeta } = useAtomValue(tab.viewAtom);
  const { running } = useAtomValue(tab.program.viewAtom);
  const { liveAddress, hasBuilt, shown } = useAtomValue(tab.webPagesAtom);
  // The preference may differ from `shown`: `live` without an address still shows the static page.
  // The switch appears only when both pages exist, and then the two agree.
  const [preferred, prefer] = useAtom(tab.webSourcePrefAtom);
  const subject = (shown === 'live' ? liveAddress : previewMeta?.entry_rel_path) ?? tab.project.projectLang;
  return (
    <InspectTools
      tab={tab}
      appLabel={serverLabelOf(running)}
      badge={[t('desktop.inspect.webModeBadge'), subject]}
    >
      {shown === 'static' && <PickingSwitch tab={tab} />}
      {liveAddress && hasBuilt && (
        <SegmentedSwitch
          small
          label={say('Page to show')}
          segments={[
            { value: 'live', label: t('desktop.inspect.useLiveServer') },
            { value: 'static', label: t('desktop.inspect.useStaticEntry') },
          ]}
          value={preferred}
          onChange={prefer}
        />
      )}
      <ReloadButton tab={tab} />
    </InspectTools>
  );
}

/** A page that sets the focus as it loads would take what the user types elsewhere, with each saved file. */
const ALLOWED = "focus-without-user-activation 'none'; clipboard-write; fullscreen";

export function WebStage({ tab }: { tab: DesktopInspect }) {
  // `reloadNonce` is part of the iframe's key, so a new number mounts a new iframe and loads the
  // same address again.
  const { previewMeta, reloadNonce } = useAtomValue(tab.viewAtom);
  const { running, command, log, lastWork } = useAtomValue(tab.program.viewAtom);
  const { liveAddress, shown } = useAtomValue(tab.webPagesAtom);
  const name = tab.project.projectName;
  // `lastWork` changes when a run or task ends. With a start at 7 and a last task finished at 5 it
  // goes from ` 5` to `7 5` as the run ends, and the metadata is loaded again.
  usePoll(() => tab.loadMetadata(), { isOn: true, restartOn: [lastWork] });
  // This brings the server's address, without which the live page cannot appear.
  usePoll(() => tab.program.poll.tick(), { isOn: true, periodMs: RUNNER_POLL_MS });
  // `shown` is `live`, `static` or undefined, so exactly one branch is drawn. Only the static page
  // reports selections and errors to the tab.
  return (
    <Stage>
      {shown === 'live' && (
        <iframe
          key={`${liveAddress} ${reloadNonce}`}
          ref={tab.frame}
          className="inspect-frame"
          title={name}
          src={liveAddress}
          allow={ALLOWED}
        />
      )}
      {shown === 'static' && (
        <PreviewFrame
          tab={tab}
          title={name}
          onSelection={(selection) => tab.select(selection)}
          onUiError={(uiError) => tab.edit({ uiError })}
        />
      )}
      {!shown && (
        <StageNotice
          heading={t('desktop.inspect.unbuiltWebTitle')}
          text={t('desktop.inspect.unbuiltWebHelp', {
            entry: previewMeta?.unbuilt_ts_entry ?? 'src/main.tsx',
          })}
          log={log}
        >
          <StageAppButton tab={tab}>{withCommand(serverLabelOf(running), command)}</StageAppButton>
        </StageNotice>
      )}
    </Stage>
  );
}

/**
 * Defined below its users, which works because they call it while rendering, after the module has
 * been evaluated.
 */
const serverLabelOf = (isRunning: boolean) =>
  isRunning ? t('desktop.inspect.stopApp') : t('desktop.inspect.startDevServer');
