/*
 * Tests the wire between the window and the hub page from both ends: what HubLink posts to the
 * page, and what HubNotices does in the window when the page sends something. Each test builds its
 * own bench, where a plain object stands for the iframe and the real state classes run on a test
 * window. Messages go in through `says` and come out in `heard`, in the store or in the recorded
 * calls to the core. No page loads by itself, so a test has to report ready or call frameLoaded in
 * the order it wants to check.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { HubNotice } from '../../shared/hubMessages';
import { Keymap } from '../commands/keymap';
import { activeSessionIdAtom, sessionsAtom, workbenchViewAtom } from '../state/cells';
import { ProjectChanges } from '../state/projects/projectChanges';
import { activeProjectAtom, Projects, projectsAtom } from '../state/projects/projects';
import { questionAtom } from '../state/question';
import { Companions } from '../state/sessions/companions';
import { newSessionPresetAtom } from '../state/sessions/newSession';
import { Sessions } from '../state/sessions/sessions';
import { project, session, testWindow } from '../state/testWindow';
import { WorkspaceSaver } from '../state/workspace/workspaceSaver';
import { HubLink, hubModalStateAtom } from './hubLink';
import { HubNotices } from './hubNotices';

const HUB = 'http://127.0.0.1:8772';
/**
 * Its type makes it a project of kest-desktop, so a kest-arm window has to pass it on instead of
 * showing it.
 */
const app = project('app', { project_type: 'desktop-app' });

/** A window with a hub page: `says` is what the page sends, `heard` what it was sent. */
function bench(persona: 'kest-arm' | 'kest-desktop' = 'kest-arm') {
  // The directory picker and the other core calls are stubbed by the test window; `called` gives
  // the argument lists of one call by its name.
  const { window, called } = testWindow({ persona, core: { selectDirectory: () => '/picked' } });
  const hub = new HubLink(window);
  const heard: Record<string, unknown>[] = [];
  const page = { postMessage: (message: Record<string, unknown>) => heard.push(message) };
  // HubLink takes only messages whose source is this contentWindow and whose origin is that of
  // src, so both must fit what `says` sends by default.
  const frame = { src: hub.address('projects-hub'), contentWindow: page } as unknown as HTMLIFrameElement;
  // Attaching also runs leavePage, so a bench starts with a page that is not ready yet.
  hub.attach(frame);

  const projects = new Projects(window);
  const saver = new WorkspaceSaver(window);
  const companions = new Companions(window, projects, saver, () => {});
  const sessions = new Sessions(window, projects);
  const ran: string[] = [];
  const keymap = new Keymap(window, hub, { 'workbench.view.terminals': () => ran.push('terminals') });
  const changes = new ProjectChanges(window, projects, companions);
  const notices = new HubNotices(window, hub, changes, sessions, saver, keymap);
  // `from` is spread last, so a test can replace the source or the origin of a message.
  const says = (data: HubNotice, from: object = {}) =>
    notices.receive({ source: page, origin: HUB, data, ...from } as unknown as MessageEvent);
  projects.applyAllProjectsSnapshot([project('a'), project('b'), app]);
  // This is why the switch-view messages below carry projectId 'a'.
  projects.keepActive('a');
  return { ...window, called, hub, frame, heard, says, ran };
}

test('a dialog that is asked for early opens once the page of its view is ready', () => {
  const { hub, frame, heard, says } = bench();
  hub.handleOpenProjectHub('add-project');
  says({ type: 'torvane:hub-ready', href: `${HUB}/?view=setup` });
  // The reported address is not the frame's own, so the frame is pointed at its src again; the
  // dialog goes on waiting and nothing is posted.
  expect(heard).toEqual([]);
  says({ type: 'torvane:hub-ready', href: frame.src });
  expect(heard).toEqual([
    { type: 'torvane:switch-view', view: 'projects', projectId: 'a', openModal: 'add-project' },
  ]);
  // The page is ready now, so the message goes out at once, and the dialog of the earlier request
  // is not repeated.
  hub.handleOpenProjectHub();
  expect(heard.at(-1)).toEqual({ type: 'torvane:switch-view', view: 'projects', projectId: 'a' });
  // The frame goes to another view and comes back before that one is there.
  hub.leavePage();
  // leavePage has forgotten the ready address, so this request waits again and the count of
  // messages stays at 2.
  hub.handleOpenProjectHub('import-project');
  expect(heard).toHaveLength(2);
  says({ type: 'torvane:hub-ready', href: frame.src });
  expect(heard.at(-1)).toMatchObject({ openModal: 'import-project' });
});

