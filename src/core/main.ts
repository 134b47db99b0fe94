/*
 * Builds the long-lived parts of the application, connects them, opens the first window and
 * decides when everything ends. The parts need each other in circles, so many callbacks name
 * constants that are declared further down. That works only while no such callback runs before the
 * declarations have been reached. Request handlers are registered before the first window opens,
 * and every way out leads to quitting.begin(), whose begun flag the steps that open windows check
 * first.
 */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { endAllGroups } from '../node/process/childGroup';
import { readVariable } from '../shared/environment';
import type { WorkbenchPersona } from '../shared/persona';
import { settingAt } from '../shared/settings/keyPaths';
import { collectAppAboutInfo } from './app/aboutInfo';
import { detectPersonaFromBackendProjects } from './app/backend/backendProbe';
import { BackendProcess, DEFAULT_BACKEND_PORT } from './app/backend/backendProcess';
import { backendDataFolder, hasProjects, runsBesideOthers } from './app/launch/dataFolders';
import { parseExplicitStartupPersona } from './app/launch/launchArguments';
import { BACKEND_PROGRAM, resolveDefaultWorkspaceDir } from './app/launch/resourcesRoot';
import { shouldSuppressStartupOnboarding } from './app/launch/startupProfile';
import { AppMenu } from './app/menu/appMenu';
import { Quitting } from './app/quitting';
import type { AllMessageHandlers, AllRequestHandlers } from './app/requests';
import { chooseAppPage, pageAddress, pageOrigin } from './app/trust/appPage';
import { localTokenHeader, verifyTrustedIpcEvent } from './app/trust/backendAccess';
import { GuardedRequests } from './app/trust/guardedRequests';
import { isAllowedAppNavigationUrl, isSafeExternalHttpUrl } from './app/trust/senderTrust';
import { CompanionSessions } from './app/windows/companionSessions';
import { PersonaWindows } from './app/windows/personaWindows';
import { getWindowTitleForPersona, loadPersonaAppIcon } from './app/windows/windowIdentity';
import { autopilotFactory } from './autopilot/controller';
import { removeLeftCopies } from './gates/snapshot/leftCopies';
import { WorktreeOverviews } from './git/worktreeOverviews';
import { OperationAuditLog } from './guide/auditLog';
import { createGuide } from './guide/guide';
import { AgentEnvironmentManager } from './models/agentTools/agentEnvironmentManager';
import { ProviderManager } from './models/providerManager';
import { autopilotRequests } from './requests/autopilot/autopilot';
import { autopilotSwitchRequests } from './requests/autopilot/autopilotSwitches';
import { auditMessages, auditRequests } from './requests/guide/audit';
import { guideMessages, guideRequests } from './requests/guide/guide';
import { agentToolRequests } from './requests/settings/agentTools';
import { onboardingRequests } from './requests/settings/onboarding';
import { providerRequests } from './requests/settings/providers';
import { quickActionRequests } from './requests/settings/quickActions';
import { areDesktopNotificationsOn, settingsRequests } from './requests/settings/settings';
import { SettingsNews } from './requests/settings/settingsNews';
import { dashboardRequests } from './requests/terminals/dashboard';
import { resultRequests } from './requests/terminals/results';
import { terminalMessages, terminalRequests } from './requests/terminals/terminals';
import { worktreeRequests } from './requests/terminals/worktrees';
import { captureRequests } from './requests/windows/capture';
import { windowMessages, windowRequests } from './requests/windows/windows';
import { workspaceRequests } from './requests/windows/workspace';
import { SessionStore } from './settings/sessionStore';
import { browserStarted, desktop, instance, launch, toldToEnd, userData } from './start';
import { AutopilotLog } from './terminals/autopilot/autopilotLog';
import { PtyManager } from './terminals/ptyManager';

const { repoRoot, isPackaged, profile } = launch;

/**
 * The source folder is handed over only when there is a development address.
 */
