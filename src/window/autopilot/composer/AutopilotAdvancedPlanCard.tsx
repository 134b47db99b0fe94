/*
 * Lays out a drafted plan from its head down to the button that locks it. The plan comes in as a
 * prop and is not copied into local state, while the work under way, the revision text and the
 * host acknowledgement are shared through formAtom. Controls for gates and policy hand editPlan a
 * complete new list or policy, built from the plan on screen. Revising, discarding and starting
 * pass only the window, so those actions find what they need in the store.
 */
import { useAtomValue } from 'jotai';
import { Check, Lock, ShieldAlert, ShieldCheck, Sparkles, Trash2, User } from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import type { GateSpec } from '../../../shared/autopilot/gates';
import type { AdvancedPlan, DoneWhenCriterion } from '../../../shared/autopilot/plans';
import { t } from '../../../shared/language';
import {
  Button,
  Card,
  CardPart,
  Choice,
  IconButton,
  Message,
  Tag,
  TextField,
  TickBox,
  Working,
} from '../../../ui';
import { useAutopilot } from '../state/context';
import './AutopilotAdvancedPlanCard.css';
import { discardDraft, editPlan, reviseWithAi, startGoal } from './actions';
import { changeForm, formAtom } from './form';
import { useSeconds } from './useSeconds';

const MAX_REVISE_CHARS = 1000;
/**
 * Used when the chosen mode needs an interval and the policy has none, or has 0.
 */
const DEFAULT_TURN_INTERVAL = 4;
const RETRY_CHOICES = [1, 2, 3, 4, 5];

type PlanProps = { plan: AdvancedPlan };

/** The drafted plan, to be read, changed and locked. Every change is made by the core, which answers a new plan. */
export function AutopilotAdvancedPlanCard({ plan }: PlanProps) {
  const { work } = useAtomValue(formAtom);
  const frame = useRef<HTMLFieldSetElement>(null);
  // The empty dependency list makes this run on mount only, so a new plan shown in the same card
  // after an edit does not move the page again.
  useEffect(() => {
    frame.current?.scrollIntoView({ block: 'start' });
  }, []);
  // A disabled fieldset disables the native controls inside it, so the parts below need not each
  // check for work. The inspected tools are passed through a Set because each line serves as its
  // own React key, which must be unique.
  return (
    <fieldset ref={frame} disabled={Boolean(work)} className="plan">
      <Card data-testid="autopilot-advanced-plan-card">
        <Head plan={plan} />
        {plan.inspectedTools && plan.inspectedTools.length > 0 && (
          <Part title={t('autopilot.advanced.inspectedToolsLabel')}>
            <div className="plan-tools" data-testid="autopilot-inspected-tools">
              {[...new Set(plan.inspectedTools)].map((line) => (
                <code key={line}>{line}</code>
              ))}
            </div>
          </Part>
        )}
        <Part title={t('autopilot.advanced.doneWhenLabel')} help={t('autopilot.advanced.doneWhenHelp')}>
          <ul className="plan-list">
            {plan.doneWhen.map((criterion) => (
              <Criterion key={criterion.id} criterion={criterion} />
            ))}
          </ul>
        </Part>
        <Part title={t('autopilot.advanced.gatesLabel')} help={t('autopilot.advanced.gatesHelp')}>
          <ol className="plan-list">
            {plan.gates.map((gate) => (
              <Gate key={gate.id} gate={gate} gates={plan.gates} />
            ))}
          </ol>
        </Part>
        <CardPart className="ui-form">
          <Policy plan={plan} />
          <Revise />
        </CardPart>
        <Locking plan={plan} />
      </Card>
    </fieldset>
  );
}

