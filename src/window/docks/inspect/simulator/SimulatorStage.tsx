/*
 * Fills the preview pane according to `presentationOf`: a snapshot of an attached app window, the
 * preview frame, a launch notice, or a notice that the project has no preview. The frame reports
 * back through the tab, where selections and UI errors enter the draft that the hand-off sheet
 * also reads. A captured error is shown as a warning above whichever content is chosen.
 */
import { useAtomValue } from 'jotai';
import { say } from '../../../../shared/language';
import { Button, Message, Tag } from '../../../../ui';
import { recipientTitleAtom } from '../../handoff/handOff';
import { PreviewFrame } from '../parts/PreviewFrame';
import { LiveSnapshot, Stage, StageNotice, withCommand } from '../parts/Stage';
import { type GuiSimulator, presentationOf } from './guiSimulator';

export function SimulatorStage({ tab }: { tab: GuiSimulator }) {
  const view = useAtomValue(tab.viewAtom);
  const { uiError, scenario } = useAtomValue(tab.draftAtom);
  const { liveState, previewMeta, inspectMode } = view;
  const presentation = presentationOf(view);
  const name = tab.project.projectName;
  // An empty `uiError` makes this an empty string, so no alert is rendered. Both returns below
  // pass it on, which keeps an error visible when the app attaches or goes away.
  const warning = uiError && (
    <div role="alert" className="inspect-warning">
      <Message tone="ask">{uiError}</Message>
    </div>
  );
  if (presentation === 'live' && liveState?.status === 'attached') {
    // The tag appears from two windows upward: with a count of 3 it reads "1 of 3 windows", with 1
    // it is absent.
    const count = liveState.target_count;
    return (
      <Stage
        title={liveState.target?.title || say('App window')}
        note={
          inspectMode
            ? say('Click an element in the app window')
            : say('Use the app normally, then Select Component')
        }
        tools={count > 1 && <Tag>{say('1 of {count} windows', { count })}</Tag>}
        warning={warning}
      >
        <LiveSnapshot tab={tab} description={say('Snapshot of the running {p0} window', { p0: name })} />
      </Stage>
    );
  }
  // The presentation has one value, so exactly one of these children is rendered. `live` here
  // means a window that is not attached, as the attached case has returned already.
  return (
    <Stage warning={warning}>
      {presentation === 'frame' && (
        <PreviewFrame
          tab={tab}
          title={say('GUI Simulation Preview — {p0}', { p0: name })}
          scenario={scenario}
          onSelection={(selection) => tab.select(selection)}
          onUiError={(message) => tab.takeUiError(message)}
        />
      )}
      {presentation === 'live' && <LaunchNotice tab={tab} />}
      {presentation === 'notice' && (
        <StageNotice
          heading={say('Desktop app — no simulator preview')}
          text={say(
            '{name} ({stack}) runs in its own window. Launch it from the deploy.apps tab and inspect the real app instead.',
            { name, stack: previewMeta?.lang ?? '' },
          )}
        />
      )}
    </Stage>
  );
}

/**
 * Covers the live app before it is attached: starting, failed, blocked by something to install, or
 * ready to launch.
 */
function LaunchNotice({ tab }: { tab: GuiSimulator }) {
  const { liveState: state, isBusy } = useAtomValue(tab.viewAtom);
  const agent = useAtomValue(recipientTitleAtom) ?? say('Active Agent');
  const name = tab.project.projectName;
  // While the app starts, the notice has no button, so it offers neither a second launch nor an
  // install.
  if (state?.status === 'starting') {
    return (
      <StageNotice
        heading={say('Starting {name}…', { name })}
        text={say('Running {command} and waiting for the app window.', { command: state.command })}
        errors={[state.error]}
        log={state.log_tail}
      />
    );
  }
  const hasFailed = state?.status === 'error';
  // A blocker's own command goes before the general one, and `||` also passes over an empty
  // string. If either exists, the install button takes the place of the launch button.
  const command = state?.launch_blocker?.install_cmd || state?.install_cmd;
  // After a failure the error and log are those of the failed start; otherwise only a blocker's
  // error is shown. The launch button stays disabled until the first live state has arrived.
  return (
    <StageNotice
      heading={say('Inspect the real app window')}
      text={say(
        '{name} is an Electron app, so it runs in its own window instead of this preview. Launch it in dev mode, then pick components directly in the app.',
        { name },
      )}
      errors={[hasFailed ? state.error : state?.launch_blocker?.error]}
      log={hasFailed ? state.log_tail : undefined}
    >
      {command ? (
        <Button onClick={() => tab.install(command)}>
          {say('Send {command} to {agent}', { command, agent })}
        </Button>
      ) : (
        <Button disabled={isBusy || !state} onClick={() => tab.toggleApp()}>
          {withCommand(say('Launch App'), state?.command)}
        </Button>
      )}
    </StageNotice>
  );
}
