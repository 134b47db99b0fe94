/*
 * Renders the window's bottom bar: facts on the left, tools on the right, and a hidden line for
 * screen readers. Each part reads its own atoms and calls the shared frame actions, so the bar
 * itself passes hardly any data down. Parts that the user can switch off ask the set of visible
 * items and render nothing when their id is missing. The left side is measured and sheds parts
 * when it is crowded. The customizing menu's open state lives in a shared atom, which both a right
 * click on the bar and the button at its end can set.
 */
import { useAtom, useAtomValue } from 'jotai';
import { Bot, Cpu, KeyRound, Monitor, Shield, SlidersHorizontal } from 'lucide-react';
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { agentProfileOf } from '../../../shared/agents/profiles';
import { say, t } from '../../../shared/language';
import { AutopilotGoalBadge, Count, classNames, TerminalStatus, tooltip } from '../../../ui';
import { PelmIcon } from '../../identity';
import { activeSettingsCategoryAtom } from '../../settings/opening';
import { promptsAtom } from '../../state/alerts/prompts';
import { attentionSessionsAtom, workbenchViewAtom } from '../../state/cells';
import { boardConnectionAtom, hostRunnerLiveAtom } from '../../state/projects/polls';
import { activeProjectAtom, activeTargetAtom } from '../../state/projects/projects';
import { focusedSessionAtom } from '../../state/sessions/sessionLists';
import { providerStatusAtom, sectionOf, settingsAtom } from '../../state/settings';
import { useFrameActions } from '../actions';
import {
  aboutInfoAtom,
  activeAutopilotGoalRunsAtom,
  chordMessageAtom,
  displayVersionAtom,
  isGuidePanelOpenAtom,
  openMenuAtom,
  personaAtom,
  sessionActiveGoalMapAtom,
  totalPendingAutopilotDecisionsAtom,
} from '../cells';
import { formatCompactPath } from './compactPath';
import { DockToggles } from './DockToggles';
import { useDropWhenCrowded } from './dropWhenCrowded';
import './StatusBar.css';
import { StatusBarMenu } from './StatusBarMenu';
import { activeToolchainInfo } from './toolchain';
import { visibleStatusBarItemsAtom } from './visibleItems';

/** One line of facts at the foot of the window; a right click chooses which. */
export function StatusBar() {
  // The atom holds the one menu that is open, or null. The application menu uses the same atom, so
  // opening either one closes the other.
  const [openMenu, setOpenMenu] = useAtom(openMenuAtom);
  const facts = useRef<HTMLDivElement>(null);
  // Tries `data-dropped` from 0 up to 3 on the row of facts and stops at the first value at which
  // nothing overflows. If 3 is still too wide, it stays at 3.
  useDropWhenCrowded(facts, 3);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu has a button of its own
    <footer
      className="status-bar"
      data-tour-target="status-bar"
      onContextMenu={(event) => {
        // Keeps the system's own context menu from opening over this one.
        event.preventDefault();
        setOpenMenu('status-bar');
      }}
    >
      <div ref={facts} className="status-bar-facts">
        <Version />
        <ChordMessage />
        <Autopilot />
        <BoardLink />
        <Toolchain />
        <ActiveTerminal />
      </div>
      <div className="status-bar-tools">
        <DockToggles />
        <Model />
        <GuideSwitch />
        <Divider />
        <CustomizeButton isOpen={openMenu === 'status-bar'} onToggle={setOpenMenu} />
      </div>
      <SpokenPermission />
    </footer>
  );
}

/** Tells a screen reader who has waited longest for a permission. In a goal the Autopilot answers, or calls the user. */
function SpokenPermission() {
  // Sessions with an active goal are taken out before the search, so a prompt raised within a goal
  // is not announced here.
  const goals = useAtomValue(sessionActiveGoalMapAtom);
  // Iterated as pairs of a session's id and its prompt. Going through the prompts first, and only
  // then looking for the waiting session, is what makes the longest wait come out on top. The key
  // joins both ids, so a second prompt of the same session counts as new.
  const prompts = useAtomValue(promptsAtom);
  const waiting = useAtomValue(attentionSessionsAtom).filter(({ id }) => !goals.has(id));
  // The prompts stand in the order in which they came up.
  const [first] = [...prompts].flatMap(([asking, prompt]) =>
    waiting.filter(({ id }) => id === asking).map(({ title }) => ({ title, key: `${asking} ${prompt.id}` })),
  );
  // The status element stays mounted even when nobody waits, because screen readers announce
  // changes inside a live region more reliably than a region that appears together with its text.
  return (
    <div role="status" className="ui-spoken">
      {first && <SpokenOnce key={first.key} text={`${say('Needs Permission')}: ${first.title}`} />}
    </div>
  );
}