function Head({ plan }: PlanProps) {
  const { work, draftNotice, modelFault } = useAtomValue(formAtom);
  const isRevising = work?.kind === 'revising';
  // The hook has to run on every render, so the condition sits in its argument: undefined stands
  // for no revision to time.
  const seconds = useSeconds(isRevising ? work.since : undefined);
  // Undefined is the good case here, a sandbox without network; it picks the tone, the icon and
  // the fallback text of the tag.
  const warning = isolationWarning(plan);
  return (
    <CardPart className="plan-head">
      <div className="autopilot-line">
        <h4>{t('autopilot.advanced.previewTitle')}</h4>
        <Tag className="autopilot-hash">{`rev ${plan.draftRevision} · ${plan.planHash.slice(0, 8)}`}</Tag>
        <span className="autopilot-grow" />
        <Tag
          tone={warning ? 'ask' : 'ok'}
          icon={warning ? <ShieldAlert /> : <ShieldCheck />}
          data-testid="autopilot-isolation-badge"
        >
          {warning ?? 'OS SANDBOX · NO NET'}
        </Tag>
      </div>
      <div className="plan-status">
        {isRevising && <Working seconds={seconds}>{t('autopilot.advanced.revisingStatus')}</Working>}
        {draftNotice && !work && (
          <p role="status" className="plan-notice">
            <Check />
            {draftNotice}
          </p>
        )}
      </div>
      {modelFault && <Message tone="ask">{modelFault}</Message>}
      <p className="autopilot-prose">{plan.summary}</p>
      <p className="autopilot-note">
        {t('autopilot.advanced.deliveryWorktree')}: <code>{plan.deliveryWorktreeRoot}</code>
      </p>
    </CardPart>
  );
}

/**
 * Both the tag in the head and the acknowledgement before locking rest on this one test, so they
 * cannot disagree about the plan.
 */
const runsOnHost = (plan: AdvancedPlan) => plan.effectiveIsolationMode === 'host_env_only';

/**
 * Host execution outranks the network count, which is then not shown. In a sandbox, two gates with
 * network among five give 'NET ALLOWED (2)', and none gives undefined.
 */
function isolationWarning(plan: AdvancedPlan): string | undefined {
  if (runsOnHost(plan)) return 'HOST EXECUTION · HOST-CHECKED ONLY';
  const withNetwork = plan.gates.filter((gate) => gate.allowNetwork).length;
  return withNetwork > 0 ? `OS SANDBOX · NET ALLOWED (${withNetwork})` : undefined;
}

function Part({ title, help, children }: { title: string; help?: string; children: ReactNode }) {
  return (
    <CardPart className="plan-columns">
      <div>
        <h5>{title}</h5>
        {help && <p className="autopilot-note">{help}</p>}
      </div>
      {children}
    </CardPart>
  );
}

/**
 * The default for gateIds keeps join from failing on a deterministic criterion that names no
 * gates. Any other kind of verification is shown as a human one, with its value in brackets.
 */
function Criterion({ criterion: { text, verification, gateIds = [] } }: { criterion: DoneWhenCriterion }) {
  return (
    <li>
      <span className="autopilot-grow">{text}</span>
      {verification === 'deterministic' ? (
        <Tag className="plan-binding">{`GATE: ${gateIds.join(', ')}`}</Tag>
      ) : (
        <Tag tone="outline" icon={<User />}>{`HUMAN (${verification})`}</Tag>
      )}
    </li>
  );
}

/**
 * Finds itself in the list by object identity, so gate must be an element of gates and not a copy;
 * the card takes both from the same plan.
 */
function Gate({ gate, gates }: { gate: GateSpec; gates: GateSpec[] }) {
  const window = useAutopilot();
  const toggle = () =>
    editPlan(window, {
      gates: gates.map((one) => (one === gate ? { ...one, required: !one.required } : one)),
    });
  // Offered only while there is more than one gate, so removal from here cannot empty the list.
  const remove = () => editPlan(window, { gates: gates.filter((one) => one !== gate) });
  return (
    <li>
      <b className="autopilot-grow">{gate.label}</b>
      {gate.allowNetwork && <Tag tone="ask">NET</Tag>}
      <Tag tone={gate.required ? 'idle' : 'outline'}>{gate.required ? 'REQUIRED' : 'ADVISORY'}</Tag>
      <Button look="plain" size="small" onClick={toggle}>
        {t(gate.required ? 'autopilot.advanced.makeAdvisory' : 'autopilot.advanced.makeRequired')}
      </Button>
      {gates.length > 1 && (
        <IconButton label={t('autopilot.advanced.removeGate')} icon={<Trash2 />} onClick={remove} />
      )}
      <code>{[gate.executable, ...gate.argv].join(' ')}</code>
    </li>
  );
}