const store = new SessionStore({
  userDataDir: userData,
  sourceProgramDir: launch.developmentUrl && launch.programFolder,
  environment: launch.env,
});
const audit = new OperationAuditLog();
const page = await chooseAppPage(join(repoRoot, 'dist', 'window', 'index.html'), launch.developmentUrl);
/**
 * One value for the backend, the terminals and the startup check for projects, so that all three
 * look in the same folder.
 */
const backendData = backendDataFolder(launch, userData);
/**
 * A port that is missing, not numeric or 0 gives way to the default. Without a token in the
 * environment a random one is made, so it differs from start to start.
 */
const backend = new BackendProcess({
  program: join(repoRoot, BACKEND_PROGRAM),
  repoRoot,
  workingFolder: isPackaged ? userData : repoRoot,
  port: Number(readVariable(launch.env, 'KEST_BACKEND_PORT')) || DEFAULT_BACKEND_PORT,
  isolated: profile.isolateBackend,
  windows: {
    token: readVariable(launch.env, 'KEST_BACKEND_CLIENT_TOKEN') || randomUUID(),
    origin: pageOrigin(page),
  },
  environment: {
    ...(page.developmentUrl && { KEST_ALLOWED_ORIGINS: pageOrigin(page) }),
    // With a data folder of its own the backend leaves the resources root as it is.
    ...(profile.isolateBackend && { KEST_DATA_DIR: backendData }),
  },
});

// Windows, and what their pages may do.
const bridge = readFileSync(join(repoRoot, 'dist', 'bridge', 'codingArea.js'), 'utf8');
/**
 * The bridge script was read once above, so a rebuilt one takes effect at the next start.
 */
const windows = new PersonaWindows({
  desktop,
  memory: store,
  describe: (persona, projectId) => ({
    url: pageAddress(page, persona, projectId),
    title: getWindowTitleForPersona(persona),
    icon: loadPersonaAppIcon(persona, repoRoot),
    bridge,
  }),
  // The arrow function puts off reading requests, which is declared below. A window created before
  // that line would end in a ReferenceError.
  serve: (window) => requests.serve(window),
  onClosed: (persona) => {
    guide.agent.reset(persona);
    companions.notifyCompanionWorktreeSessions();
  },
  // A lost window is replaced, except while quitting, where a new window would work against the
  // shutdown.
  onLost: (persona) => {
    if (!quitting.begun) windows.createWindow(persona).catch(endWithoutWindow);
  },
});
/**
 * Each request is checked for where it comes from, against the open windows and the address of the
 * application's page.
 */
const requests = new GuardedRequests((from) => verifyTrustedIpcEvent(from, windows, page));
desktop.onRequestHeaders((request) => localTokenHeader(request, windows, page, backend));
desktop.onNewWindow(openInBrowser);
// An allowed address gives true and the window goes there. For others openInBrowser gives false,
// so the window stays and the address is offered to the browser.
desktop.onNavigate((url) => isAllowedAppNavigationUrl(url, page) || openInBrowser(url));

store.problems.onChange = (all) => windows.broadcastToAllWindows('onFileProblems', all);

const menu = new AppMenu(desktop, windows);
menu.setupApplicationMenu(store.getSettings());

// Language models and agent tools.
const models = new ProviderManager({
  store,
  userDataDir: userData,
  appRoot: repoRoot,
  ambientEnv: profile.isWholeNewLaunch ? {} : launch.env,
  openPage: openInBrowser,
  onChanged: (status) =>
    windows.broadcastToAllWindows('onProviderUpdated', { status, codexAuth: status.codexAuth }),
});
const agentTools = new AgentEnvironmentManager(repoRoot, userData);
const news = new SettingsNews(store, windows, models);

// Terminals, and what the windows learn from each other's.
const autopilotLog = new AutopilotLog(join(userData, 'autopilot-report.jsonl'));
/**
 * Terminals and companions need each other. The terminals come first and reach the companions
 * through an arrow function, which must not run until companions is declared below.
 */
