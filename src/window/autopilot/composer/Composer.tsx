/*
 * Gathers what a goal needs, from mode and project to agents and freedom, and submits it. The
 * form's parts take no props: each reads formAtom and the atoms derived from it, and writes
 * through the window or its store. Changes to the goal text and the project go through
 * discardDraft, whereas color, level and auto-deny go through changeForm and leave a drafted plan
 * standing. Once draftPlan is set, the submit button gives way to the plan card, which has its own
 * button to start the goal.
 */
import { useAtomValue } from 'jotai';
import { Play, Sparkles, Target } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { AUTOPILOT_COLOR_PALETTE } from '../../../shared/autopilot/colors';
import { type GoalLevel, MAX_GOAL_CHARS } from '../../../shared/autopilot/goalRuns';
import { t } from '../../../shared/language';
import {
  Button,
  Choice,
  Disclosure,
  goalColorVariables,
  Message,
  SegmentedSwitch,
  TextArea,
  TickBox,
  tooltip,
  Working,
} from '../../../ui';
import { isFocusLost } from '../../frame/focus';
import { goalProjectIdAtom } from '../../state/projects/projects';
import { AUTOPILOT_LEVEL_LABEL_KEY } from '../marks';
import { useAutopilot } from '../state/context';
import { activeRunsAtom } from '../state/lists';
import { AgentPicker } from './AgentPicker';
import { AutopilotAdvancedPlanCard } from './AutopilotAdvancedPlanCard';
import { discardDraft, submitForm, switchMode } from './actions';
import './Composer.css';
import {
  changeForm,
  chosenAgentsAtom,
  formAtom,
  GOAL_LEVELS,
  projectIdAtom,
  projectOptionsAtom,
  projectRunAtom,
} from './form';
import { useSeconds } from './useSeconds';

const LEVEL_HINT: Record<GoalLevel, string> = {
  1: 'autopilot.level.cautiousHint',
  2: 'autopilot.level.balancedHint',
  3: 'autopilot.level.maxGoalHint',
};
/**
 * Endings of language keys, completed in AdvancedHelp: 'guideGates' becomes
 * 'autopilot.advanced.guideGates'. They are listed in this order.
 */
const GUIDE_ITEMS = ['guideDoneWhen', 'guideGates', 'guideSandbox', 'guideGithubRef'];
/**
 * The stage shown while drafting is judged by elapsed time alone: at 1.9 seconds the scan text
 * stands, from 2 on the model text.
 */
const SCAN_SECONDS = 2;

/** The form that starts a goal. The plan stands outside it, so that Enter in the plan's field locks nothing. */
export function Composer() {
  const window = useAutopilot();
  const { goalMode, goalText, work, draftPlan } = useAtomValue(formAtom);
  const running = useAtomValue(projectRunAtom);
  const goalField = useRef<HTMLTextAreaElement>(null);
  // Runs on mount only, and leaves the focus alone if something still holds it.
  useEffect(() => {
    // The button that has asked for a follow-up is gone with its tab.
    if (isFocusLost()) goalField.current?.focus();
  }, []);
  // The goal field is closed during a run in this project and during work. It gives up
  // data-autofocus once a plan exists, since the plan's revision field carries that mark too;
  // undefined leaves the attribute out altogether.
  return (
    <>
      <form
        className="ui-form"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          void submitForm(window);
        }}
      >
        <Heading />
        {goalMode === 'advanced' && <AdvancedHelp />}
        <div className="composer-pair">
          <ProjectChoice />
          <ColorChoice />
        </div>
        {running && (
          <Message tone="ask">
            {t('autopilot.composer.projectBusy', { project: running.projectName, tag: running.tag })}
          </Message>
        )}
        <TextArea
          ref={goalField}
          label={t('autopilot.composer.goalLabel')}
          placeholder={t('autopilot.composer.goalPlaceholder')}
          maxLength={MAX_GOAL_CHARS}
          value={goalText}
          disabled={Boolean(running || work)}
          data-autofocus={running || work || draftPlan ? undefined : true}
          onChange={(text) => discardDraft(window, { goalText: text })}
        />
        <AgentPicker />
        <Freedom />
        {!draftPlan && <Submit />}
      </form>
      {draftPlan && <AutopilotAdvancedPlanCard plan={draftPlan} />}
    </>
  );
}

function Heading() {
  const window = useAutopilot();
  // Both segments are disabled during work, so the mode cannot change under a request that is
  // still open.
  const { goalMode, work } = useAtomValue(formAtom);
  return (
    <div className="autopilot-line">
      <h3 className="autopilot-heading">
        <Target />
        {t('autopilot.composer.title')}
      </h3>
      <SegmentedSwitch
        label={t('autopilot.mode.label')}
        value={goalMode}
        onChange={(mode) => switchMode(window, mode)}
        segments={[
          { value: 'simple', label: t('autopilot.mode.simple'), disabled: Boolean(work) },
          { value: 'advanced', label: t('autopilot.mode.advanced'), disabled: Boolean(work) },
        ]}
      />
    </div>
  );
}

function AdvancedHelp() {
  return (
    <div className="composer-help">
      <p>{t('autopilot.mode.advancedHint')}</p>
      <Disclosure title={t('autopilot.advanced.guideToggle')}>
        <ul>
          {GUIDE_ITEMS.map((item) => (
            <li key={item}>{t(`autopilot.advanced.${item}`)}</li>
          ))}
        </ul>
      </Disclosure>
    </div>
  );
}