test('a dialog that was asked for early does not open after the settings of a project', () => {
  const { hub, frame, heard, says } = bench();
  hub.handleOpenProjectHub('add-project');
  // Opening settings drops the waiting dialog; otherwise the last ready notice below would send it
  // as openModal.
  hub.openSettings('a');
  says({ type: 'torvane:hub-ready', href: `${frame.src}&settings=a` });
  says({ type: 'torvane:project-settings-closed' });
  says({ type: 'torvane:hub-ready', href: frame.src });
  expect(heard).toEqual([{ type: 'torvane:switch-view', view: 'projects', projectId: 'a' }]);
});

test('a page that has loaded learns which project is active', () => {
  const { hub, frame, heard, says } = bench();
  frame.src = hub.address('board-doctor');
  // A late report of the projects page, after the frame was sent to the board set-up, must not
  // count as ready.
  says({ type: 'torvane:hub-ready', href: hub.address('projects-hub') });
  expect(heard).toEqual([]);
  says({ type: 'torvane:hub-ready', href: frame.src });
  expect(heard).toEqual([{ type: 'torvane:switch-view', view: 'setup', projectId: 'a' }]);
});

test('only the hub page itself is heard', () => {
  const { says, store } = bench();
  const notice = { type: 'torvane:select-project', project: project('b') } as const;
  // Only the port differs, 8773 instead of 8772, and that already makes another origin.
  says(notice, { origin: 'http://127.0.0.1:8773' });
  says(notice, { source: {} });
  expect(store.get(activeProjectAtom)?.id).toBe('a');
  says(notice);
  expect(store.get(activeProjectAtom)?.id).toBe('b');
});

test('a deleted project takes its terminals along; a created one opens', () => {
  const { says, store, called } = bench();
  store.set(sessionsAtom, [session('a1', 'a'), session('b1', 'b')]);
  // The notice brings no project list, so the window takes its own list without 'a'. The terminal
  // of 'a' is killed and the session of 'b' becomes the active one.
  says({ type: 'torvane:project-deleted', deletedProjectId: 'a' });
  expect(called('killPty')).toEqual([['a1']]);
  expect(store.get(activeSessionIdAtom)).toBe('b1');
  store.set(workbenchViewAtom, 'projects-hub');
  says({ type: 'torvane:project-created', project: project('c') });
  // The desktop project is still known to the window, but projectsAtom holds only those that fit
  // its persona.
  expect(store.get(projectsAtom).map(({ id }) => id)).toEqual(['b', 'c']);
  expect([store.get(activeProjectAtom)?.id, store.get(workbenchViewAtom)]).toEqual(['c', 'coding-area']);
  // One call for the deletion and one for the creation.
  expect(called('notifyProjectsChanged')).toHaveLength(2);
});

test('the terminals of a project end when they are in the way of its deletion; the project stays', () => {
  const { says, store, called } = bench();
  store.set(sessionsAtom, [session('a1', 'a'), session('b1', 'b')]);
  // The id is handed over with an unchanged project list, so the terminal goes while 'a' and 'b'
  // both stay.
  says({ type: 'torvane:end-terminals', projectId: 'a' });
  expect(called('killPty')).toEqual([['a1']]);
  expect(store.get(projectsAtom).map(({ id }) => id)).toEqual(['a', 'b']);
});

