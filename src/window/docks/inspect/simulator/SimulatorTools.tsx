/*
 * Builds the simulator's toolbar: interaction mode, app control, display profile, fault scenario,
 * reload and clear. Which controls appear and which are disabled follows from the presentation and
 * the live state, so the bar changes as the tab's polls bring news. Actions go to the
 * `GuiSimulator`, whose atoms then redraw the bar; only the open state of the scenario menu is
 * kept here. The helpers at the end supply the badge and the wording of the choices.
 */
import { useAtom, useAtomValue } from 'jotai';
import { ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { SCENARIOS, type Scenario } from '../../../../shared/inspectorMessages';
import { say } from '../../../../shared/language';
import { Button, Menu, MenuItem, type Segment, SegmentedSwitch } from '../../../../ui';
import type { InspectView } from '../inspectTab';
import { describeLiveWindow } from '../liveWindow';
import { Toolbar } from '../parts/Toolbar';
import { type GuiSimulator, presentationOf, type ViewportPreset } from './guiSimulator';

export function SimulatorTools({ tab }: { tab: GuiSimulator }) {
  const view = useAtomValue(tab.viewAtom);
  const { selection, userNote, uiError, scenario } = useAtomValue(tab.draftAtom);
  const [preset, setPreset] = useAtom(tab.viewportPresetAtom);
  // The menu is rendered beside the `Toolbar`, not in it. Its arrow keys therefore do not pass
  // through the toolbar's capturing key handler, and its items are not among the buttons that
  // share the one Tab stop.
  const [isChoosing, setChoosing] = useState(false);
  const scenarioButton = useRef<HTMLButtonElement>(null);
  const presentation = presentationOf(view);
  const isLive = presentation === 'live';
  // Until the window is attached there is nothing to pick in or to take a snapshot of, so the mode
  // switch and the refresh button are disabled. Outside the live presentation this is false.
  const waitsForWindow = isLive && view.liveState?.status !== 'attached';
  const scenarios = scenarioItems();
  return (
    <>
      <Toolbar isOneStop label={say('GUI simulator controls')} badge={badgeOf(view, tab.project.projectLang)}>
        <SegmentedSwitch
          small
          label={say('Interaction mode')}
          segments={modes().map((mode) => ({ ...mode, disabled: waitsForWindow }))}
          value={view.inspectMode ? 'select' : 'interact'}
          onChange={(mode) => tab.setPicking(mode === 'select')}
        />
        {isLive && <AppButton tab={tab} view={view} />}
        {presentation === 'frame' && (
          <>
            <SegmentedSwitch
              small
              label={say('Display profile')}
              segments={presets()}
              value={preset}
              onChange={setPreset}
            />
            <Button
              ref={scenarioButton}
              size="small"
              aria-haspopup="menu"
              aria-expanded={isChoosing}
              tooltip={say('Switch simulated device telemetry / fault scenario')}
              onClick={() => setChoosing(!isChoosing)}
            >
              {say('Scenario: ')}
              {scenarios[scenario].label}
              <ChevronDown />
            </Button>
          </>
        )}
        <Button
          size="small"
          look="plain"
          disabled={waitsForWindow}
          tooltip={isLive ? say('Refresh the app window snapshot') : say('Reload GUI preview frame')}
          onClick={() => tab.reload()}
        >
          {isLive ? say('Refresh') : say('Reload')}
        </Button>
        <Button
          size="small"
          look="plain"
          disabled={!selection && !userNote && !uiError}
          tooltip={say('Clear selected component, note, and captured UI error')}
          onClick={() => tab.clear()}
        >
          {say('Clear')}
        </Button>
      </Toolbar>
      {isChoosing && (
        <Menu label={say('Simulation scenarios')} anchor={scenarioButton} onClose={() => setChoosing(false)}>
          {SCENARIOS.map((id) => (
            <MenuItem
              key={id}
              checked={id === scenario}
              onSelect={() => {
                // The draft holds the scenario, so the button's label, the checked item and the
                // preview frame change together. The menu's open state is local and is reset
                // separately.
                tab.setScenario(id);
                setChoosing(false);
              }}
            >
              {scenarios[id].label}
              <span className="inspect-scenario-detail">{scenarios[id].detail}</span>
            </MenuItem>
          ))}
        </Menu>
      )}
    </>
  );
}

/**
 * Both directions share one button, because `toggleApp` itself decides between stopping and
 * launching.
 */
function AppButton({ tab, view: { liveState, isBusy } }: { tab: GuiSimulator; view: InspectView }) {
  // The fallback serves the tooltip alone, for the time before the live state names a command;
  // nothing is launched with it.
  const p0 = liveState?.command || 'npm run dev';
  const tooltip = liveState?.running
    ? say('Stop the running app')
    : say('Start the app in dev mode ({p0}) and attach the inspector', { p0 });
  return (
    <Button size="small" busy={isBusy} tooltip={tooltip} onClick={() => tab.toggleApp()}>
      {liveState?.running ? say('Stop App') : say('Launch App')}
    </Button>
  );
}

/**
 * Says what the preview shows and where it comes from, with the most specific case first.
 */
function badgeOf(view: InspectView, projectLang: string): string {
  const { previewMeta, liveState } = view;
  const presentation = presentationOf(view);
  // A `notice` can only come from metadata with a known `lang`, so `previewMeta` is present here
  // in spite of the optional access.
  if (presentation === 'notice') return say('DESKTOP APP · ') + previewMeta?.lang;
  if (presentation === 'live') return say('LIVE WINDOW · ') + describeLiveWindow(liveState);
  if (previewMeta?.mode === 'project_html') return say('LIVE HTML · ') + previewMeta.entry_rel_path;
  // This is also the badge before any metadata has arrived: a `projectLang` of "python" then gives
  // "SIMULATED HMI · PYTHON". A mapped source file takes the place of the language.
  return say('SIMULATED HMI · ') + (previewMeta?.mapped_source_file || projectLang.toUpperCase());
}

/**
 * A function and not a constant, so that `say` is asked on each render and the wording is not
 * fixed when the module loads. The same holds for the two lists below.
 */
const modes = (): Segment<'interact' | 'select'>[] => [
  {
    value: 'interact',
    label: say('Interact'),
    tooltip: say('Interact normally with buttons, inputs, and controls inside the preview'),
  },
  {
    value: 'select',
    label: say('Select Component'),
    tooltip: say(
      'Hover and click any UI element in the preview to inspect and leave a note for the AI Agent',
    ),
  },
];

/**
 * The chosen value goes into `viewportPresetAtom`, which the panel writes to `data-viewport`; the
 * values must therefore stay in step with whatever selects on that attribute.
 */
const presets = (): Segment<ViewportPreset>[] => [
  { value: 'responsive', label: say('Responsive'), tooltip: say('Responsive full-pane preview') },
  { value: '800x480', label: '800×480', tooltip: say('7-inch Industrial HMI panel preset (800×480)') },
  { value: '480x320', label: '480×320', tooltip: say('Compact embedded panel preset (480×320)') },
];

/**
 * The `Record` type makes the compiler demand an entry for each scenario, so looking one up by id
 * cannot miss. The order of the menu comes from `SCENARIOS`, not from here.
 */
const scenarioItems = (): Record<Scenario, { label: string; detail: string }> => ({
  normal: { label: say('Normal'), detail: say('Nominal telemetry & green status') },
  alarm: { label: say('High-Temp Alarm'), detail: say('Over-threshold alert & red fault state') },
  offline: { label: say('Disconnected'), detail: say('Telemetry link timeout & retry banner') },
  invalid: { label: say('Invalid Config'), detail: say('Out-of-range input & validation error') },
});
