/*
 * Runs StatusEvents against a fake desktop and checks two outlets separately: the event sent to
 * the window and the notification shown by the desktop. Every session belongs to one persona with
 * one window, so whether that window is focused decides if an error alert goes to the desktop.
 * Settings, window and events are made anew for each test.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { DEFAULT_SETTINGS_JSON } from '../../../shared/settings/defaults';
import { createFakeDesktop, type FakeDesktop, type FakeWindow } from '../../desktop/fake';
import { StatusEvents } from './statusEvents';

/**
 * The table rows below close over these variables, not their values, so their changes hit the
 * objects that beforeEach made for the running test.
 */
let desktop: FakeDesktop;
let window: FakeWindow;
let settings: typeof DEFAULT_SETTINGS_JSON;
let events: StatusEvents;
let focused: unknown[];

beforeEach(async () => {
  desktop = createFakeDesktop();
  window = await desktop.open({ url: '', bridge: '' });
  // Tests change the settings in place; without a copy, a change would leak into the shared
  // defaults and the tests after it.
  settings = structuredClone(DEFAULT_SETTINGS_JSON);
  focused = [];
  events = new StatusEvents({
    windows: {
      getLiveWindows: () => desktop.windows(),
      getPersonaWindow: () => window,
      toPersona: (_persona, event, ...payload) => void window.send(event, ...payload),
      broadcastToAllWindows: () => {},
    },
    getSettings: () => settings,
    personaOf: () => 'kest-arm',
    notify: (notice) => desktop.notify(notice),
    focusSession: (...target) => void focused.push(target),
    onSessionsChanged: () => {},
  });
});

const failure = { status: 'agent_exited', reason: 'why', snippet: 'Exit 2', exitCode: 2 } as const;
/**
 * The first argument of the last send, which is the whole status event and not just its notify
 * flag.
 */
const lastNotify = () => window.sent.at(-1)?.args[0];

describe('an agent that ended with an error', () => {
  test('alerts the user who looks elsewhere, and a click leads to it', () => {
    events.emitStatus('a', 'Build', failure, true);
    // The window has the focus after opening, so the event still says notify while the desktop
    // stays silent.
    expect([lastNotify(), desktop.notifications]).toMatchObject([{ notify: true }, []]);
    window.blur();
    events.emitStatus('a', 'Build', failure, true);
    // One entry only, as the first emission added none. The body is the snippet; the reason 'why'
    // would serve if that were empty.
    expect(desktop.notifications).toMatchObject([
      { title: 'Agent Error · Build', body: 'Exit 2', silent: false },
    ]);
    desktop.notifications[0]?.onClick?.();
    expect(focused).toEqual([['kest-arm', 'a']]);
  });

  // The setting turns off the alert in the event itself, so notify is false. The switch on
  // StatusEvents holds back only the desktop, so notify stays true.
  test.each([
    ['errors are not to be told', () => (settings.notifications.notify_on_error = false), false],
    ['notifications are off', () => (events.desktopNotifyEnabled = false), true],
  ])('alerts nobody when %s', (_case, change, notify) => {
    // Without the blur, the focused window alone would explain the silence.
    window.blur();
    change();
    events.emitStatus('a', 'Build', failure, true);
    expect([lastNotify(), desktop.notifications]).toMatchObject([{ notify }, []]);
  });
});

test('a question of an agent reaches the window without an alert', () => {
  window.blur();
  events.emitStatus(
    'a',
    'Build',
    { status: 'waiting_permission', reason: 'asks', snippet: 'Run it?', promptId: 4 },
    true,
  );
  // An alert was asked for, but only ends with an error pass; the promptId still reaches the
  // window.
  expect([lastNotify(), desktop.notifications]).toMatchObject([{ notify: false, promptId: 4 }, []]);
});

test('an agent that does not say what it needs is not shown with its last question', () => {
  events.emitStatus('a', 'Build', { status: 'needs_attention', reason: 'failed', snippet: '' }, false);
  expect(lastNotify()).toMatchObject({ snippet: 'Answer in terminal' });
});

test('a decision that the Autopilot leaves to the user is told in any case', () => {
  settings.notifications.sound_enabled = false;
  const decision = { sessionId: 'a', sessionTitle: 'Build', promptQuestion: '', autopilotReason: 'unsure' };
  events.notifyAutopilotDecision({
    ...decision,
    kind: 'permission',
    goalTag: 'G1',
    promptQuestion: 'Run it?',
  });
  // With no question the body falls back to the Autopilot's reason, and with no goal tag the title
  // has no bracket. The window was not blurred, so focus does not hold these back.
  events.notifyAutopilotDecision({ ...decision, kind: 'question' });
  expect(desktop.notifications).toMatchObject([
    { title: '[G1] Autopilot Permission Needed · Build', body: 'Run it?', silent: true },
    { title: 'Autopilot Answer Needed · Build', body: 'unsure' },
  ]);
});