test('what belongs to the other persona is shown in its window', () => {
  const { says, store, called } = bench();
  says({ type: 'torvane:open-agent-terminal', project: app, agentType: 'codex' });
  expect(store.get(newSessionPresetAtom)).toBeNull();
  expect(called('openPersonaWindow')).toEqual([['kest-desktop', { projectId: 'app' }]]);
  // An agent type that is not supported falls back to 'pi'; the preset is still made for the
  // project.
  says({ type: 'torvane:open-agent-terminal', project: project('b'), agentType: 'unheard of' });
  expect(store.get(newSessionPresetAtom)).toEqual({ agentType: 'pi', projectId: 'b' });

  const desktop = bench('kest-desktop');
  // A desktop window has no board set-up: it opens the kest-arm window and returns before its own
  // view is touched.
  desktop.hub.handleSwitchStudioSubView('board-doctor');
  expect(desktop.store.get(workbenchViewAtom)).toBe('coding-area');
  expect(desktop.called('openPersonaWindow')).toEqual([['kest-arm']]);
});

test('keys pressed in the page run commands while it shows, and only such as exist', () => {
  const { says, store, ran } = bench();
  const command = { type: 'keymap-command', commandId: 'workbench.view.terminals' } as const;
  // The window still shows another view here, so the command must not run.
  says(command);
  store.set(workbenchViewAtom, 'projects-hub');
  says(command);
  // Every plain object inherits a 'constructor', so a bare property lookup would find something to
  // run for this id.
  says({ ...command, commandId: 'constructor' });
  expect(ran).toEqual(['terminals']);
});

test('an agent is asked for a project’s stack once, not at every restart', async () => {
  const { says, store } = bench();
  says({ type: 'torvane:identify-stack', projectId: 'a' });
  // Asking only puts up the question; the session is made when onAgree runs.
  expect(store.get(sessionsAtom)).toEqual([]);
  store.get(questionAtom)?.onAgree();
  const [asked] = store.get(sessionsAtom);
  expect(asked).toMatchObject({ agentType: 'pi', autoStartAgent: true });
  // The task travels as initialPrompt and must not end up among the arguments of the agent's
  // command.
  expect(asked).not.toHaveProperty('customArgs');
  expect(asked?.initialPrompt).toContain(`Project ID: "a". Inspect files`);
});

test('the window knows of the dialog of the page until the page is loaded anew', () => {
  const { hub, frame, store, says } = bench();
  const opened: HubNotice = { type: 'torvane:project-dialog-state', open: true, mode: 'import' };
  says({ type: 'torvane:hub-ready', href: frame.src });
  says(opened);
  // The page was quicker than the frame's event.
  hub.frameLoaded();
  expect(store.get(hubModalStateAtom)).toEqual({ open: true, mode: 'import' });
  // A second load event without leavePage means that the page was replaced, and its dialog went
  // with it.
  hub.frameLoaded();
  expect(store.get(hubModalStateAtom)).toEqual({ open: false, mode: 'closed' });
});

test('a page that found no backend is loaded again, also when the backend came before the frame could tell', () => {
  vi.useFakeTimers();
  // Runs after a failed expectation too, so fake timers do not leak into the next test.
  onTestFinished(() => void vi.useRealTimers());
  const { hub, frame, says } = bench();
  const loads = vi.fn();
  // The setter counts loads without changing the address; assigning the same src is how HubLink
  // loads a page again.
  Object.defineProperty(frame, 'src', { get: () => hub.address('projects-hub'), set: loads });
  // Nothing has loaded yet, so the news is only remembered; frameLoaded then starts the timer that
  // loads the page again unless it reports ready.
  hub.reloadProjects();
  hub.frameLoaded();
  vi.runAllTimers();
  expect(loads).toHaveBeenCalledTimes(1);

  hub.leavePage();
  hub.reloadProjects();
  hub.frameLoaded();
  // The timer is already running, but when it fires it finds a ready page, so the count stays at
  // 1.
  says({ type: 'torvane:hub-ready', href: frame.src });
  vi.runAllTimers();
  expect(loads).toHaveBeenCalledTimes(1);
});