const terminals = new PtyManager({
  userDataDir: userData,
  sharesUserData: runsBesideOthers(launch.env),
  repoRoot,
  backendDataDir: backendData,
  // Only asks for the address, whereas the guide's getter further down also gets the backend
  // running.
  getBackendUrl: () => backend.getBackendUrl(),
  store,
  windows,
  notify: (notification) => desktop.notify(notification),
  // Nobody waits for the window to come forward, hence the void.
  focusPersonaSession: (persona, sessionId) => void windows.focusPersonaSessionWindow(persona, sessionId),
  onWorktreeSessionsChanged: () => companions.notifyCompanionWorktreeSessions(),
  models,
  autopilotLog,
  // The terminal manager supplies its own services and gets the autopilot back, so it need not
  // know about models or the log.
  createAutopilot: (services) => autopilotFactory(services, { windows, models, log: autopilotLog }),
});
// Tidying runs beside the start, and nothing below waits for it.
void removeLeftCopies(userData);
terminals.setDesktopNotifyEnabled(areDesktopNotificationsOn(store.getSettings()));
const defaultCwd = resolveDefaultWorkspaceDir(repoRoot, isPackaged);
/**
 * The snapshots are fetched at each use, so the companions see the sessions of that moment.
 */
const companions = new CompanionSessions(windows, store, () => terminals.getWorktreeSessionSnapshots());

const guide = createGuide({
  userDataDir: userData,
  store,
  models,
  windows,
  audit,
  // A question to the guide may be the first thing that needs the backend, for instance when
  // starting it automatically is switched off.
  getBackendUrl: () => backend.ensureSetupBackendRunning(),
});

// The way out.
const quitting = new Quitting({
  // There may be no instance to listen to, and then this and the release below do nothing.
  takeLaunches: (listener) => instance?.onLaunch(listener),
  endTerminals: () => terminals.killAll(),
  closeWindows: () => desktop.quit(),
  // The autopilot and the guide's memory finish their writing first, and the store is written out
  // after both.
  saveFiles: () =>
    Promise.all([terminals.autopilot.written(), guide.memory.written()]).then(() => store.writtenWhole()),
  shutDownBackend: () => backend.shutdownSetupBackendGracefully(),
  releaseInstance: async () => instance?.release(),
  // Child groups would outlive this process, so they are ended before it exits.
  exit: () => {
    // Such as an installation that still runs.
    endAllGroups();
    process.exit();
  },
});
toldToEnd.then(() => quitting.begin());
// Several of these can happen in one shutdown, so begin() may be called more than once.
for (const event of ['quit-asked', 'browser-gone'] as const) desktop.on(event, () => quitting.begin());
desktop.on('activated', () => {
  // On macOS a click in the Dock can arrive when no window is open, or while the application is
  // already on its way out.
  if (!quitting.begun) windows.raisePrimaryWindow().catch(endWithoutWindow);
});
// A window that is still opening counts as open. Otherwise closing the last one while the next is
// being made would end the application.
desktop.on('all-closed', () => {
  // On macOS an application stays without a window until it is started again or told to quit.
  if (process.platform !== 'darwin' && !windows.isOpening) quitting.begin();
});

/**
 * The type asks for a handler for every request, so a forgotten group does not compile. Two groups
 * with the same name would not be noticed, because the later spread silently replaces the earlier.
 */