/**
 * Another text in its place would be heard again, as when the terminal gets another name. So would this one with the end
 * of each dialog, and it goes once it has been heard: behind a dialog that is only after it.
 */
function SpokenOnce({ text }: { text: string }) {
  // The text is taken only on mounting, and later values of the prop are ignored. A new
  // announcement therefore needs a new key from the parent, which mounts a fresh instance.
  const [spoken, setSpoken] = useState(text);
  useEffect(() => {
    // Counts the checks in a row that found no modal dialog. With a dialog that closes after 2.5
    // seconds, the checks at 1 and 2 seconds leave it at 0, those at 3 and 4 raise it to 2, and
    // the text is cleared at 4.
    let seconds = 0;
    const timer = setInterval(() => {
      // Content behind a modal dialog is inert and not read out, so that time does not count as
      // having been heard.
      seconds = document.querySelector('dialog:modal') ? 0 : seconds + 1;
      if (seconds < 2) return;
      clearInterval(timer);
      // The instance stays mounted with empty text as long as its key remains, so the same prompt
      // is not announced again.
      setSpoken('');
    }, 1000);
    // Needed when the prompt is answered before the text was cleared; otherwise the timer would go
    // on running after unmounting.
    return () => clearInterval(timer);
  }, []);
  return spoken;
}

/**
 * The title becomes the tooltip, while the children are the visible content.
 */
interface ItemProps {
  title: string;
  onClick: (event: MouseEvent) => void;
  className?: string;
  testId?: string;
  children: ReactNode;
}

/**
 * The common button of the bar. The click event is handed on because the board link looks at its
 * modifier keys.
 */
function Item({ title, onClick, className, testId, children }: ItemProps) {
  return (
    <button
      type="button"
      className={classNames('status-bar-item', className)}
      data-testid={testId}
      {...tooltip(title)}
      onClick={onClick}
    >
      {children}
    </button>
  );
}

/**
 * Takes a class so that it can be styled along with the item it precedes, as the toolchain's
 * divider is.
 */
export const Divider = ({ className }: { className?: string }) => (
  <span className={classNames('status-bar-divider', className)} />
);

/**
 * The first fact in the row, and the only one that is drawn without a divider before it.
 */
function Version() {
  const { onOpenAbout } = useFrameActions();
  const version = useAtomValue(displayVersionAtom);
  return (
    <Item
      title={say('Pelm {version} — Click to open About Me', { version })}
      className="status-bar-version"
      onClick={onOpenAbout}
    >
      {version}
    </Item>
  );
}

/**
 * Brings its divider with it, so that no stray line remains once the message is gone.
 */
function ChordMessage() {
  const message = useAtomValue(chordMessageAtom);
  if (!message) return null;
  return (
    <>
      <Divider />
      <span className="status-bar-item status-bar-chord" data-testid="chord-status-indicator">
        {message}
      </span>
    </>
  );
}

/**
 * Limits only the badges. With 5 active goals the text says 5 and the first 3 get a badge.
 */
const MOST_GOALS = 3;

/**
 * Shown whatever items the user has chosen. A click opens the Autopilot at the first active goal,
 * or with no id when none is active, and the counter of waiting decisions appears only above zero.
 */
function Autopilot() {
  const { openAutopilot } = useFrameActions();
  const goals = useAtomValue(activeAutopilotGoalRunsAtom);
  const decisions = useAtomValue(totalPendingAutopilotDecisionsAtom);
  return (
    <>
      <Divider />
      <Item
        title={say('Open Autopilot Management (goals, critical level, and report)')}
        className={goals.length > 0 ? 'active' : undefined}
        testId="autopilot-goals-btn"
        onClick={() => openAutopilot(goals[0]?.id)}
      >
        <Bot />
        {goals.length > 0 ? say('Autopilot · {count}', { count: goals.length }) : say('Autopilot')}
        {goals.slice(0, MOST_GOALS).map((goal) => (
          <AutopilotGoalBadge key={goal.id} {...goal} compact />
        ))}
        {decisions > 0 && (
          <Count waiting data-testid="statusbar-autopilot-decisions">
            ! {decisions}
          </Count>
        )}
      </Item>
    </>
  );
}

/**
 * The link to the board, for the 'kest-arm' persona only. The same destination is used in the
 * tooltip, in the visible text and in the command that a click sends.
 */
