/*
 * Runs the first setup as a dialog of two steps, the model provider and then the coding agents.
 * setupAtom decides whether it is open and at which step, and writing to it is how the buttons
 * move or close it. The two setup objects hold the state of the steps, which the dialog reads
 * through their atoms to unlock what comes next. Leaving through the last step goes through
 * AgentSetup.finish, which can refuse.
 */
import { useAtomValue, useSetAtom } from 'jotai';
import { ArrowLeft, ArrowRight, BookOpen, Check, Globe, ShieldCheck } from 'lucide-react';
import { useLayoutEffect, useState } from 'react';
import { languages, say, t } from '../../shared/language';
import { Button, Choice, classNames, Dialog } from '../../ui';
import { useFrameActions } from '../frame/actions';
import { LanguageOptions } from '../settings/language/LanguageOptions';
import type { WindowContext } from '../state/context';
import { providerStatusAtom } from '../state/settings';
import { AgentStep } from './agents/AgentStep';
import { AgentSetup, canFinish } from './agents/agentSetup';
import { ProviderStep } from './provider/ProviderStep';
import { hasPassed } from './provider/providerForm';
import { ProviderSetup } from './provider/providerSetup';
import './setup.css';
import { onboardingStateAtom, reloadAtStep, type SetupStep, setupAtom } from './startup';

/** The way from nothing to a tested model and an installed coding agent. */
export function InitialSetupModal({ window }: { window: WindowContext }) {
  // The initializer runs once, so both objects outlive the dialog: closing sets the atom to null
  // and removes SetupDialog, but a reopened one gets the same provider and agents.
  const [steps] = useState(() => ({ provider: new ProviderSetup(window), agents: new AgentSetup(window) }));
  const setup = useAtomValue(setupAtom);
  return setup && <SetupDialog {...steps} {...setup} />;
}

interface SetupDialogProps {
  provider: ProviderSetup;
  agents: AgentSetup;
  step: SetupStep;
  startupError?: string;
}

function SetupDialog({ provider, agents, step, startupError }: SetupDialogProps) {
  const setSetup = useSetAtom(setupAtom);
  const { onOpenSettings, onOpenGuideTours } = useFrameActions();
  const passed = hasPassed(useAtomValue(provider.formAtom));
  const agentState = useAtomValue(agents.stateAtom);
  // Runs each time the dialog mounts. The arrow passes on what open returns, and React would call
  // a returned function as cleanup when the dialog goes; braces around the body would lose it.
  useLayoutEffect(() => provider.open(), [provider]);
  useLayoutEffect(() => agents.open(), [agents]);

  const close = () => setSetup(null);
  // Replaces the whole atom value, so startupError has to be carried along, or it would be gone
  // after a step forward and back.
  const show = (next: SetupStep) => setSetup({ step: next, startupError });
  const finish = async (guidesFollow: boolean) => {
    // On a false result the dialog stays open at its step and no tour starts.
    if (!(await agents.finish(guidesFollow))) return;
    close();
    if (guidesFollow) onOpenGuideTours();
  };
  const openFullSettings = () => {
    close();
    onOpenSettings('credentials');
  };

  // The way on needs a test passed in this form, unlike the step bar, which also accepts a
  // provider already reported as ready.
  const providerFooter = (
    <>
      <Button onClick={close}>{t('onboarding.provider.configureLater')}</Button>
      <Button
        look={passed ? 'primary' : 'default'}
        data-testid="onboarding-next-env-btn"
        disabled={!passed}
        onClick={() => show('environment')}
      >
        {t('onboarding.provider.continueToEnv')}
        <ArrowRight />
      </Button>
    </>
  );
  // Both ways out wait for canFinish. The finish button loses its primary look while a permission
  // is being asked, but stays usable.
  const agentFooter = (
    <>
      <Button
        icon={<BookOpen />}
        data-testid="onboarding-continue-guides-btn"
        disabled={!canFinish(agentState)}
        onClick={() => finish(true)}
      >
        {t('onboarding.env.continueGuides')}
      </Button>
      <Button
        look={canFinish(agentState) && !agentState.permission ? 'primary' : 'default'}
        data-testid="onboarding-finish-workbench-btn"
        disabled={!canFinish(agentState)}
        onClick={() => finish(false)}
      >
        {t('onboarding.env.finishWorkbench')}
        <ArrowRight />
      </Button>
    </>
  );

  return (
    <Dialog
      id="initialSetupDialog"
      testId="initial-setup-dialog"
      className="setup"
      width={880}
      icon={<ShieldCheck />}
      title={t('onboarding.dialog.title')}
      tools={<LanguagePicker step={step} />}
      head={<StepBar step={step} passed={passed} onShow={show} />}
      onClose={close}
      footerStart={
        step === 'provider' ? (
          <Button look="plain" onClick={openFullSettings}>
            {t('onboarding.provider.openFullSettings')}
          </Button>
        ) : (
          <Button look="plain" icon={<ArrowLeft />} onClick={() => show('provider')}>
            {t('onboarding.env.back')}
          </Button>
        )
      }
      footer={step === 'provider' ? providerFooter : agentFooter}
    >
      {step === 'provider' ? (
        <ProviderStep setup={provider} startupError={startupError} />
      ) : (
        <AgentStep setup={agents} />
      )}
    </Dialog>
  );
}

function LanguagePicker({ step }: { step: SetupStep }) {
  const choose = (locale: string) => {
    // Choosing the locale already in use neither stores anything nor reloads the page.
    if (locale === languages.active.locale) return;
    try {
      // A choice that could not be stored would be lost in the reload, so a throw here leaves the
      // page as it is.
      languages.select(locale);
    } catch {
      return;
    }
    // Tables keep the texts they looked up while loading, so only a reload changes them all; the
    // step is handed over to resume there.
    reloadAtStep(step);
  };
  return (
    <div className="setup-language">
      <Globe size={14} />
      {t('onboarding.language.label')}
      <Choice
        data-testid="onboarding-language-select"
        aria-label={t('onboarding.language.ariaLabel')}
        value={languages.selected}
        onChange={choose}
      >
        <LanguageOptions />
      </Choice>
    </div>
  );
}

function StepBar({
  step,
  passed,
  onShow,
}: {
  step: SetupStep;
  passed: boolean;
  onShow: (step: SetupStep) => void;
}) {
  // Opens the second step: either the provider is reported as ready, or its form has just passed.
  // The tick looks at `passed` alone, so a ready provider without a fresh test still shows the 1.
  const hasModel = useAtomValue(providerStatusAtom)?.ready === true || passed;
  const hasAgent = useAtomValue(onboardingStateAtom).environmentCompletedAt !== undefined;
  // The step on show is never marked done, even when it is: with a model and step 'environment',
  // only the provider button gets the class.
  const marks = (own: SetupStep, isDone: boolean) => ({
    'aria-current': own === step,
    className: classNames('setup-step', isDone && own !== step && 'done'),
    onClick: () => onShow(own),
  });
  return (
    <div className="setup-head">
      <p className="setup-note">{t('onboarding.dialog.subtitle')}</p>
      <nav aria-label={say('Setup steps')}>
        <button type="button" {...marks('provider', hasModel)}>
          <span>{passed ? <Check size={12} /> : 1}</span>
          {t('onboarding.step.provider')}
        </button>
        <ArrowRight size={14} />
        <button type="button" disabled={!hasModel} {...marks('environment', hasAgent)}>
          <span>{hasAgent ? <Check size={12} /> : 2}</span>
          {t('onboarding.step.environment')}
        </button>
      </nav>
    </div>
  );
}
