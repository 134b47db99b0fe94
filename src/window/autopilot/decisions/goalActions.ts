/*
 * Two tables that decide what a goal decision offers. KINDS maps a decision's kind to its title
 * and actions, and ACTIONS maps each action to its button and to whether a note goes with it. The
 * card draws from both, while the answers module reads only the note rule, so a change to note
 * alters what is sent as well as what is asked for.
 */
import { Check, type LucideIcon, Play, RotateCw, Send, ShieldAlert } from 'lucide-react';
import type { GoalDecisionAction, GoalDecisionKind } from '../../../shared/autopilot/decisions';

interface ActionFacts {
  /**
   * A key, not a text: the card translates it when it draws the button.
   */
  labelKey: string;
  Icon?: LucideIcon;
  testId?: string;
  /** Without this the typed note is not sent. */
  note?: 'optional' | 'required';
}

/**
 * The Record type makes a new action without an entry here a type error. An action marked required
 * is refused while the field is blank, so it has to be offered on a card that has a field.
 */
export const ACTIONS: Record<GoalDecisionAction, ActionFacts> = {
  continue: { labelKey: 'autopilot.advanced.action.continue', Icon: Play, note: 'optional' },
  steer: {
    labelKey: 'autopilot.advanced.action.steer',
    Icon: Send,
    testId: 'goal-decision-steer-btn',
    note: 'required',
  },
  retry_gates: {
    labelKey: 'autopilot.advanced.action.retryGates',
    Icon: RotateCw,
    testId: 'goal-decision-retry-gates-btn',
  },
  accept_complete: {
    labelKey: 'autopilot.advanced.action.acceptComplete',
    Icon: Check,
    testId: 'goal-decision-accept-btn',
  },
  request_changes: {
    labelKey: 'autopilot.advanced.action.requestChanges',
    Icon: Send,
    testId: 'goal-decision-request-changes-btn',
    note: 'required',
  },
  reapprove_verification: {
    labelKey: 'autopilot.advanced.action.reapproveVerification',
    Icon: RotateCw,
    testId: 'goal-decision-reapprove-btn',
  },
  authorize_host_isolation: {
    labelKey: 'autopilot.advanced.action.authorizeHost',
    Icon: ShieldAlert,
    testId: 'goal-decision-authorize-host-btn',
  },
  confirm_scope: {
    labelKey: 'autopilot.advanced.action.confirmScope',
    Icon: Check,
    testId: 'goal-decision-confirm-scope-btn',
  },
  stop_goal: { labelKey: 'autopilot.stopGoal', testId: 'goal-decision-stop-btn' },
};

interface KindFacts {
  titleKey: string;
  /**
   * Drawn first, in the answer look.
   */
  primary: GoalDecisionAction;
  /** The action that needs a note; the card has a field only with one. */
  withNote?: GoalDecisionAction;
}

/**
 * Kinds with withNote get three buttons and a field, the others two buttons and none. stop_goal is
 * not listed because the card adds it to every kind.
 */
export const KINDS: Record<GoalDecisionKind, KindFacts> = {
  checkpoint: { titleKey: 'autopilot.advanced.decision.checkpoint', primary: 'continue', withNote: 'steer' },
  gate_failure: {
    titleKey: 'autopilot.advanced.decision.gateFailure',
    primary: 'retry_gates',
    withNote: 'steer',
  },
  human_acceptance: {
    titleKey: 'autopilot.advanced.decision.humanAcceptance',
    primary: 'accept_complete',
    withNote: 'request_changes',
  },
  verification_reconfirm: {
    titleKey: 'autopilot.advanced.decision.verificationReconfirm',
    primary: 'reapprove_verification',
  },
  isolation_reconfirm: {
    titleKey: 'autopilot.advanced.decision.isolationReconfirm',
    primary: 'authorize_host_isolation',
  },
  scope_reconfirm: { titleKey: 'autopilot.advanced.decision.scopeReconfirm', primary: 'confirm_scope' },
};