function BoardLink() {
  const { handleSendCommandToActiveTerminal, onOpenBoardDoctor } = useFrameActions();
  const persona = useAtomValue(personaAtom);
  const isVisible = useAtomValue(visibleStatusBarItemsAtom).has('target_ssh');
  const board = useAtomValue(boardConnectionAtom);
  // An empty user name in the settings also falls back to root, which `??` would not do.
  const user = sectionOf(useAtomValue(settingsAtom), 'hardware').ssh_user || 'root';
  if (persona !== 'kest-arm' || !isVisible) return null;
  // A connection outranks a device seen on USB, so a board with both reads ONLINE. The word in
  // lower case also picks the colour class of the dot, so a new state needs a rule in the
  // stylesheet.
  const state = board.connected ? 'ONLINE' : board.usbAny ? 'USB' : 'OFFLINE';
  const destination = `${user}@${board.sshTarget}`;
  return (
    <>
      <Divider />
      <Item
        title={t('navigation.boardConnectionHint', { state, destination })}
        onClick={(event) => {
          // With Alt or Shift held the click opens the doctor. A plain click types an ssh command
          // into whichever terminal is active.
          if (event.altKey || event.shiftKey) onOpenBoardDoctor();
          else handleSendCommandToActiveTerminal(`ssh ${destination}`);
        }}
      >
        <span className={`status-bar-dot status-bar-dot--${state.toLowerCase()}`} />
        <b>{state}</b>
        <span className="status-bar-destination">{destination}</span>
      </Item>
    </>
  );
}

/**
 * Shows the toolchain worked out from persona, project, target and settings. A click leads to
 * where it can be changed: the toolchain settings for 'kest-arm', else the project's own settings.
 * In a desktop window the process id of a live host runner is added.
 */
function Toolchain() {
  const { onOpenSettings, openProjectSettings, onOpenProjectHub } = useFrameActions();
  const persona = useAtomValue(personaAtom);
  const project = useAtomValue(activeProjectAtom);
  const target = useAtomValue(activeTargetAtom);
  const toolchains = sectionOf(useAtomValue(settingsAtom), 'toolchains');
  // Stands in until the facts about the application have been loaded.
  const platformArch = useAtomValue(aboutInfoAtom)?.platformArch ?? 'unknown';
  const runner = useAtomValue(hostRunnerLiveAtom);
  // The hook inside this condition runs on each render and is the last one of the component, so
  // the early return skips no hook. One added below would break that.
  if (!useAtomValue(visibleStatusBarItemsAtom).has('toolchain_abi')) return null;
  const info = activeToolchainInfo({ persona, project, target, platformArch, toolchains });
  // Without an active project there are no project settings to open, so the hub is opened instead.
  const openStack = () => (project ? openProjectSettings(project) : onOpenProjectHub(true));
  const openToolchains = () => onOpenSettings('toolchains');
  return (
    <>
      <Divider className="status-bar-wide" />
      <Item
        title={info.fullDetail}
        className="status-bar-wide"
        onClick={persona === 'kest-arm' ? openToolchains : openStack}
      >
        {info.isHost ? <Monitor /> : <Cpu />}
        <span className="status-bar-toolchain">{info.shortLabel}</span>
        {persona === 'kest-desktop' && runner.running && runner.pid !== null && (
          <Count>{t('desktop.statusbar.processRunning', { pid: runner.pid })}</Count>
        )}
      </Item>
    </>
  );
}

/** Who waits for the user, else where the user works. */
function ActiveTerminal() {
  const { openSession, onOpenWorkspace } = useFrameActions();
  const waiting = useAtomValue(attentionSessionsAtom);
  const focused = useAtomValue(focusedSessionAtom);
  const items = useAtomValue(visibleStatusBarItemsAtom);
  const persona = useAtomValue(personaAtom);
  // The first waiting session is named and opened by a click, while the number beside it counts
  // the others too. Unlike the spoken line, this one includes sessions that have an active goal.
  const [first] = waiting;
  // A waiting session takes precedence over the focused one; with neither there is nothing to
  // show.
  if (!items.has('active_terminal') || (!first && !focused)) return null;
  // The divider is wanted only if the toolchain or the board link stands before it. 'target_ssh'
  // counts for 'kest-arm' alone, since the board link renders nothing for another persona.
  const followsFacts = items.has('toolchain_abi') || (items.has('target_ssh') && persona === 'kest-arm');
  return (
    <>
      {followsFacts && <Divider className="status-bar-roomy" />}
      {first ? (
        <Item
          title={say('Click to jump to "{p0}" awaiting permission', { p0: first.title })}
          className="status-bar-permission"
          onClick={() => openSession(first.id)}
        >
          <Shield />
          {waiting.length} {say('Needs Permission ·')} <span>{first.title}</span>
        </Item>
      ) : (
        focused && (
          <Item
            title={say('Active session: {p0} ({p1})', { p0: focused.title, p1: focused.cwd })}
            className="status-bar-roomy"
            onClick={onOpenWorkspace}
          >
            <TerminalStatus
              status={focused.lastStatus ?? 'starting'}
              isShell={focused.agentType === 'shell'}
              compact
            />
            {agentProfileOf(focused.agentType).badgeText} · {formatCompactPath(focused.cwd)}
          </Item>
        )
      )}
    </>
  );
}