function Policy({ plan: { policy } }: PlanProps) {
  const window = useAutopilot();
  const { maxGateRetries } = policy;
  // Builds the policy anew instead of spreading the old one, so that turnInterval does not linger
  // in final_only. Every mode other than every_k_turns ends up as final_only. An interval of 6 is
  // kept when every_k_turns is chosen, while a missing one or 0 becomes 4, which is why || is used
  // and not ??.
  const chooseMode = (mode: string) =>
    editPlan(window, {
      policy:
        mode === 'every_k_turns'
          ? { mode, maxGateRetries, turnInterval: policy.turnInterval || DEFAULT_TURN_INTERVAL }
          : { mode: 'final_only', maxGateRetries },
    });
  // The retry count is turned back into a number because an option's value is text. Here the old
  // policy is spread, so the mode and its interval survive the change.
  return (
    <div className="plan-columns">
      <Choice
        label={t('autopilot.advanced.checkpointPolicy')}
        note={t('autopilot.advanced.checkpointHelp')}
        value={policy.mode}
        onChange={chooseMode}
      >
        <option value="final_only">{t('autopilot.advanced.policy.finalOnly')}</option>
        <option value="every_k_turns">{t('autopilot.advanced.policy.everyKTurns')}</option>
      </Choice>
      <Choice
        className="plan-retries"
        label={t('autopilot.advanced.maxRetries')}
        note={t('autopilot.advanced.maxRetriesHelp')}
        value={maxGateRetries}
        onChange={(count) => editPlan(window, { policy: { ...policy, maxGateRetries: Number(count) } })}
      >
        {RETRY_CHOICES.map((count) => (
          <option key={count}>{count}</option>
        ))}
      </Choice>
    </div>
  );
}

function Revise() {
  const window = useAutopilot();
  // The text is kept in the form and not in this component, where reviseWithAi can reach it
  // through the window. Text of blanks alone leaves the button disabled.
  const { reviseText, work } = useAtomValue(formAtom);
  return (
    <div className="autopilot-line">
      <TextField
        className="autopilot-grow"
        aria-label={t('autopilot.advanced.revisePlaceholder')}
        placeholder={t('autopilot.advanced.revisePlaceholder')}
        maxLength={MAX_REVISE_CHARS}
        data-autofocus
        value={reviseText}
        onChange={(text) => changeForm(window.store, { reviseText: text })}
      />
      <Button
        icon={<Sparkles />}
        busy={work?.kind === 'revising'}
        disabled={!reviseText.trim()}
        onClick={() => reviseWithAi(window)}
      >
        {t('autopilot.advanced.reviseBtn')}
      </Button>
    </div>
  );
}

function Locking({ plan }: PlanProps) {
  const window = useAutopilot();
  const { hostAcknowledged, work } = useAtomValue(formAtom);
  // Locking needs at least one required gate, so a plan with only advisory gates, or with none,
  // cannot start. A plan that runs on the host also needs the tick below; for a sandboxed plan the
  // tick is neither shown nor asked for.
  const canLock = plan.gates.some((gate) => gate.required) && (hostAcknowledged || !runsOnHost(plan));
  return (
    <CardPart className="ui-form">
      {runsOnHost(plan) && (
        <TickBox
          className="plan-host"
          data-testid="autopilot-host-isolation-ack"
          checked={hostAcknowledged}
          onChange={(checked) => changeForm(window.store, { hostAcknowledged: checked })}
        >
          <b>{t('autopilot.advanced.hostAckTitle')}</b>
          {t('autopilot.advanced.hostAckDesc')}
        </TickBox>
      )}
      <div className="composer-actions">
        <Button onClick={() => discardDraft(window)}>{t('autopilot.advanced.discardDraft')}</Button>
        <Button
          look="primary"
          icon={<Lock />}
          data-testid="autopilot-lock-start-btn"
          busy={work?.kind === 'starting'}
          disabled={!canLock}
          onClick={() => startGoal(window)}
        >
          {t('autopilot.advanced.lockAndStart')}
        </Button>
      </div>
    </CardPart>
  );
}