function ProjectChoice() {
  const window = useAutopilot();
  const { work } = useAtomValue(formAtom);
  const projectId = useAtomValue(projectIdAtom);
  const projects = useAtomValue(projectOptionsAtom);
  const runs = useAtomValue(activeRunsAtom);
  return (
    <Choice
      label={t('autopilot.composer.project')}
      value={projectId}
      disabled={Boolean(work)}
      onChange={(id) => {
        // The chosen project is kept in an atom outside the form, so it cannot be passed along as
        // a change the way the goal text is, and takes a second step.
        discardDraft(window);
        window.store.set(goalProjectIdAtom, id);
      }}
    >
      {projects.length === 0 && <option value="">{t('autopilot.composer.noProjects')}</option>}
      {projects.map(({ id, name }) => {
        // A project with an active run stays selectable and only gets the run's tag in its name;
        // choosing it brings up the busy message and disables the submit button.
        const run = runs.find((one) => one.projectId === id);
        return (
          <option key={id} value={id}>
            {run ? `${name} (${run.tag} · ${t('autopilot.runStatus.running')})` : name}
          </option>
        );
      })}
    </Choice>
  );
}

function ColorChoice() {
  const { store } = useAutopilot();
  const { colorKey } = useAtomValue(formAtom);
  // The shared name makes the browser treat the inputs as one group, so that a single color is
  // checked and the arrow keys move between them.
  return (
    <div className="ui-field">
      <span className="ui-field-label">{t('autopilot.composer.colorKey')}</span>
      <div role="radiogroup" aria-label={t('autopilot.composer.colorKey')} className="composer-colors">
        {AUTOPILOT_COLOR_PALETTE.map(({ key }) => (
          <input
            key={key}
            type="radio"
            name="goal-color"
            aria-label={key}
            {...tooltip(key)}
            style={goalColorVariables(key)}
            checked={key === colorKey}
            onChange={() => changeForm(store, { colorKey: key })}
          />
        ))}
      </div>
    </div>
  );
}

/** How much the Autopilot may decide by itself. */
function Freedom() {
  const { store } = useAutopilot();
  const { level, allowAutoDeny } = useAtomValue(formAtom);
  // Only a run in the project closes these controls. They stay open during work, unlike the goal
  // text and the project.
  const disabled = Boolean(useAtomValue(projectRunAtom));
  // The switch deals in strings, so a choice is matched back to its numeric level: '2' finds 2. A
  // value that matches none keeps the current level.
  return (
    <div className="composer-pair">
      <div className="ui-field composer-level">
        <span className="ui-field-label">{t('autopilot.level.title')}</span>
        <SegmentedSwitch
          label={t('autopilot.level.title')}
          value={String(level)}
          onChange={(chosen) =>
            changeForm(store, { level: GOAL_LEVELS.find((one) => String(one) === chosen) ?? level })
          }
          segments={GOAL_LEVELS.map((one) => ({
            value: String(one),
            label: t(AUTOPILOT_LEVEL_LABEL_KEY[one]),
            testId: `autopilot-level-${one}`,
            disabled,
          }))}
        />
        <p className="autopilot-note">{t(LEVEL_HINT[level])}</p>
      </div>
      <TickBox
        className="composer-auto-deny"
        checked={allowAutoDeny}
        disabled={disabled}
        onChange={(checked) => changeForm(store, { allowAutoDeny: checked })}
      >
        {t('autopilot.allowAutoDeny.title')}
        <span className="autopilot-note">{t('autopilot.allowAutoDeny.desc')}</span>
      </TickBox>
    </div>
  );
}

function Submit() {
  const { goalMode, goalText, work } = useAtomValue(formAtom);
  const running = useAtomValue(projectRunAtom);
  const agents = useAtomValue(chosenAgentsAtom);
  const isDrafting = work?.kind === 'drafting';
  // Seconds are counted only for drafting; the start of a simple goal also sets work, but shows no
  // time.
  const seconds = useSeconds(isDrafting ? work.since : undefined);
  const isSimple = goalMode === 'simple';
  const simpleLabel = t(work ? 'autopilot.startingGoal' : 'autopilot.startGoal');
  // The time is shown to a tenth, so 3.24 seconds read as '3.2s'.
  const advancedLabel = isDrafting
    ? `${t('autopilot.advanced.drafting')} (${seconds.toFixed(1)}s)`
    : t('autopilot.advanced.draftBtn');
  // A goal cannot be submitted while the project has a run, without a chosen agent, or with a text
  // of blanks alone. Work in progress is passed separately as busy.
  return (
    <div className="composer-actions">
      {isDrafting && (
        <Working seconds={seconds}>
          {t(
            seconds < SCAN_SECONDS
              ? 'autopilot.advanced.draftingStageScan'
              : 'autopilot.advanced.draftingStageModel',
          )}
        </Working>
      )}
      <Button
        type="submit"
        look="primary"
        icon={isSimple ? <Play /> : <Sparkles />}
        busy={Boolean(work)}
        disabled={Boolean(running) || agents.length === 0 || !goalText.trim()}
        data-testid={isSimple ? 'autopilot-start-goal-btn' : undefined}
      >
        {isSimple ? simpleLabel : advancedLabel}
      </Button>
    </div>
  );
}