/**
 * Shows the active model and leads to its configuration. Only a status that says it is not ready
 * opens the setup; while no status has arrived yet, a click opens the model settings.
 */
function Model() {
  const { onOpenSettings, onOpenSetup } = useFrameActions();
  const status = useAtomValue(providerStatusAtom);
  const category = useAtomValue(activeSettingsCategoryAtom);
  // Marks the button as active while the settings are open at one of the categories that concern
  // it.
  const isConfiguring =
    useAtomValue(workbenchViewAtom) === 'settings' && ['models', 'credentials'].includes(category);
  const items = useAtomValue(visibleStatusBarItemsAtom);
  if (!items.has('llm_tier')) return null;
  // May be missing, in which case a call to configure takes the place of the model. Otherwise only
  // the part after the last slash is shown, so 'vendor/name' with the tier 'fast' reads 'name
  // (fast)'.
  const profile = status?.activeProfile;
  const title = profile
    ? say('LLM Provider: {p0} · Model: {p1} ({p2}) — Click to configure models & API keys', {
        p0: profile.provider,
        p1: profile.model,
        p2: status.defaultTier,
      })
    : say('Click to configure LLM Provider, API Keys & Model Tiers (settings.json)');
  // The divider parts this button from the dock toggles, so it goes when they are switched off.
  return (
    <>
      {items.has('panel_toggles') && <Divider />}
      <button
        type="button"
        className={classNames('status-bar-item', isConfiguring && 'active')}
        data-tour-target="statusbar-llm-btn"
        {...tooltip(title)}
        onClick={() => (status?.ready === false ? onOpenSetup() : onOpenSettings('models'))}
      >
        <span className={`status-bar-dot status-bar-dot--${status?.ready ? 'online' : 'usb'}`} />
        <KeyRound />
        <span className="status-bar-model">
          {profile ? `${profile.model.split('/').at(-1)} (${status.defaultTier})` : say('Configure LLM')}
        </span>
      </button>
    </>
  );
}

/**
 * The label is given for assistive technology as well, because the visible word carries a class by
 * which the stylesheet can hide it.
 */
function GuideSwitch() {
  const { onToggleGuidePanel } = useFrameActions();
  const isOpen = useAtomValue(isGuidePanelOpenAtom);
  return (
    <>
      <Divider />
      <button
        type="button"
        className="status-bar-item"
        aria-label={say('Guide')}
        aria-pressed={isOpen}
        data-testid="statusbar-guides-btn"
        {...tooltip(say('Toggle the Pelm Guide panel (AI chat & interactive Tours dialog)'))}
        onClick={onToggleGuidePanel}
      >
        <PelmIcon name="pelm-mascot" size={12} strokeWidth={1.5} />
        <span className="status-bar-roomy">{say('Guide')}</span>
      </button>
    </>
  );
}

/**
 * Opens and closes the menu of the bar. It keeps no state: the parent tells it whether the menu is
 * open, which may also come from a right click.
 */
function CustomizeButton(props: { isOpen: boolean; onToggle: (menu: 'status-bar' | null) => void }) {
  const { isOpen, onToggle } = props;
  // The menu is placed at this button even when a right click elsewhere on the bar opened it.
  const anchor = useRef<HTMLButtonElement>(null);
  return (
    <>
      <button
        ref={anchor}
        type="button"
        className={classNames('status-bar-item', isOpen && 'active')}
        aria-label={say('Customize Status Bar')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        {...tooltip(say('Customize Status Bar Items (or right-click anywhere on Status Bar)'))}
        onClick={() => onToggle(isOpen ? null : 'status-bar')}
      >
        <SlidersHorizontal />
      </button>
      {isOpen && <StatusBarMenu anchor={anchor} onClose={() => onToggle(null)} />}
    </>
  );
}