const requestHandlers: AllRequestHandlers = {
  ...windowRequests({
    windows,
    menu,
    desktop,
    backend,
    defaultCwd,
    // Gathered anew at each request, not once at the start.
    aboutInfo: () => collectAppAboutInfo(desktop, { repoRoot, userData }),
  }),
  ...settingsRequests({ store, menu, terminals, models, news, audit, desktop }),
  // Read at the time of the request, so a page that opens late still learns of problems whose
  // broadcast it missed.
  getFileProblems: () => store.problems.all,
  ...quickActionRequests({ store, windows, desktop }),
  ...onboardingRequests({ store, windows, guideMemory: guide.memory }),
  ...providerRequests({ models, windows, news, suppressAutoOpen: shouldSuppressStartupOnboarding(launch) }),
  ...agentToolRequests({ agentTools, models, windows, audit }),
  ...workspaceRequests({
    store,
    terminals,
    windows,
    notifyCompanionWorktreeSessions: () => companions.notifyCompanionWorktreeSessions(),
  }),
  ...terminalRequests({ terminals, store, audit }),
  ...resultRequests({ terminals, desktop }),
  ...dashboardRequests({ terminals, store, desktop }),
  ...worktreeRequests({ overviews: new WorktreeOverviews(), companions, terminals, defaultCwd }),
  ...autopilotRequests({ goals: terminals.goals, log: autopilotLog, store, models, windows, audit }),
  ...autopilotSwitchRequests({ terminals, store, windows }),
  ...guideRequests({ guide, windows, audit }),
  ...auditRequests(audit),
  ...captureRequests(desktop),
};
const messageHandlers: AllMessageHandlers = {
  ...windowMessages({ windows }),
  ...terminalMessages(terminals),
  ...guideMessages(guide),
  ...auditMessages(audit),
};
// Both tables must be complete by now, as the first page may send requests as soon as it loads.
requests.add(requestHandlers, messageHandlers);

// The first window comes last, so that every request of its page is answered.
const autoStart = settingAt(store.getSettings(), 'workbench', 'auto_start_backend') !== false;
// Only a stored false switches this off, and a missing setting counts as on. The start is not
// awaited here, so the backend comes up while the other parts get ready.
if (autoStart) backend.ensureSetupBackendRunning();
// These three run side by side, so the wait is as long as the slowest. If one fails, the lines
// below do not run and no window opens.
await Promise.all([browserStarted, models.init(), terminals.ensureHookBridgeReady()]);
/**
 * Settled after the wait above, since it may have to ask the backend about its projects.
 */
const firstPersona = await resolveInitialStartupPersona();
// The awaits above leave time for a quit to begin, so the flag is read again before each of these
// steps.
if (!quitting.begun) await windows.createWindow(firstPersona).catch(endWithoutWindow);
// Registered after the first window, so that a later launch normally finds one to raise.
if (!quitting.begun) instance?.onLaunch(openLaunch);
if (store.notice) desktop.notify(store.notice);
// From now on an error costs no more than what it happened in. Before, it ends the start with a message.
process.on('uncaughtException', (error) => console.error('[Core]', error));

/** Without any window nobody could see that it runs, and it would keep later launches from starting. */
function endWithoutWindow(error: unknown): void {
  // With another window open or opening, the failure is only logged and the application goes on.
  console.error(`[Start] ${error}`);
  if (windows.open.length === 0 && !windows.isOpening) quitting.begin();
}

/** A later launch opens or raises the window that it names, else the one the user works in. */
async function openLaunch(args: string[]): Promise<void> {
  // The later launch brings its own arguments, but the environment is that of the running
  // instance.
  const persona = parseExplicitStartupPersona(args, launch.env);
  await (persona ? windows.createWindow(persona) : windows.raisePrimaryWindow());
}

/**
 * The first source that gives a persona wins: the launch itself, then the last active one, then
 * the backend's projects, then the fixed fallback. The backend is asked only when its folder holds
 * projects, so a first start with an empty folder does not wait for it.
 */
async function resolveInitialStartupPersona(): Promise<WorkbenchPersona> {
  return (
    parseExplicitStartupPersona(launch.args, launch.env) ??
    store.getLastActivePersona() ??
    (hasProjects(backendData) ? await personaOfProjects() : undefined) ??
    'kest-arm'
  );
}

async function personaOfProjects(): Promise<WorkbenchPersona | undefined> {
  // With automatic start switched off, the backend is not started just for this question. The
  // probe then tries the active port as it is.
  if (autoStart) await backend.ensureSetupBackendRunning();
  return detectPersonaFromBackendProjects(backend.activeBackendPort);
}

/** False, so that it can stand where the page would otherwise have gone. */
function openInBrowser(url: string): false {
  // An address that fails the check opens nowhere. The result is false all the same, so the window
  // does not go there either.
  if (isSafeExternalHttpUrl(url)) void desktop.openExternal(url);
  return false;
}
