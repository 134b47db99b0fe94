/*
 * Puts the setup page together: the head with its actions and step badges, then the cards for
 * wiring, toolchains, harness and boot images. Showing the view starts a check, whose findings
 * reach the badges and cards through the shared atoms and not through props. The one value handed
 * down is the chosen language, which both the toolchain card and the full run in the head need.
 */
import { useAtomValue } from 'jotai';
import { ArrowLeft, Lightbulb, ListChecks, RefreshCw, SquareTerminal } from 'lucide-react';
import { useEffect, useState } from 'react';
import { say } from '../../shared/language';
import { Button, Parts } from '../../ui';
import { PanelGuideButton } from '../frame/PanelGuideButton';
import { RichText } from '../frame/RichText';
import { useHub } from '../page/hubPage';
import { activeProjectAtom, viewAtom } from '../page/state';
import { BootCard } from './BootCard';
import { HarnessCard } from './HarnessCard';
import './SetupView.css';
import { StepBadges } from './StepBadges';
import { ToolchainCard } from './ToolchainCard';
import { useWork, WorkButton } from './useWork';
import { WiringCard } from './WiringCard';

/** The Hardware Doctor: three steps that make the reference board ready, and its boot images. */
export function SetupView() {
  const hub = useHub();
  // The section is hidden, not unmounted, when another view is active, so the language choice,
  // fetched results and outcome lines survive a change of view.
  const isShown = useAtomValue(viewAtom) === 'setup';
  // Held here because SetupHead and ToolchainCard are siblings. Choosing 'go' in the card makes
  // the head's full run call runAll('go').
  const [lang, setLang] = useState('all');
  // Runs on each change to shown, not only on the first. No button started this check, so there is
  // no work line for its outcome: success is silent, since the atoms already redraw the cards, and
  // failure goes to a toast. The isShown test keeps a hidden view from contacting the board.
  useEffect(() => {
    if (isShown) void hub.setup.check().then(({ ok, text }) => ok || hub.showToast('err', text));
  }, [isShown, hub]);
  return (
    <section id="viewBoardSetup" className="hub-view" hidden={!isShown}>
      <Parts>
        <SetupHead lang={lang} />
        <WiringCard />
        <div className="setup-pair">
          <Parts>
            <ToolchainCard lang={lang} onLangChange={setLang} />
            <HarnessCard />
          </Parts>
        </div>
        <BootCard />
      </Parts>
    </section>
  );
}

function SetupHead({ lang }: { lang: string }) {
  const hub = useHub();
  // Without an active project, the labels fall back to the workspace root and '.', which matches
  // injectHarness writing into the service's own folder in that case.
  const project = useAtomValue(activeProjectAtom);
  // Shared by the identify, re-check and full-run buttons, so one of them running disables all
  // three, and a new press replaces the last outcome. The cards hold work of their own and are not
  // disabled by it. The two navigation buttons are plain ones and stay usable during a long run.
  const work = useWork();
  return (
    <>
      <header className="hero">
        <div className="hero-line">
          <h1>{say('Hardware Doctor')}</h1>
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
              {say('Switch to Coding Workspace')}
            </Button>
            <WorkButton
              work={work}
              id="btnBlink"
              icon={<Lightbulb />}
              doing={say(
                'Blinking the right-side RGB LED (red → green → blue → yellow → restore)… Check the right edge of the physical board.',
              )}
              task={() => hub.setup.identify()}
            >
              {say('Identify LED')}
            </WorkButton>
            <WorkButton
              work={work}
              id="btnRecheck"
              icon={<RefreshCw />}
              doing={say('Scanning USB (X20/X21), Ethernet (ETH2), and target SSH…')}
              task={() => hub.setup.check()}
            >
              {say('Re-check')}
            </WorkButton>
            <WorkButton
              work={work}
              id="btnRunAll"
              look="primary"
              icon={<ListChecks />}
              doing={say(
                'Running all 3 setup steps (1. Connection and time sync → 2. Cross-compilation verification → 3. Skills / harness injection)…',
              )}
              task={() => hub.setup.runAll(lang)}
            >
              {say('Run Full 3-Step Setup')}
            </WorkButton>
          </div>
        </div>
        <p className="hero-text">
          <RichText
            text={say('Current project: {name} ({path})')}
            parts={{
              name: <strong id="activeProjectLabel">{project?.name ?? say('Workspace Root')}</strong>,
              path: <code id="activeProjectPathLabel">{project?.path ?? '.'}</code>,
            }}
          />
        </p>
      </header>
      <StepBadges />
      {work.line}
    </>
  );
}
