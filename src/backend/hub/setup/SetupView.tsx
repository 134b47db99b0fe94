/*
 * Lays out the board setup page: a head with the overall actions, the step badges, and the cards
 * for wiring, toolchains, agent harness and boot images. Coming into view starts a check of the
 * board. The badges and cards read their data from shared atoms, so the only thing this view
 * passes between its parts is the chosen language.
 */
import { useAtomValue } from 'jotai';
import { ArrowLeft, Lightbulb, ListChecks, RefreshCw, SquareTerminal } from 'lucide-react';
import { useEffect, useState } from 'react';
import { t } from '../../../shared/language';
import { Button, Message } from '../../../ui';
import { PanelGuideButton } from '../frame/PanelGuideButton';
import { RichText } from '../frame/RichText';
import { useHub } from '../page/HubPage';
import { activeProjectAtom, viewAtom } from '../page/state';
import { BoardButton } from './BoardButton';
import { boardLinkGapAtom } from './BoardSetup';
import { BootCard } from './BootCard';
import { HarnessCard } from './HarnessCard';
import './SetupView.css';
import { StepBadges } from './StepBadges';
import { ToolchainCard } from './ToolchainCard';
import { useWork } from './useWork';
import { WiringCard } from './WiringCard';

/** The Hardware Doctor: three steps that make the reference board ready, and its boot images. */
export function SetupView() {
  const { setup } = useHub();
  const isShown = useAtomValue(viewAtom) === 'setup';
  const gap = useAtomValue(boardLinkGapAtom);
  // Kept here because two siblings need it: ToolchainCard changes it and SetupHead hands it to
  // runAll. Once 'go' is picked in the card, the run-all button calls runAll('go').
  const [lang, setLang] = useState('all');
  // Each return to this view checks the board afresh, since isShown turns true again. The effect
  // also depends on setup, so a new setup object starts another check while the view is shown.
  useEffect(() => {
    // The test of isShown is needed because this component can be mounted while its section is
    // hidden. An effect must not return a promise, so the check is started without waiting for it.
    if (isShown) void setup.check();
  }, [isShown, setup]);
  // Hiding the section instead of leaving it out keeps the cards mounted, and with them the chosen
  // language, a profile that was read and the last test results.
  return (
    <section id="viewBoardSetup" className="hub-view" hidden={!isShown}>
      <SetupHead lang={lang} />
      {gap && <Message tone="run">{gap}</Message>}
      <StepBadges />
      <WiringCard />
      <div className="setup-pair">
        <ToolchainCard lang={lang} onLangChange={setLang} />
        <HarnessCard />
      </div>
      <BootCard />
    </section>
  );
}

/**
 * Holds the actions that concern the board as a whole. The buttons that only navigate stay usable
 * during work; the ones that start work are disabled by isBusy.
 */
function SetupHead({ lang }: { lang: string }) {
  const hub = useHub();
  const project = useAtomValue(activeProjectAtom);
  // A recheck from the button goes through run and so has a title and an output line, unlike the
  // check that the view starts by itself when it opens.
  const { isBusy, line, run } = useWork();
  // Without an active project the sentence still reads whole: a fallback text stands in for the
  // name and '.' for the path.
  return (
    <header className="hero">
      <div className="hero-line">
        <h1>{t('ui.37242164aacb')}</h1>
        <PanelGuideButton
          id="btnDoctorPanelGuide"
          panel="board-doctor-first-visit"
          testId="panel-guide-doctor"
        />
        <div className="hero-actions">
          <Button
            id="btnBackToProjects"
            look="plain"
            size="small"
            icon={<ArrowLeft />}
            onClick={() => hub.switchView('projects')}
          >
            projects.hub
          </Button>
          <Button
            id="btnProceedToTerminals"
            look="plain"
            size="small"
            icon={<SquareTerminal />}
            onClick={() => hub.openWorkspace()}
          >
            {t('ui.cc04903a8572')}
          </Button>
          <BoardButton
            id="btnBlink"
            icon={<Lightbulb />}
            disabled={isBusy}
            onClick={() => run(t('ui.fc1818ae7a21'), () => hub.setup.identify())}
          >
            {t('ui.6a81739e01bd')}
          </BoardButton>
          <Button
            id="btnRecheck"
            size="small"
            icon={<RefreshCw />}
            disabled={isBusy}
            onClick={() => run(t('ui.52f35e63829d'), () => hub.setup.check())}
          >
            {t('ui.24fcca00ea50')}
          </Button>
          <BoardButton
            id="btnRunAll"
            look="primary"
            icon={<ListChecks />}
            disabled={isBusy}
            onClick={() => run(t('ui.a2ae2992ec35'), () => hub.setup.runAll(lang))}
          >
            {t('ui.760c254ba5cd')}
          </BoardButton>
        </div>
      </div>
      <p className="hero-text">
        <RichText
          text={t('ui.6840a41618cf')}
          parts={{
            name: <strong id="activeProjectLabel">{project?.name ?? t('ui.cf150aab6b92')}</strong>,
            path: <code id="activeProjectPathLabel">{project?.path ?? '.'}</code>,
          }}
        />
      </p>
      {line}
    </header>
  );
}
